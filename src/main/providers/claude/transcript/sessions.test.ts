/*
 * Runs the Claude transcript reader against real files, links and processes in a temporary folder
 * that is made anew for each test. The helpers `session` and `prompt` write conversations where
 * the program would keep them, and the tests compare what the reader finds, lists or changes
 * there. Stubbed environment variables tell the reader where to look; they and the folder are
 * cleared after each test. Fixtures are copied before use, since tests append to them or have them
 * rewritten.
 */
import { spawn } from "node:child_process";
import { once } from "node:events";
import {
  appendFileSync,
  chmodSync,
  cpSync,
  lstatSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  symlinkSync,
  utimesSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { fileURLToPath } from "node:url";
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import type { AgentRecord } from "../../../../shared/agents";
import { formatDelivery } from "../../../../shared/mail";
import { subagentPrompt } from "../../../../shared/subagents";
import { DAY } from "../../../../shared/times";
import { realFolder } from "../../../base/folders";
import type { TranscriptReader } from "../../provider";
import { createClaudeTranscript } from ".";
import { projectSlug } from "./places";
import { dropPromptSnapshots } from "./snapshots";
import { callDetail } from "./subagents";
import { wholeConversation } from "./whole";

const fixtures = fileURLToPath(new URL("fixtures", import.meta.url));
let disk: string;
let root: string;
let projects: string;
let transcript: TranscriptReader;
beforeEach(() => {
  disk = mkdtempSync(join(tmpdir(), "sessions-"));
  // As a Mac's temporary folder, and many a home: the program knows the folders by their real names.
  root = join(disk, "link");
  mkdirSync(join(disk, "real"));
  // The target is relative to the link's own folder, so `root` leads to `disk/real`. Paths below
  // `root` therefore differ from their real names, and code that compares the two without
  // resolving them fails here.
  symlinkSync("real", root);
  projects = join(root, "projects");
  // Some tests stub this again after the reader is made and expect an effect, so the reader has to
  // look at the variable at each call and not keep its first value.
  vi.stubEnv("QM_CLAUDE_PROJECTS", projects);
  transcript = createClaudeTranscript();
});
afterEach(() => {
  vi.unstubAllEnvs();
  rmSync(disk, { recursive: true, force: true });
});

/**
 * Just these two fields are set; the cast hides that any other field of the record is undefined.
 */
const agent = (sessionId: string, cwd = join(root, "shop")) => ({ sessionId, cwd }) as AgentRecord;
/**
 * The uuid is made from the content, so equal texts give equal uuids. Fields in `more` are added
 * at the record's top level and win over the ones here.
 */
const prompt = (content: unknown, more = {}) =>
  `${JSON.stringify({ uuid: `u-${content}`, type: "user", message: { content }, ...more })}\n`;
/**
 * Writes a session under the slug of the folder's real name and gives the file's path. `time` is
 * in seconds, as utimes takes it, while the history tells milliseconds: 3_000 here is 3_000_000
 * there. Without it the file is as new as the test.
 */
function session(folder: string, id: string, text: string, time?: number): string {
  const file = join(projects, projectSlug(realFolder(folder)), `${id}.jsonl`);
  mkdirSync(dirname(file), { recursive: true });
  writeFileSync(file, text);
  if (time) utimesSync(file, time, time);
  return file;
}

describe("where a session lies", () => {
  // Gives false for an item without a text, so such an item would show up in the comparison.
  const shown = async (record: AgentRecord) =>
    (await transcript.readAll(record)).map((item) => "text" in item && item.text);

  test("in the config folder that the person's environment names, which the program uses too", () => {
    session(join(root, "shop"), "mine", prompt("mine"));
    vi.stubEnv("QM_CLAUDE_PROJECTS", "");
    // The projects are then sought in `projects` below this folder, which is where `session` has
    // just written.
    vi.stubEnv("CLAUDE_CONFIG_DIR", root);
    expect(transcript.exists!(agent("mine"))).toBe(true);
  });

  test("in its folder, in whichever folder it began, or where the program says", async () => {
    session(join(root, "shop"), "here", prompt("here"));
    // This lies under another folder's slug than the agent's cwd, so a look into the cwd's slug
    // alone would miss it; it has to be found by its id.
    session("/elsewhere/it_began.in", "moved", prompt("moved"));
    const told = join(root, "told.jsonl");
    writeFileSync(told, prompt("told"));
    for (const id of ["here", "moved"]) {
      expect(transcript.exists!(agent(id))).toBe(true);
      expect(await shown(agent(id))).toEqual([id]);
    }
    // The file exists, but outside the projects, so nothing leads to it until noteFile has told of
    // it.
    expect(transcript.exists!(agent("told"))).toBe(false);
    // The id told here is not the agent's own session. Such a note must not make the file count as
    // session "other"; the next note, with the matching id, is the one that works.
    transcript.noteFile!(agent("told"), "other", told);
    expect(transcript.exists!(agent("other"))).toBe(false);
    transcript.noteFile!(agent("told"), "told", told);
    expect(await shown(agent("told"))).toEqual(["told"]);
  });
});

test("however long an agent sleeps, what was said to it never looks old to its program, which would delete it", async () => {
  const file = session(join(root, "shop"), "asleep", prompt("hello"), 1_000);
  const other = session(join(root, "shop"), "left", prompt("hello"), 1_000);
  // A session's subagents lie in a folder named like its file without the ending. They have to be
  // kept young together with it.
  const beside = join(file.replace(".jsonl", ""), "subagents", "agent-a.jsonl");
  mkdirSync(dirname(beside), { recursive: true });
  writeFileSync(beside, "{}\n");
  utimesSync(beside, 1_000, 1_000);
  // Ages in whole days, in the order session, its subagent, the other session.
  const days = () => [file, beside, other].map((path) => Math.round((Date.now() - statSync(path).mtimeMs) / DAY));
  vi.stubEnv("CLAUDE_CONFIG_DIR", root);
  await transcript.keepYoung(agent("asleep"));
  // Without a setting the files are put 15 days back, not to the present.
  expect(days()).toEqual([15, 15, expect.any(Number)]);
  // A time of 1_000 seconds lies in 1970, some 20,000 days ago: the session that wasn't asked for
  // keeps its time.
  expect(days()[2]).toBeGreaterThan(10_000);
  // Written between two calls of the same reader, so the setting must be read again each time. A
  // period of 4 days puts the files 2 days back, half of it.
  writeFileSync(join(root, "settings.json"), '{"cleanupPeriodDays":4}');
  await transcript.keepYoung(agent("asleep"));
  expect(days().slice(0, 2)).toEqual([2, 2]);
  // What was said since then keeps its place among the person's own conversations.
  utimesSync(file, Date.now() / 1_000, (Date.now() - DAY) / 1_000);
  // The file is now one day old, younger than the 2 days it would be put to. Setting the time
  // regardless would make it older and move it down in the history.
  await transcript.keepYoung(agent("asleep"));
  expect(days()[0]).toBe(1);
  // There is no file for this session; the call must simply end without an error.
  await transcript.keepYoung(agent("never began"));
});

describe("the history", () => {
  test("names sessions by their first typed words, the newest first", async () => {
    const shop = join(root, "shop");
    mkdirSync(shop);
    const worktrees = join(root, "wt", "shop-1");
    // Neither a command's record nor one marked isMeta counts as typed words. Before "old" they
    // are skipped in the search for a title; alone, as in "empty", they keep the session out of
    // the list.
    const aside = prompt("<command-name>/x</command-name>") + prompt("an aside", { isMeta: true });
    // Content may also be a list of blocks. The title takes the text with its runs of spaces and
    // line breaks made into single spaces.
    session(shop, "old", aside + prompt([{ type: "text", text: "  find\n the   bug " }]), 1_000);
    session(
      join(worktrees, "ann"),
      "new",
      prompt('\n<pasted_content id="1">\nbuild it\n</pasted_content id="1">\n'),
      3_000,
    );
    session(shop, "empty", aside, 4_000);
    // Its path begins with the same characters as `wt/shop-1`, so a bare comparison of beginnings
    // would take this other project's session for one of ours.
    session(join(root, "wt", "shop-10", "bob"), "other", prompt("not ours"), 5_000);
    const listed = await transcript.history(shop, worktrees);
    expect(listed.map(({ id, title, updated }) => [id, title, updated])).toEqual([
      ["new", "build it", 3_000_000],
      ["old", "find the bug", 1_000_000],
    ]);
    // A folder that is gone is an error for the caller, not an empty history.
    await expect(transcript.history(join(root, "gone"), worktrees)).rejects.toThrow();
  });

  test("has what a colleague asked first, but no subagents", async () => {
    const shop = join(root, "shop");
    mkdirSync(shop);
    const told = (text: string) => prompt(formatDelivery("ann", text, true));
    session(shop, "review", told("Look for bugs."));
    // The first message decides: words typed later don't turn a subagent's session into one of the
    // person's.
    session(shop, "subagent", told(subagentPrompt("ann", "Count the doors", "qm/max")) + prompt("and the windows"));
    const listed = await transcript.history(shop, join(root, "wt"));
    expect(listed.map(({ id, title }) => [id, title])).toEqual([["review", "Look for bugs."]]);
  });

  test("tells which sessions are open, and not which a program left behind that was killed", async () => {
    // argv0 sets the name shown in the process list, so this sleep appears there as "claude 60".
    const program = spawn("sleep", ["60"], { argv0: "claude" });
    const later = spawn("sleep", ["60"], { argv0: "claude" });
    // As the system names one that is ending: it has no command any more.
    const ending = spawn("sleep", ["60"], { argv0: "[claude]" });
    symlinkSync("/bin/sleep", join(root, "claude"));
    // Nobody asks how this one's program ended: its process stays in the list.
    const parent = spawn("sh", ["-c", '"$0" 0 & echo $!; exec sleep 60', join(root, "claude")]);
    // The shell started `claude 0` in the background, printed its process number and then became
    // `sleep 60` by exec. That sleep never waits for the child, so the ended process stays as a
    // zombie and its number remains taken.
    const [ended] = await once(parent.stdout, "data");
    const work = join(root, "work");
    // One note for each way a number can mislead: "left" names a living process that isn't claude,
    // here the test's own; "before that one" was written an hour before its process started, so
    // the number was given out again; 2 ** 30 lies above the numbers that systems give. Only
    // "open" fits in name, state and start.
    const notes = [
      [join(root, "sessions"), program.pid, "open", Date.now()],
      [join(root, "sessions"), process.pid, "left", Date.now()],
      [join(root, "sessions"), ending.pid, "ending", Date.now()],
      [join(root, "sessions"), Number(ended), "ended", Date.now()],
      [join(root, "sessions"), later.pid, "before that one", Date.now() - 3_600_000],
      [join(work, "sessions"), 2 ** 30, "gone", Date.now()],
    ] as const;
    for (const [folder, pid, sessionId, startedAt] of notes) {
      mkdirSync(folder, { recursive: true });
      writeFileSync(join(folder, `${pid}.json`), JSON.stringify({ pid, sessionId, startedAt }));
    }
    try {
      // Polls, as the background process needs a moment to end before it stops looking open.
      await expect.poll(() => transcript.openSessions([work])).toEqual([{ sessionId: "open", command: "claude 60" }]);
      expect(await transcript.openSessions([work], "gone")).toEqual([]);
    } finally {
      // Without this the sleeps would outlive a failed test by up to a minute.
      for (const one of [program, later, ending, parent]) one.kill();
    }
  });

  test("sessions that can't be read are not said to be none", async () => {
    const shop = join(root, "shop");
    mkdirSync(shop);
    // No projects folder exists yet, which truly means no sessions. A file in its place, as below,
    // makes the reading fail, and that error must reach the caller.
    expect(await transcript.history(shop, join(root, "wt"))).toEqual([]);
    vi.stubEnv("QM_CLAUDE_PROJECTS", join(root, "projects.txt"));
    writeFileSync(join(root, "projects.txt"), "in the folder's place");
    await expect(transcript.history(shop, join(root, "wt"))).rejects.toThrow("ENOTDIR");
  });

  test("also tells of those that stand only under an added login, and of one that several share once", async () => {
    const [shop, own, work] = ["shop", "own", "work"].map((name) => join(root, name)) as [string, string, string];
    mkdirSync(shop);
    vi.stubEnv("QM_CLAUDE_PROJECTS", "");
    vi.stubEnv("CLAUDE_CONFIG_DIR", own);
    const folders = [own, work].map((login) => join(login, "projects", projectSlug(realFolder(shop))));
    for (const folder of folders) mkdirSync(folder, { recursive: true });
    writeFileSync(join(folders[0]!, "shared.jsonl"), prompt("shared"));
    // Both logins reach the same file under the same id, which must give one entry in the list.
    symlinkSync(join(folders[0]!, "shared.jsonl"), join(folders[1]!, "shared.jsonl"));
    writeFileSync(join(folders[1]!, "there.jsonl"), prompt("there"));
    const listed = await transcript.history(shop, join(root, "wt"), [work]);
    // Sorted by id, since the files are written so close together that their times don't give a
    // firm order.
    expect(listed.map(({ id }) => id).sort()).toEqual(["shared", "there"]);
    // Without a login, `holds` answers for the person's own folder; with one, for that login's. So
    // "there" is held by `work` alone, while the link makes "shared" held by both.
    expect(["shared", "there"].map((id) => [transcript.holds(id), transcript.holds(id, work)])).toEqual([
      [true, true],
      [false, true],
    ]);
  });

  test("stops at the 40 newest unless all are wanted", async () => {
    mkdirSync(join(root, "shop"));
    // `n` serves as the time in seconds, so s45 is the newest; the 40 expected run from s45 down
    // to s6.
    for (let n = 1; n <= 45; n++) session(join(root, "shop"), `s${n}`, prompt(`p${n}`), n);
    const listed = await transcript.history(join(root, "shop"), join(root, "wt"));
    expect(listed.map(({ id }) => id)).toEqual(Array.from({ length: 40 }, (_, n) => `s${45 - n}`));
    expect(await transcript.history(join(root, "shop"), join(root, "wt"), [], true)).toHaveLength(45);
  });
});

test("a rewind takes only a session that began since then with its own words and is no other agent's", async () => {
  const shop = join(root, "shop");
  // A fork carries this line over unchanged, and by it a session is known to continue "mine".
  const own = `{"type":"user","uuid":"1f","message":{"content":"mine"}}\n`;
  session(shop, "mine", own);
  const neighbour = session(shop, "neighbour", prompt("theirs"));
  // The pauses on both sides of `since` keep the file times clearly before or after it, even where
  // clocks and file times differ by some milliseconds.
  await new Promise((done) => setTimeout(done, 20));
  const since = Date.now();
  await new Promise((done) => setTimeout(done, 20));
  // The neighbour has now changed after `since`, though it began before.
  appendFileSync(neighbour, prompt("more"));
  const forked = () => transcript.forkedSession(agent("mine"), since, new Set(["hired"]));
  expect(await forked()).toBeNull();
  // Began since then and has the agent's words, but its id is in the set of sessions that belong
  // to others.
  session(shop, "hired", own);
  // The person's own, begun in the same folder.
  session(shop, "another", prompt("x"));
  expect(await forked()).toBeNull();
  session(shop, "fork", own + prompt("x"));
  // Newer than the fork but without the agent's line, so taking the newest session would be wrong.
  session(shop, "later", prompt("x"));
  expect(await forked()).toBe("fork");
});

describe("subagents", () => {
  // The cwd leads nowhere near the folder `p` used below, so these tests also need the session to
  // be found by its id.
  const record = agent("summarized", "/nowhere");
  beforeEach(() => {
    mkdirSync(join(projects, "p"), { recursive: true });
    // Both are needed: the conversation's file and the folder of the same name that holds its
    // subagents.
    for (const name of ["summarized.jsonl", "summarized"]) {
      cpSync(join(fixtures, name), join(projects, "p", name), { recursive: true });
    }
  });

  test("are listed with what became of them, and read on", async () => {
    const found = await transcript.subagents(record);
    expect(
      found.map(({ type, description, done, stopped, model }) => [type, description, done, stopped, model]),
    ).toEqual([
      ["Explore", "Long look", false, true, "Opus 5.6"],
      ["general-purpose", "Fore", true, false, "Opus 5.6"],
    ]);
    // The detail is the command, as that field ranks before a description.
    expect(found[0]!.calls).toMatchObject([{ name: "Bash", detail: "sleep 30" }]);

    const file = join(projects, "p/summarized/subagents", `agent-${found[0]!.agentId}.jsonl`);
    const content = [{ type: "text", text: " The end. " }];
    const last = { type: "assistant", isSidechain: true, message: { content, stop_reason: "end_turn" } };
    appendFileSync(file, `${JSON.stringify(last)}\n`);
    // The added reply ends the turn, so the subagent is done, and being an assistant's record it
    // also lifts the earlier interruption. The result is trimmed.
    expect((await transcript.subagents(record))[0]).toMatchObject({ done: true, stopped: false, result: "The end." });
    // What was handed out earlier must not change with a later read.
    expect(found[0]!.done).toBe(false);
  });

  test("have a conversation of their own", async () => {
    const items = await transcript.subagentConversation!(record, "ab760b73f12a704fc");
    expect(items.map(({ kind }) => kind)).toEqual(["user", "assistant", "tool", "tool-result", "note"]);
    // Ids with path parts and an id without a file alike give an empty conversation, not an error.
    for (const id of ["..", "../x", "a/b", "nobody"]) {
      expect(await transcript.subagentConversation!(record, id)).toEqual([]);
    }
  });

  test.each([
    [{ prompt: "p", file_path: "/a/b/c.ts" }, "c.ts"],
    [{ command: "ls \n  -l", description: "d" }, "ls -l"],
    [{ path: "", query: "q".repeat(70) }, "q".repeat(60)],
    [{ todos: [] }, ""],
  ])("call details of %j", (input, detail) => expect(callDetail(input)).toBe(detail));
});

describe("dropping the saved prompts", () => {
  test("keeps the conversation whole, its mode, and the link to it", async () => {
    const file = join(root, "talk.jsonl");
    cpSync(join(fixtures, "talk.jsonl"), file);
    chmodSync(file, 0o640);
    const link = join(root, "link.jsonl");
    symlinkSync(file, link);
    const before = await wholeConversation(file)();

    // Called by the link, but the file behind it is what gets rewritten. A rename onto the link's
    // own path would put a plain file in its place and part the logins that share it.
    expect(await dropPromptSnapshots(link)).toBe(4);
    expect(lstatSync(link).isSymbolicLink()).toBe(true);
    // The new file is opened with 0o600, so the old rights must be copied to it before the rename.
    expect(statSync(file).mode & 0o777).toBe(0o640);
    expect(await wholeConversation(file)()).toEqual(before);
    const text = readFileSync(file, "utf8");
    expect(text).not.toContain("prompt_snapshot");
    // Every link leads to a line that is there.
    const records = text
      .trimEnd()
      .split("\n")
      .map((line) => JSON.parse(line));
    const ids = new Set(records.map(({ uuid }) => uuid));
    expect(records.filter(({ parentUuid }) => parentUuid && !ids.has(parentUuid))).toEqual([]);
    expect(await dropPromptSnapshots(link)).toBe(0);
  });

  test("leaves a conversation alone that somebody goes on with meanwhile", async () => {
    const file = join(root, "talk.jsonl");
    // Each long line holds its text twice, as uuid and as content, so the four make about 8 MiB.
    // That gives the timer below time to append between the reading and the check of the size.
    let text = `{"attachment":{"type":"prompt_snapshot"}}\n${prompt("x".repeat(2 ** 20)).repeat(4)}`;
    writeFileSync(file, text);
    const goesOn = setInterval(() => {
      text += prompt("more");
      appendFileSync(file, prompt("more"));
    });
    await expect(dropPromptSnapshots(file)).rejects.toThrow("went on");
    clearInterval(goesOn);
    // Compared to a boolean, so that a failure doesn't print megabytes of text.
    expect(readFileSync(file, "utf8") === text).toBe(true);
    // The half-made .tmp file must be gone as well.
    expect(readdirSync(root)).toEqual(["talk.jsonl"]);
  });

  test("leaves other files alone", async () => {
    const file = join(root, "x.jsonl");
    // The first line holds the mark but isn't JSON. In the second the quotes are escaped, so the
    // mark's exact bytes don't occur. Neither is a snapshot.
    writeFileSync(file, `not json "prompt_snapshot"\n${prompt('"prompt_snapshot"')}`);
    // A rewrite goes by rename and would give the path another inode, so an equal number shows
    // that the file itself stayed.
    const { ino } = statSync(file);
    expect(await dropPromptSnapshots(file)).toBe(0);
    expect(statSync(file).ino).toBe(ino);
    expect(await dropPromptSnapshots(join(root, "none"))).toBe(0);
  });
});
