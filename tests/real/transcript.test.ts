/*
 * Runs the real agent program in a terminal and checks that the chat the app builds from its
 * transcript tells the same story as the screen. The program, the model and one folder are set up
 * once and shared, while each test has a session id of its own. A test launches the program,
 * follows its session, types into the terminal and waits for both the screen and the chat.
 * Followers are forgotten and terminals closed even when a check fails, because the shared folder
 * is deleted at the end.
 */
import { mkdirSync, mkdtempSync, readdirSync, realpathSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { chatFollower } from "../../src/main/chat/follower";
import { createClaudeTranscript } from "../../src/main/providers/claude/transcript";
import type { AgentRecord } from "../../src/shared/agents";
import type { ChatItem } from "../../src/shared/chat";
import { type Model, startModel } from "../support/model";
import { openTerminal, type ProgramTerminal } from "../support/terminal";
import { claudeHome, installClaude } from "./program";

/**
 * Passed to the program, so the chat can be followed from the start and the file of the session
 * after `/clear` can be told from this one.
 */
const FIRST = "11111111-1111-4111-8111-111111111111";
let program: string;
let model: Model;
let root: string;
let cwd: string;
let env: Record<string, string>;
const transcript = createClaudeTranscript();

beforeAll(async () => {
  program = await installClaude();
  model = await startModel();
  // The temporary folder may be reached through a symbolic link. The real path is used because the
  // program names its transcript folder after the path it runs in.
  root = realpathSync(mkdtempSync(join(tmpdir(), "real-talk-")));
  cwd = join(root, "my shop.v2");
  mkdirSync(cwd);
  env = claudeHome(join(root, "home"), model.url, [cwd]);
});
afterAll(async () => {
  await model?.close();
  rmSync(root, { recursive: true, force: true });
});

/** The chat of an agent as a window shows it. */
function follow(sessionId: string) {
  // The follower gets this very object from `byId`, so a test that changes `sessionId` on it
  // changes what the follower sees.
  const agent = { id: "a", sessionId, cwd, configDir: join(root, "home", ".claude") } as AgentRecord;
  const chats = chatFollower({ follow: transcript.follow, byId: () => agent, push: () => {} });
  chats.follow(agent);
  // Tool calls and other items are dropped, as an empty array adds nothing in flatMap. A note
  // about compacting is cut at the first “ · ”, so its changing details don't matter.
  const spoken = () =>
    chats.visit("a").items.flatMap((item: ChatItem) => {
      if (item.kind === "user" || item.kind === "assistant") return item.text;
      return item.kind === "note" && item.event === "compact" ? item.text.replace(/ · .*/, "") : [];
    });
  return {
    agent,
    chats,
    spoken,
    // Compares the whole list, so a message too many fails as well as one that is missing. It
    // tries for 10 seconds, since the chat follows the program with a delay.
    shows: (texts: string[]) => vi.waitFor(() => expect(spoken()).toEqual(texts), 10_000),
  };
}

async function launch(...args: string[]): Promise<ProgramTerminal> {
  const terminal = openTerminal(program, ["--permission-mode", "manual", ...args], { cwd, env, rows: 50 });
  await terminal.until("manual mode on");
  return terminal;
}

async function say(terminal: ProgramTerminal, text: string, answer: Parameters<ProgramTerminal["until"]>[0]) {
  // Marked as pasted text, so line breaks in a message stay part of it instead of sending it
  // early. The pause lets the program take the paste in before Enter.
  terminal.write(`\x1b[200~${text}\x1b[201~`);
  await terminal.sleep(300);
  terminal.write("\r");
  await terminal.until(answer);
}

test("the chat shows what the program shows: gone back, compacted, cleared, and on", async () => {
  const terminal = await launch("--session-id", FIRST);
  const chat = follow(FIRST);
  const turn = (name: string) => say(terminal, `say answer ${name}`, `● answer ${name}`);
  // words("one") gives `say answer one` and `answer one`: the question and its answer, in the
  // order of the chat.
  const words = (...names: string[]) => names.flatMap((name) => [`say answer ${name}`, `answer ${name}`]);
  try {
    for (const name of ["one", "two", "three"]) await turn(name);
    await chat.shows(words("one", "two", "three"));

    await say(terminal, "/rewind", "Restore the code");
    // The first Up goes to message three, the second to message two. Going back to before that one
    // leaves just the first turn.
    for (const key of ["\x1b[A", "\x1b[A"]) {
      terminal.write(key);
      await terminal.sleep(300);
    }
    terminal.write("\r");
    await terminal.until("Restore conversation");
    terminal.write("\r");
    // The old answer has to be gone and the question back in the input line. Ctrl+U then empties
    // that line, or the next message would be added to it.
    await terminal.until(({ text }) => !text.includes("● answer two") && /❯\s+say answer two/.test(text));
    terminal.write("\x15");
    await terminal.sleep(300);
    await turn("four");
    await chat.shows(words("one", "four"));

    await say(terminal, "/compact", "Compacted");
    const compacted = ["Conversation compacted", "Conversation summary"];
    await turn("five");
    // The program goes on from a summary, but the chat keeps the turns from before it and puts the
    // two notes in between.
    await chat.shows([...words("one", "four"), ...compacted, ...words("five")]);

    await say(terminal, "/clear", ({ text }) => !text.includes("answer five"));
    await turn("six");
    // Every character but letters and digits becomes a dash, so `my shop.v2` ends in `my-shop-v2`.
    const folder = join(root, "home/.claude/projects", cwd.replace(/[^A-Za-z0-9]/g, "-"));
    const next = readdirSync(folder).find((name) => name.endsWith(".jsonl") && !name.startsWith(FIRST))!;
    // Clearing begins a new file under another id, so the agent has to be pointed to it and
    // followed anew.
    chat.agent.sessionId = next.replace(".jsonl", "");
    chat.chats.follow(chat.agent);
    await chat.shows(words("six"));
  } finally {
    chat.chats.forget("a");
    await terminal.close();
  }
});

test("new instructions reach a conversation that goes on whole, and its subagent can be read", async () => {
  const id = "22222222-2222-4222-8222-222222222222";
  const first = await launch("--session-id", id, "--append-system-prompt", "You are the old role.");
  const chat = follow(id);
  const task = { description: "Look", subagent_type: "general-purpose", prompt: "say looked around" };
  await say(first, `call Agent ${JSON.stringify(task)}\nthen\nsay sent`, "● sent");
  await first.until('Agent "Look" finished');
  // The subagent's end sets off one more answer. It is awaited so that the transcript is complete
  // before it is read and the program closed.
  await vi.waitFor(() => expect(chat.spoken().at(-1)).toBe("Done."), 10_000);
  const [subagent] = await transcript.subagents(chat.agent);
  expect(subagent).toMatchObject({ description: "Look", done: true, result: "looked around" });
  const conversation = await transcript.subagentConversation!(chat.agent, subagent!.agentId);
  expect(conversation.map((item) => "text" in item && item.text)).toEqual(["say looked around", "looked around"]);
  // Closed before the transcript is changed and resumed, so two programs don't work on the same
  // conversation.
  await first.close();

  await transcript.forgetInstructions(chat.agent);
  const second = await launch("--resume", id, "--append-system-prompt", "You are the new role.");
  try {
    await say(second, "say and on", "● and on");
    const { body } = model.requests.at(-1)!;
    // The new role must have replaced the old one, while the subagent's answer shows that the
    // conversation itself was kept.
    expect(body).toContain("You are the new role.");
    expect(body).not.toContain("You are the old role.");
    expect(body).toContain("looked around");
    await vi.waitFor(() => expect(chat.spoken().slice(-3)).toEqual(["Done.", "say and on", "and on"]), 10_000);
    expect(chat.spoken()).toContain("sent");
  } finally {
    chat.chats.forget("a");
    await second.close();
  }
});
