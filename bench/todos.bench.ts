import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join, resolve } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import { newRepo } from "../src/main/git/fixture";
import { slug } from "../src/main/git/worktrees";
import { createActors } from "../src/main/todos/actors";
import { createAgentsTodos } from "../src/main/todos/agents";
import { todoTools } from "../src/main/todos/agentTools";
import { createBoards } from "../src/main/todos/boards";
import type { AgentRecord } from "../src/shared/agents";
import type { TodoCallKind } from "../src/shared/mcp/office";
import type { Todo, TodoBoard } from "../src/shared/todos/board";
import { encode } from "../src/shared/wire";
import { freshHome, type RunningApp, removeHome, startApp } from "../tests/support/app";
import { type Standins, startStandins } from "../tests/support/standins";
import { type Figure, median, watchStalls } from "./measure";

const FINISHED = 5_000;
const AGENTS = 20;
const ROUNDS = 3;
const FOLDER = "/home/kim/shop";

/** Years of finished tasks with the messages they came from, and one open task for each agent. */
function longBoard(finished: number): TodoBoard {
  const by = { kind: "agent", id: "a", name: "rue" } as const;
  // The words repeat only after 582 numbers, as 6 and 97 share no factor. Number 12 gives cart12
  // and number 103 gives shelf6.
  const word = (n: number) => `${["cart", "shelf", "price", "page", "order", "door"][n % 6]}${n % 97}`;
  // Each task's text starts seven words after the one before it, so neighbours share 493 of their
  // 500 words and a search meets many near matches.
  const talk = (n: number) => Array.from({ length: 500 }, (_, at) => word(n * 7 + at)).join(" ");
  // The finished tasks come first and the open ones last. With 5,000 finished, the ids 1 to 5000
  // are done and 5001 to 5020 are open, which the callers rely on to find an open task.
  const todos = Array.from({ length: finished + AGENTS }, (_, n): Todo => {
    const id = String(n + 1);
    const place = {
      id,
      list: `Area ${n % 8}`,
      title: `Mend the ${word(n)} and the ${word(n + 5)}`,
      order: n,
      notes: "",
    };
    const link = { agentId: "a", itemId: id, at: n, excerpt: talk(n) };
    const made = { createdAt: n, createdBy: by, createdLink: link, updatedAt: n, updatedBy: by, needsYou: false };
    const history = [{ at: n, by, what: "created" as const, link }];
    if (n >= finished) return { ...place, ...made, history, status: "open" };
    const done = { status: "done", doneAt: n, doneBy: by, doneNote: "It is mended", doneLink: link } as const;
    return { ...place, ...made, ...done, doneHow: talk(n + 3).slice(0, 1_000), history };
  });
  // The next id is one past the highest in use: 5,020 tasks give 5021.
  return { lists: Array.from({ length: 8 }, (_, n) => `Area ${n}`), todos, next: todos.length + 1 };
}

async function stallWhileUsed(): Promise<Figure> {
  const dir = mkdtempSync(join(tmpdir(), "qm-bench-"));
  const names = Array.from({ length: AGENTS }, (_, n) => `agent-${n}`);
  const records = names.map((name) => ({ id: name, name, repoPath: FOLDER }) as AgentRecord);
  let version = "";
  let sent = 0;
  const boards = createBoards({
    dir,
    projectKey: () => "shop",
    onChange: () => void look(),
  });
  /** A window asks what changed. */
  async function look() {
    // Hands back the version of the last answer, so that the question is what changed since then.
    // While an answer says that there is more, it asks again.
    const answer = await boards.answer(FOLDER, version);
    version = answer.version;
    // Adds up the encoded length of the answers for the detail of the figure.
    sent += encode(answer).length;
    if (answer.more) await look();
  }
  const actors = createActors(() => records);
  const finished = { recordWork() {} };
  const todos = createAgentsTodos({
    boards,
    actors,
    messages: { last: () => undefined, saidWith: async () => undefined },
    finished,
    maxLists: () => 0,
  });
  const tools = todoTools(todos);
  const call = (agent: string, name: TodoCallKind, args: Record<string, unknown>) =>
    tools[`todo_${name}`].run(agent, args);
  try {
    // Filling the board and closing it are both awaited before any watch starts, so that putting
    // in the 5,020 tasks isn't counted as a stall.
    await boards.change(FOLDER, () => ({ board: longBoard(FINISHED) }));
    await boards.close();
    const stalls: number[] = [];
    // Counts from 0 to 3, so there are four rounds, and all four go into the median.
    for (let round = 0; round <= ROUNDS; round++) {
      const longest = watchStalls();
      await Promise.all(
        names.map(async (agent, n) => {
          // Each agent has an open task to itself: the first takes 5001 and the last 5020, so no
          // two claim the same one.
          const id = String(FINISHED + n + 1);
          // The agents start 30 ms apart, the last after 570 ms, so their calls overlap without
          // all beginning at once.
          await pause(n * 30);
          await todos.similarDone(agent, "the door12 and the shelf7 want to be mended, as the price44 was");
          await call(agent, "search", { query: "shelf7 price44" });
          await call(agent, "list", {});
          await call(agent, "claim", { id });
          await pause(200);
          await call(agent, "add", { title: `A new page for door${n}`, list: "Area 3", labels: ["bug"] });
          await call(agent, "done", { id, note: "Mended", how: "With glue" });
          // Opened again so that the same task can be claimed in the next round. The tasks added
          // above stay, so the board grows by twenty a round.
          await call(agent, "update", { id, status: "open" });
        }),
      );
      // The watch goes on for another second, so that work which the calls put off still counts.
      await pause(1_000);
      // The first round reads every task's words.
      stalls.push(longest());
    }
    const stall = median(stalls);
    const detail = `${stalls.map((each) => each.toFixed(0)).join(", ")} ms; ${(sent / 1e6).toFixed(1)} MB to a window`;
    return {
      name: "longest stall while twenty agents use a board of 5,000 tasks / 50 ms",
      ratio: stall / 50,
      limit: 1,
      detail,
    };
  } finally {
    // The boards are closed before their folder goes, so that a pending write doesn't meet a
    // missing folder.
    await boards.close();
    rmSync(dir, { recursive: true, force: true });
  }
}

