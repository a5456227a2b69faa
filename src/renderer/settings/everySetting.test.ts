import { readdirSync, readFileSync } from "node:fs";
import { expect, test } from "vitest";
import { isRecord } from "../../shared/clean";
import { DEFAULT_PREFS } from "../../shared/preferences";

const src = new URL("../../", import.meta.url);
const sources = (readdirSync(src, { recursive: true }) as string[])
  .filter((file) => /\.tsx?$/.test(file) && !file.includes(".test.") && file !== "shared/preferences.ts")
  .map((file) => readFileSync(new URL(file, src), "utf8"));

/** There is one place for updates and one program to hire so far, and what was seen is nothing that one sets. */
const APART = ["updateMirror", "defaults.provider", "seenVersion"];
/** Their settings are changed by functions of their own. */
const WHOLE = ["workflows"];

const settings = Object.entries(DEFAULT_PREFS).flatMap(([key, value]) => {
  const members = isRecord(value) && !WHOLE.includes(key) ? Object.keys(value) : [];
  return members.length > 0 ? members.map((member) => `${key}.${member}`) : key;
});

test.each(settings.filter((path) => !APART.includes(path)))("%s can be set, and somebody goes by it", (path) => {
  const [key, member] = path.split(".") as [string, string?];
  const isSet = new RegExp(
    member
      ? `(?:patchGroup\\("${key}", |Prefs\\(\\{ ${key}: )\\{[^;]*\\b${member}\\b`
      : `<Flag\\b[^>]*\\bof="${key}"|(?:Prefs|prefs\\.change)\\(\\{ ${key}\\b`,
  );
  const within = (name: string) => `\\{[^{}]*\\b${name}\\b[^{}]*\\}`;
  // Other records may have a member of the same name: only who asks the settings for it goes by it.
  const isRead = new RegExp(
    member
      ? `\\.${member}\\b|${within(member)}(?: =|:)`
      : [
          `(?:useSetting|settingNow)\\("${key}"`,
          `[pP]ref\\w*(?:\\(\\)|\\.get\\(\\))?\\??\\.${key}\\b`,
          `[pP]refs\\S*\\(\\(${within(key)}\\) =>`,
          `${within(key)} = \\S*[pP]ref`,
        ].join("|"),
  );
  const fields = sources.filter((source) => isSet.test(source));
  expect(fields.length, "field").toBeGreaterThan(0);
  // A field shows its own setting, too.
  const others = sources.filter((source) => !fields.includes(source) && source.includes(key));
  expect(
    others.some((source) => isRead.test(source)),
    "reader",
  ).toBe(true);
});
