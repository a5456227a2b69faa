/*
 * Runs listSkills and installSkills against a real child process, a small shell script named npx
 * that each test writes into a temporary home folder. The runner's PATH leads to that script,
 * which notes its arguments in the file said and then prints or fails as the test wants. The tests
 * compare what comes back, or the message of the error, and often the noted arguments too. Home
 * folder and abort controller are new for each test, and the abort comes before the folder is
 * deleted, so that no process outlives its test.
 */
import { chmodSync, existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import { afterEach, beforeEach, expect, it } from "vitest";
import { installSkills, listSkills, npxRunner } from "./installer";

let home: string;
let app: AbortController;
/**
 * Throws when no npx has run, as the file is missing then. The filter drops the empty piece after
 * the last line break.
 */
const said = () => readFileSync(join(home, "said"), "utf8").split("\n").filter(Boolean);

/** Puts an `npx` into the home folder that notes its arguments, and runs this. */
function npx(script: string, bin = join(home, "bin")) {
  mkdirSync(bin, { recursive: true });
  // Each run overwrites the notes, so they tell of the last one only. The script finds the folder
  // by HOME, which env doesn't give, so the runner has to set it from home.
  writeFileSync(join(bin, "npx"), `#!/bin/sh\nprintf '%s\\n' "$@" > "$HOME/said"\n${script}\n`);
  chmodSync(join(bin, "npx"), 0o755);
}
/**
 * Called inside a test, never kept between them: it takes the signal of the controller that is
 * current at that moment.
 */
const runner = ({ path = `${join(home, "bin")}:/usr/bin:/bin`, silentMs = 20_000 } = {}) =>
  npxRunner({ home, env: () => ({ PATH: path }), signal: app.signal, places: [], silentMs });

beforeEach(() => {
  home = mkdtempSync(join(tmpdir(), "installer-"));
  app = new AbortController();
});
afterEach(() => {
  app.abort();
  rmSync(home, { recursive: true, force: true });
});

/**
 * The indent after the bar decides: four spaces make a name, six a description, and five neither.
 * The last entry stands after the closing corner and must not be listed. The escape codes and the
 * redrawn line have to be removed first.
 */
const LISTING = `\x1b[?25l│
◒  Cloning repository…\x1b[1G\x1b[J◇  Repository cloned
│
◇  Available Skills
│
│    \x1b[36mpdf-tools\x1b[39m
│
│      Reads PDFs,
│      and fills them in
│
│     neither name nor description
│    release-notes
│
└  Use --skill <name> to install specific skills
│    later`;

it("lists what a repository offers", async () => {
  writeFileSync(join(home, "listing"), LISTING);
  npx('cat "$HOME/listing"; echo "npm notice New version" >&2');
  // Of a description in two lines the last one stays.
  expect(await listSkills("https://github.com/acme/skills/", runner())).toEqual([
    { name: "pdf-tools", description: "and fills them in" },
    { name: "release-notes", description: "" },
  ]);
  expect(said()).toEqual(["-y", "skills@1.7.0", "add", "https://github.com/acme/skills/", "-l"]);
  npx("echo nothing here");
  expect(await listSkills("acme/skills", runner())).toEqual([]);
});

it("hands the installer neither options nor paths, nor names that are none", async () => {
  npx("echo '[]'");
  // The last one is fine up to its line break, so a pattern that looks at single lines would let
  // it through.
  const refused = [
    "-g",
    "../skills",
    "/etc",
    "acme",
    "acme/skills/tree/main",
    "https://evil.example/acme/skills",
    "a/b\n-g",
  ];
  for (const repository of refused) {
    await expect(listSkills(repository, runner())).rejects.toThrow("Give a GitHub repository such as owner/repo");
  }
  // No names at all are refused as well, and one bad name spoils the whole list.
  for (const names of [[], ["two words"], ["fine", "-a"], ["../up"]]) {
    await expect(installSkills("acme/skills", names, runner(), () => {})).rejects.toThrow(
      "A skill name is a plain name",
    );
  }
  // The missing notes show that each refusal came before any process was started.
  expect(existsSync(join(home, "said"))).toBe(false);
});

it.each([
  "npm error code EAI_AGAIN\nnpm error request to https://registry.npmjs.org/skills failed",
  "fatal: unable to access 'https://github.com/a/b.git/': Could not resolve host: github.com",
  "npm error code ECONNREFUSED\nnpm error If you are behind a proxy, please make sure that 'proxy' is set properly.",
])("says in a sentence that there is no network: %s", async (words) => {
  writeFileSync(join(home, "words"), words);
  npx('cat "$HOME/words" >&2; exit 1');
  await expect(listSkills("acme/skills", runner())).rejects.toThrow("The internet can't be reached");
});

it("gives up where nothing answers, but not on an installer that has begun", async () => {
  const look = () => listSkills("acme/skills", runner({ silentMs: 800 }));
  // A warning from npm doesn't count as an answer. With exec the sleep takes the shell's place, so
  // no shell is left waiting for it.
  npx("echo 'npm warn old' >&2; exec sleep 30");
  await expect(look()).rejects.toThrow("The internet can't be reached");
  // One line comes at once, then 1.2 seconds of silence, longer than the 0.8 allowed. It must
  // still succeed, since the limit holds only until the installer has begun.
  npx('echo "┌   skills"; sleep 1.2; cat "$HOME/listing"');
  writeFileSync(join(home, "listing"), LISTING);
  expect(await look()).toHaveLength(2);
});

it("tells what it does, and then what is installed", async () => {
  // The line "Half done" arrives in two pieces 0.1 seconds apart and must be told as one, while
  // the carriage return ends a line that was only drawn over. The JSON goes to the other pipe.
  npx(`printf '│\\n◒  Cloning\\r◇  Found 2 skills\\n\\033[32m◇  Half ' >&2; sleep 0.1; printf 'done\\n' >&2
echo '[
  { "name": "a", "status": "failed", "path": "/x/a", "agents": [] },
  { "name": "nope", "status": "skipped" },
  { "name": "b", "path": "/x/b", "agents": [
    "Universal"
  ] }
]'
printf 'npm notice\\nnpm notice New version\\n(node:1) Warning: old\\n' >&2`);
  const lines: string[] = [];
  const installed = await installSkills("acme/skills", ["a", "b"], runner(), (line) => lines.push(line));
  // The failed and the skipped skill are left out; one without a status counts as installed.
  expect(installed).toEqual([{ name: "b", path: "/x/b" }]);
  // What it prints for programs comes on another pipe, before or after.
  expect(lines.filter((line) => line.startsWith("◇"))).toEqual(["◇  Found 2 skills", "◇  Half done"]);
  expect(lines.join()).not.toMatch(/\x1b|◒|npm/);
  // The first two arguments, which the listing test checks, are cut off.
  expect(said().slice(2)).toEqual(["add", "acme/skills", "-g", "-y", "--json", "-a", "universal", "-s", "a", "b"]);
});

it("says in the installer's own words why it failed", async () => {
  const failing = async (script: string) => {
    npx(script);
    return installSkills("acme/skills", ["a"], runner(), () => {}).catch((error: Error) => error.message);
  };
  // The line marked as failed is joined with the first one that has text below it; what follows is
  // dropped.
  expect(await failing("printf '◇  Source\\n│\\n■  Failed to clone\\n│\\n│  No such host\\n│  more\\n'; exit 1")).toBe(
    "Failed to clone: No such host",
  );
  // The run of quotes closes the shell's string, adds an apostrophe and opens it again. The first
  // line here only repeats the failure, so the message must take the fatal one instead.
  const clone = "│  Failed to clone https://x.git: Cloning into '\\''/tmp/x'\\''...\\n│\\n│  fatal: no such repository";
  expect(
    await failing(`printf '■  Failed to clone repository\\n│\\n${clone}\\n│\\n└  Installation failed\\n'; exit 1`),
  ).toBe("Failed to clone repository: fatal: no such repository");
  expect(await failing("echo '[]'; printf 'npm warn old\\nnpm error code E404\\n' >&2; exit 1")).toBe(
    "npm error code E404",
  );
  expect(await failing("exit 3")).toBe("The skills CLI failed.");
  // Ending without an error is not enough: without the JSON list it counts as failed.
  expect(await failing("echo all good")).toBe("The skills CLI finished but did not say what it installed.");
});

it("finds npx where Node's installers put it, or says that it is missing", async () => {
  await expect(listSkills("acme/skills", runner({ path: "/nowhere" }))).rejects.toThrow(
    "npx was not found. Install Node.js",
  );
  // Both versions are there, and only the newer one ends well, so an empty list proves that it was
  // chosen. As echo is built into the shell, the script runs even with this PATH.
  npx("echo new", join(home, ".nvm/versions/node/v22.1.0/bin"));
  npx("echo old; exit 1", join(home, ".nvm/versions/node/v20.1.0/bin"));
  expect(await listSkills("acme/skills", runner({ path: "/nowhere" }))).toEqual([]);
});

it("ends with the app, with all that it started", async () => {
  // The part in the background would write its file after 0.6 seconds if only the shell were
  // ended.
  npx('echo began >&2; (sleep 0.6; touch "$HOME/late") & sleep 30');
  // Settles with the first line told, so that the abort hits a process that is surely running. The
  // installation then rejects, which is expected and swallowed.
  const installing = new Promise<void>((began) => {
    void installSkills("acme/skills", ["a"], runner(), () => began()).catch(() => {});
  });
  await installing;
  app.abort();
  // Longer than the 0.6 seconds, so a survivor would have written its file by now.
  await pause(900);
  expect(existsSync(join(home, "late"))).toBe(false);
});
