/*
 * Draws the whole app with made-up logins and brings it to the accounts pane of the settings, in
 * several states. The added accounts run through everything: they shape the answers to the app's
 * calls, and a scene's play then opens the pane and may go on to sign in or to move agents. Those
 * further steps press real buttons found by their words, so each waits for the page to draw before
 * the next. Progress of a move is pushed in from outside, as the move itself never ends.
 */
import { App } from "../../../src/renderer/shell/App";
import { open } from "../../../src/renderer/state/open";
import type { SwitchAgent, SwitchReport } from "../../../src/shared/accounts";
import { DEFAULT_PREFS } from "../../../src/shared/preferences";
import type { Account, AccountRow } from "../../../src/shared/projects";
import { crew, makeAgents } from "../crew";
import type { Answers, Scene, Stage } from "../stage";

const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));
/**
 * The order counts: the first is signed in, the third is the cloud one. The ids count too, since
 * agents sit on "work" and adding an account answers "spare".
 */
const ADDED: Account[] = [
  { id: "work", name: "Work", provider: "claude" },
  { id: "spare", name: "A second seat for the long nights, shared", provider: "claude" },
  { id: "cloud", name: "Buyse & Söhne <Bedrock>", provider: "claude" },
];
/**
 * This computer's 10 agents and the first account's 2 match the twelve in movers, of which indexes
 * 3 and 8 are on "work".
 */
const logins = (added: readonly Account[]): AccountRow[] => [
  {
    id: "",
    name: "This computer",
    provider: "claude",
    dir: "~/.claude",
    loggedIn: true,
    email: "kim@example.com",
    agents: 10,
  },
  ...added.map((account, i) => ({
    ...account,
    dir: `~/.quillmoor/accounts/${account.id}`,
    loggedIn: i === 0,
    email: i === 0 ? "kim.with.a.rather.long.name@a-company-with-a-long-name.example" : "",
    agents: i === 0 ? 2 : 0,
    ...(i === 2 && { cloud: true }),
  })),
];

/**
 * The first nine keep their ids, and the three of the second project get ids such as other-9 so
 * that they can't clash. An agent that is offline has no activity; one online without any counts
 * as idle.
 */
const movers: SwitchAgent[] = [
  ...makeAgents(9),
  ...makeAgents(3, "/home/kim/infrastructure", ["zoe", "a-name-of-20-letters", "yan"]),
].map(({ id, name, repoPath, online, activity }, i) => ({
  id: i < 9 ? id : `other-${i}`,
  name,
  provider: "claude",
  account: i % 5 === 3 ? "work" : "",
  project: repoPath,
  online,
  activity: online ? (activity ?? "idle") : null,
}));

/**
 * The crew's answers come first so that those below win. Switching all returns a promise that
 * never settles, which keeps the move under way for as long as the scene stands.
 */
const answers = (added: readonly Account[]): Answers => ({
  ...crew({ count: 9 }),
  "prefs:get": () => ({ ...DEFAULT_PREFS, accounts: [...added], setup: { ...DEFAULT_PREFS.setup, done: true } }),
  "accounts:list": () => logins(added),
  "accounts:add": () => "spare",
  "accounts:needing-sign-in": () => (added.length ? 1 : 0),
  "accounts:agents": () => movers,
  "accounts:switch-all": () => new Promise(() => {}),
  "accounts:switch-stop": () => {},
  "provider:sign-in": () => "term:1",
  "pty-buffer": (id) => {
    // The sign-in above answers "term:1", so that terminal alone has text, with its end at the
    // text's length. Any other id gets an empty buffer.
    const text = "Opening browser to sign in…\r\n\r\nPaste code here if prompted > ";
    return id === "term:1" ? { text, end: text.length } : { text: "", end: 0 };
  },
});

const scene = (added: readonly Account[], play?: (stage: Stage) => void | Promise<void>): Scene => ({
  answers: answers(added),
  memory: { "qm.officeHidden": "1" },
  view: () => <App />,
  // The pauses give the app time to draw, then the pane; a scene's own steps look for elements
  // that exist only after that.
  async play(stage) {
    await pause(500);
    open("settings", { pane: "accounts" });
    await pause(800);
    await play?.(stage);
  },
});

/**
 * Takes the last match in the document, so with a button in several rows the lowest is pressed.
 * Without a match it gives undefined, and the callers then press nothing.
 */
const button = (words: string) =>
  [...document.querySelectorAll<HTMLButtonElement>("button")].findLast(({ textContent }) =>
    textContent?.trim().startsWith(words),
  );

async function plan() {
  open("moveAgents");
  await pause(800);
}
async function sendOff(stage: Stage) {
  await plan();
  document.querySelector<HTMLInputElement>(".move-agents .check input")?.click();
  await pause(100);
  button("Move 1")?.click();
  await pause(100);
  const error =
    "It hasn't come up within 30 seconds. Its terminal shows: Detected a custom API key in your environment";
  // One state for each of five agents, so that all of them show at once.
  const states: SwitchReport["state"][] = ["continued", "moved", "failed", "starting", "stopping"];
  // Leaves out the agents already on an added account. Movers 0, 1, 2, 4 and 5 are used: the third
  // fails and carries the error, and the fourth state goes to mover 4, since 3 is on "work". At
  // least five have to remain.
  const left = movers.filter(({ account }) => !account);
  for (const [i, state] of states.entries()) {
    const { id, name } = left[i]!;
    stage.push("accounts-switch", { id, name, state, ...(state === "failed" && { error }) });
  }
}

export const scenes: Record<string, Scene> = {
  one: scene([]),
  several: scene(ADDED),
  "sign-in": scene(ADDED, async () => {
    button("Sign in")?.click();
    await pause(800);
  }),
  plan: scene(ADDED, plan),
  stopping: {
    ...scene(ADDED, async () => {
      // Opens the plan again and presses the button whatever number it names. This scene's answers
      // also list a running process, which the others don't set here.
      await plan();
      button("Move ")?.click();
      await pause(300);
    }),
    answers: { ...answers(ADDED), "procs:list": () => [{ pid: 7, command: "npm run dev", age: 60 }] },
  },
  moving: scene(ADDED, sendOff),
};
