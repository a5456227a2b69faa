/*
 * Runs raw values through `cleanPrefs` and compares the record that comes out. Each setting is
 * cleaned by itself against the value in force, which is the default unless a test passes an
 * earlier result as `base`. The later tests clean twice that way, to tell a value that was sent
 * empty from one that wasn't sent.
 */
import { expect, test } from "vitest";
import { cleanPrefs, DEFAULT_PREFS } from "./preferences";

const clean = (raw: unknown, base = DEFAULT_PREFS) => cleanPrefs(raw, base);

test("anything becomes a whole record", () => {
  for (const raw of [undefined, null, [], "text", {}]) expect(clean(raw)).toEqual(DEFAULT_PREFS);
  expect(clean(clean({ houseRules: "x" }))).toEqual({ ...DEFAULT_PREFS, houseRules: "x" });
});

test("a value of the wrong kind or out of range is the one in force", () => {
  const base = clean({ sleepIdleMinutes: 45, notifications: "off", seenVersion: "1.0", subagents: { maxDepth: 3 } });
  const next = clean(
    {
      notifications: "loud",
      keepAwake: "yes",
      sleepIdleMinutes: 2000,
      todoListLimit: 12.5,
      seenVersion: "v".repeat(41),
      subagents: { maxDepth: 9, maxRunning: 0 },
      setup: { defaultProvider: "other", done: true },
      defaults: { provider: "" },
    },
    { ...base, defaults: { ...base.defaults, provider: "agy" } },
  );
  // 2000 is over 1440, so 45 stays, while a depth of 9 is clamped to 4 and 0 running to 1. An
  // empty provider is no known id, so "agy" stays.
  expect(next).toMatchObject({
    notifications: "off",
    keepAwake: true,
    sleepIdleMinutes: 45,
    todoListLimit: 0,
    seenVersion: "1.0",
    subagents: { maxDepth: 4, maxRunning: 1 },
    setup: { defaultProvider: "", done: true },
    defaults: { provider: "agy" },
  });
});

test("program paths: the old single one is carried over, a blank one removes the entry, none keeps it", () => {
  const old = clean({ claudePath: " /opt/claude " });
  expect(old.providers).toEqual({ claude: { path: "/opt/claude" } });
  expect(old).not.toHaveProperty("claudePath");
  // Without a path for claude the current one stays; "other" is no known program.
  expect(clean({ providers: { agy: { path: "/agy" }, other: { path: "/x" } } }, old).providers).toEqual({
    claude: { path: "/opt/claude" },
    agy: { path: "/agy" },
  });
  // Blanks trim to an empty path, which is still a given one, so the entry goes instead of falling
  // back.
  expect(clean({ providers: { claude: { path: "  " } } }, old).providers).toEqual({});
});

test("accounts keep plain ids, names and the first of each id", () => {
  const accounts = [
    { id: "Work", name: "a" },
    { id: "blank", name: "  " },
    { id: "work", name: " Work " },
    { id: "work", name: "again" },
    { id: "x", name: "x", provider: "unknown" },
    { id: "../up", name: "x" },
    null,
  ];
  // The capital in "Work" and the dots in "../up" fail the id pattern; a missing provider becomes
  // the default, an unknown one drops the account.
  expect(clean({ accounts }).accounts).toEqual([{ id: "work", name: "Work", provider: "claude" }]);
});

test("models per role lose blank entries and long titles", () => {
  const roleModels = { Reviewer: " opus ", Tester: " ", ["t".repeat(61)]: "opus", Docs: 3 };
  // A title of 61 characters is dropped, not cut.
  expect(clean({ roleModels }).roleModels).toEqual({ Reviewer: "opus" });
});

test("workflow choices come whole from what is sent, and stay when the record isn't sent", () => {
  const workflows = {
    enabled: true,
    defaults: { "/a": "none", "/b": "Not an id", "": "standard" },
    off: { "/a": ["standard", "Big Name", 3], "/b": [] },
    offAll: ["/c", "", 4],
  };
  const saved = clean({ workflows });
  expect(saved.workflows).toEqual({
    enabled: true,
    dial: "balanced",
    since: 0,
    defaults: { "/a": "none" },
    off: { "/a": ["standard"] },
    offAll: ["/c"],
  });
  expect(clean({ keepAwake: false }, saved).workflows).toEqual(saved.workflows);
  // Once the record is sent, `enabled`, `dial` and `since` fall back to the saved ones, but
  // missing project choices are emptied.
  expect(clean({ workflows: { off: { "/a": [] } } }, saved).workflows).toEqual({
    enabled: true,
    dial: "balanced",
    since: 0,
    defaults: {},
  });
});