interface Opened {
  /** The milliseconds from an agent's claim until its row in the Todos window says so. */
  claim(): Promise<number>;
}

/** Opens the Todos window on a project with an agent and so many finished tasks. */
async function openBoard(app: RunningApp, standins: Standins, folder: string): Promise<Opened> {
  // Asked for before the agent is added and awaited only afterwards, because the agent's program
  // is what brings the address and the token.
  const program = standins.run();
  await app.ask(async (qm, folder) => {
    await qm.activateWorkspace(folder);
    await qm.addAgent(folder, {});
  }, folder);
  const { QM_MCP_URL: url, QM_AGENT_TOKEN: token } = (await program).env;
  const call = async (name: string, args: object) => {
    const headers = {
      authorization: `Bearer ${token}`,
      accept: "application/json, text/event-stream",
      "content-type": "application/json",
    };
    const body = JSON.stringify({ jsonrpc: "2.0", id: 1, method: "tools/call", params: { name, arguments: args } });
    const answer = await (await fetch(url!, { method: "POST", headers, body })).text();
    // Success is read from the text of the answer. Throwing here ends a refused claim at once,
    // where the wait for the row would otherwise go on.
    if (!answer.includes("todo#")) throw new Error(answer);
  };
  await app.page.reload();
  await app.page.getByRole("button", { name: "Todos" }).click();
  await app.page.locator("article.task").first().waitFor();
  const answer = await app.ask((qm, folder) => qm.todos.get(folder), folder);
  // The last task is one of the open ones, so it can be claimed.
  const id = "board" in answer ? answer.board.todos.at(-1)!.id : "";
  /** When the row got that look, by the clock. */
  const looks = (look: string): Promise<number> =>
    app.page.evaluate(
      ([id, look]) =>
        new Promise<number>((tell) => {
          // The time is taken in the animation frame after the row matched. The page's time origin
          // plus its own clock gives a wall-clock time that can be compared with the one taken in
          // this process.
          const check = () => {
            if (!document.querySelector(`article[data-task="${id}"].${look}`)) return;
            watch.disconnect();
            requestAnimationFrame(() => tell(performance.timeOrigin + performance.now()));
          };
          const watch = new MutationObserver(check);
          watch.observe(document.body, { subtree: true, attributes: true, childList: true });
          // The row may have that look already, and then no change would come to set off the
          // check.
          check();
        }),
      [id, look],
    );
  return {
    async claim() {
      const seen = looks("doing");
      // A round trip to the page. Once it answers, the observer set up just before is in place,
      // and only then may the clock start.
      await app.page.evaluate("0");
      const began = performance.timeOrigin + performance.now();
      await call("todo_claim", { id });
      const took = (await seen) - began;
      // Puts the task back and waits until the window shows it, or the next claim would find the
      // row still marked as being done.
      await call("todo_update", { id, status: "open" });
      await looks("open");
      return took;
    },
  };
}

async function claimToWindow(): Promise<Figure> {
  const home = freshHome();
  const standins = await startStandins();
  let app: RunningApp | undefined;
  try {
    const [few, many] = [50, FINISHED].map((finished) => {
      const { dir, commit } = newRepo(join(home, `shop-${finished}`));
      commit("first", { "a.txt": "a" });
      mkdirSync(join(home, "todos"), { recursive: true });
      // Both boards have to be on disk before the app starts. Each file is named after its
      // repository's folder.
      writeFileSync(join(home, "todos", `${slug(dir)}.json`), JSON.stringify({ format: 2, ...longBoard(finished) }));
      return dir;
    });
    app = await startApp(home, {
      ...standins.env,
      // The benchmarks are bundled elsewhere.
      QM_CLAUDE_BIN: resolve("tests/support/standin.mjs"),
      QM_NO_SETUP: "1",
    });
    const medianOf = async (folder: string) => {
      const board = await openBoard(app!, standins, folder);
      const times: number[] = [];
      // The first ones warm everything up.
      for (let round = 0; round < 25; round++) times.push(await board.claim());
      // Leaves out the first 5 of the 25 times, so the median is over 20.
      return median(times.slice(5));
    };
    const [short, long] = [await medianOf(few!), await medianOf(many!)];
    return {
      name: "from todo_claim to the redrawn Todos window with 5,000 finished tasks / with 50",
      ratio: long / short,
      limit: 2,
      detail: `${long.toFixed(1)} ms against ${short.toFixed(1)} ms`,
    };
  } finally {
    await app?.quit();
    await standins.close();
    await removeHome(home);
  }
}

export default async function measure(): Promise<Figure[]> {
  return [await claimToWindow(), await stallWhileUsed()];
}
