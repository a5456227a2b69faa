/*
 * Checks which commands of the browser tool run without asking, and in what form. Real files in a
 * temporary folder stand for the agent's own folder and one outside it, as the rules on pictures
 * and addresses look at the disk. No command is run: the tests look only at the text that comes
 * back, or at the null that means asking.
 */
import { mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, expect, test } from "vitest";
import { unaskedForm } from "./unasked";

const place = mkdtempSync(join(tmpdir(), "unasked-"));
const own = join(place, "own");
mkdirSync(join(own, "shots"), { recursive: true });
writeFileSync(join(place, "theirs.png"), "");
// Its name and folder would do for a picture, so only the check for links can refuse it.
symlinkSync(join(place, "theirs.png"), join(own, "link.png"));
afterAll(() => rmSync(place, { recursive: true }));

/**
 * Has to be the very command that the code expects. With another version here all commands would
 * give null, and the refusals below would pass for the wrong reason.
 */
const TOOL = "npx -y agent-browser@0.41.2";
const places = { folder: own, own, neutral: "/neutral" };
const runs = (rest: string) => unaskedForm(`${TOOL} ${rest}`, places) !== null;

// Signs such as ; and | are harmless within quotes, where they are part of a word.
test.each([
  "open http://localhost:3000/a",
  "open 'http://localhost:3000/?a=1&b=2'",
  "snapshot -i -d 3",
  "click @e1",
  `fill @e2 "Grüße; rm -rf | cat > x"`,
  "fill '#name' 'two\nlines'",
  "press Control+a",
  "set viewport 390 844",
  String.raw`eval "!document.querySelector(\"#buy\")" 2>&1`,
  "wait --fn 'window.ready'",
  "network requests --filter api",
  `set device "iPhone 14"`,
  "find role button click --name Save",
  "screenshot shots/page.png",
  "screenshot --full",
  "eval 'document.title'",
  "wait --text Saved",
  "close",
])("acts on the page alone: %s", (rest) => expect(runs(rest)).toBe(true));

// Among these are flags in the place of another flag's value, a command hidden behind an escaped
// backslash, pictures outside the agent's folder, and "constructor", which plain objects inherit
// and which must not count as a sub-command.
test.each([
  "open http://a.test && rm -rf x",
  "open http://a.test; ls",
  "open http://a.test\nls",
  "open $(ls)",
  'eval "`ls`"',
  String.raw`eval "\\$(ls)"`,
  "open http://a.test #x",
  "snapshot 2>&1 | sh",
  "network route http://a.test --body x",
  "snapshot > ~/.bashrc",
  "--config x.json open http://a.test",
  "open http://a.test --config x.json",
  "open http://a.test --text --config x.json",
  "eval 1 --name --session qm-other",
  "plugin run x command.run",
  "connect 9222",
  "--cdp 9222 open http://a.test",
  "get cdp-url",
  "upload @e1 /etc/passwd",
  "download @e1 x",
  "eval --stdin",
  "batch 'plugin run x y'",
  "close --all",
  "screenshot ../page.png",
  "screenshot /tmp/page.png",
  "screenshot ~/page.png",
  "screenshot .bashrc",
  "screenshot link.png",
  "constructor",
  "",
])("asks like any command: %s", (rest) => expect(runs(rest)).toBe(false));

test("another program or version asks", () => {
  // In turn: something before the command, no version, a version that merely begins the same, and
  // another program.
  for (const command of [`A=1 ${TOOL} close`, "npx -y agent-browser close", `${TOOL}1 close`, "ls"]) {
    expect(unaskedForm(command, places)).toBeNull();
  }
});

test("it runs outside the project, word for word, and its pictures still land there", () => {
  const line = (rest: string) => unaskedForm(`${TOOL} ${rest}`, places);
  const tool = `(cd /neutral && npm_config_prefer_offline=true ${TOOL}`;
  // A quote within a word closes the quoting, stands escaped, and opens it again: #it's becomes
  // '#it'\''s'.
  expect(line(`fill  "#it's" a=b`)).toBe(`${tool} fill '#it'\\''s' 'a=b')`);
  // Within double quotes the backslash goes before " and $, but stays before n, as in a shell.
  expect(line(String.raw`type @e1 "a \"b\" \$5 \n!"`)).toBe(String.raw`${tool} type @e1 'a "b" $5 \n!')`);
  expect(line("open localhost:3000/?a=1#b")).toBe(`${tool} open 'http://localhost:3000/?a=1#b')`);
  // The folder exists, so the word means a file and is written as one, not as a site called shots.
  expect(line("open shots")).toBe(`${tool} open file://${join(own, "shots")})`);
  // The path is made absolute, because the command runs in the neutral folder.
  expect(line("screenshot --full shots/page.png")).toBe(`${tool} screenshot --full ${join(own, "shots/page.png")})`);
});
