/*
 * Runs createHandoffs against a stubbed crew, mailbox and preferences, and checks who is hired,
 * what is mailed and who takes over the author's work. The stubs write to `hired`, `mail` and
 * `heirs` and answer from `state`, `mode` and `usual`, which a test may set before it calls send
 * or review. One handoffs object serves all tests, so these variables are reset before each of
 * them.
 */
import { beforeEach, expect, test } from "vitest";
import type { AgentRecord, HandoffKind, HandoffReceiver } from "../../shared/agents";
import { parseHandoff } from "../../shared/handoff";
import { DEFAULT_PREFS } from "../../shared/preferences";
import type { Detection } from "../../shared/providers";
import { Refusal } from "../../shared/refusal";
import type { HireRequest } from "../agents/crew/hire";
import { claudeProgram } from "../providers/claude";
import { createHandoffs, type HandoffsDeps } from "./handoffs";

/**
 * The id also serves as name and session, so a test can compare ids and names alike. A null branch
 * makes `base` null too, and such an agent is refused as an author.
 */
const agent = (id: string, branch: string | null = `qm/${id}`): AgentRecord => ({
  id,
  name: id,
  sessionId: id,
  repoPath: "/shop",
  cwd: `/trees/${id}`,
  branch,
  base: branch && "develop",
  provider: id === "lone" ? "agy" : "claude",
  started: true,
});
const lonely = {
  ...claudeProgram,
  id: "agy" as const,
  label: "Lonely",
  capabilities: { ...claudeProgram.capabilities, mail: false },
};
/**
 * The arrow around `agent` matters: passed straight to map, it would take the array index as its
 * branch.
 */
const all = ["ann", "bob", "sleeper", "lone"].map((id) => agent(id)).concat(agent("placeless", null));

let hired: HireRequest[];
let mail: string[][];
let heirs: string[][];
let state: Detection["state"];
/** The author's, and the one that new agents get. */
let mode: string | undefined;
let usual: string;
beforeEach(() => {
  [hired, mail, heirs, state] = [[], [], [], "ready"];
  [mode, usual] = [undefined, ""];
});

const handoffs = createHandoffs({
  agents: {
    byId: (id: string) => all.find((each) => each.id === id),
    hiring: {
      // The newcomer is not in `all`, so the mail can reach it only if send uses the record that
      // hire returns instead of looking it up.
      async hire(request: HireRequest) {
        hired.push(request);
        return agent("newcomer");
      },
    },
    modeOf: () => mode,
    mailbox: {
      send(...said: string[]) {
        if (said[1] === "sleeper") throw new Refusal("sleeper is not running right now.");
        mail.push(said);
      },
    },
  } as unknown as HandoffsDeps["agents"],
  providers: [claudeProgram, lonely],
  providerOf: ({ provider }) => (provider === "agy" ? lonely : claudeProgram),
  detect: async () => ({ state }),
  handedOver: (author, to) => void heirs.push([author.id, to]),
  // Built anew at each call, so a test can change `usual` after createHandoffs has run. The two
  // models tell a reviewer's hire from an ordinary one.
  preferences: () => ({
    ...DEFAULT_PREFS,
    roleModels: { Reviewer: "opus" },
    defaults: { ...DEFAULT_PREFS.defaults, permissionMode: usual, model: "sonnet" },
  }),
});

test("a new agent that carries on starts where the author stopped; a reviewer only reads", async () => {
  expect(await handoffs.send("ann", { hire: "claude" }, "continue", "mind\nthe tax")).toMatchObject({ id: "newcomer" });
  await handoffs.review("ann", "new");
  expect(heirs).toEqual([["ann", "newcomer"]]);
  // toMatchObject passes over properties that are not named here, so the missing mode and the
  // missing start branch are checked on their own below.
  expect(hired).toMatchObject([
    { folder: "/shop", from: "qm/ann", base: "develop", options: { model: "sonnet" } },
    {
      options: { permissionMode: "plan", model: "opus", instructions: expect.stringContaining("reviewer") },
    },
  ]);
  expect([hired[0]!.options.permissionMode, hired[1]!.from]).toEqual([undefined, undefined]);
  // They work on the login that the person has chosen for new agents.
  expect(hired.map(({ options }) => options.account)).toEqual([undefined, undefined]);
  const [from, to, text] = mail[0]!;
  expect([from, to, parseHandoff(text!)?.note]).toEqual(["ann", "newcomer", "mind the tax"]);
  expect(text).toContain("Your branch starts from qm/ann");
});

test.each([
  ["new agents do", "acceptEdits", "manual", "manual"],
  ["their program does where the person left it to that", "auto", "", undefined],
  ["the author, who asks about commands", "acceptEdits", "", "acceptEdits"],
  ["the author, who asks first", "default", "acceptEdits", "default"],
  ["the author, who plans, but so that work can go on", "plan", "", "default"],
])("whoever carries on works as %s", async (_as, authors, defaults, expected) => {
  // In the last row `usual` is empty, so the program's full autonomy is compared with "plan"; it
  // is looser, and noLooser gives "default". In the second row it is not looser than "auto", so
  // the mode stays empty and is left out of the options.
  [mode, usual] = [authors, defaults];
  await handoffs.send("ann", { hire: "claude" }, "continue");
  expect(hired[0]!.options.permissionMode).toBe(expected);
});

test("one that is there gets it as mail, and nobody is hired", async () => {
  expect(await handoffs.send("ann", { agent: "bob" }, "continue")).toBeNull();
  expect(await handoffs.review("ann", "bob")).toBeNull();
  expect([hired, mail.map(([, to]) => to)]).toEqual([[], ["bob", "bob"]]);
  expect(mail[0]![2]).toContain("git merge qm/ann");
});

test("tasks stay with their agent where the other one doesn't hear of them", async () => {
  // send mails first and calls handedOver after, so a mailbox that throws leaves the tasks with
  // ann.
  await expect(handoffs.send("ann", { agent: "sleeper" }, "continue")).rejects.toThrow("not running");
  expect(heirs).toEqual([]);
});

test.each<[string, HandoffReceiver, string, string]>([
  ["nobody", { agent: "bob" }, "review", "Unknown agent."],
  ["placeless", { agent: "bob" }, "review", "placeless works in a shared folder, so there is no branch to hand over."],
  ["ann", { agent: "bob" }, "steal", "Pick what you want from them."],
  ["ann", { agent: "ann" }, "review", "Pick a different agent."],
  ["ann", { agent: "lone" }, "answer", "lone cannot use the message box yet, so it could not answer."],
  ["ann", { hire: "agy" }, "answer", "Lonely cannot use the message box yet. Connect it in Settings first."],
  ["ann", { hire: "other" }, "answer", "That program is not ready here."],
])("%s to %j (%s) is refused", async (author, to, kind, sentence) => {
  // The cast lets "steal", which send does not accept, reach its check at run time.
  await expect(handoffs.send(author, to, kind as HandoffKind)).rejects.toThrow(sentence);
  expect([hired, mail]).toEqual([[], []]);
});

test("a program that isn't signed in hires nobody", async () => {
  state = "needs-sign-in";
  await expect(handoffs.send("ann", { hire: "claude" }, "review")).rejects.toThrow("That program is not ready here.");
  expect(hired).toEqual([]);
});
