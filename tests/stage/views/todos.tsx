// The Todos window over a board that changes as it is used.
import type { ToolRun } from "../../../src/renderer/chat/row";
import { App } from "../../../src/renderer/shell/App";
import { useAttention } from "../../../src/renderer/state/attention";
import { open } from "../../../src/renderer/state/open";
import { loadTodos } from "../../../src/renderer/state/todos";
import { Markdown } from "../../../src/renderer/text/markdown/Markdown";
import { followTodoRefs } from "../../../src/renderer/text/todos/taskLinks";
import { TodoCard } from "../../../src/renderer/todos/cards/TodoCard";
import { qm } from "../../../src/renderer/ui/qm";
import type { Actor, Todo, TodoBoard } from "../../../src/shared/todos/board";
import { todoLine } from "../../../src/shared/todos/line";
import { boardAnswers, shopBoard } from "../board";
import { crew, FOLDER, makeAgents } from "../crew";
import type { Scene } from "../stage";

/**
 * Taken from the same makers as the crew, so that the ids on the board are those of agents the app
 * knows.
 */
const agents = makeAgents(3).map(({ id, name }): Actor => ({ kind: "agent", id, name, provider: "claude" }));
const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));
/**
 * `click()` from a script does not move the focus as a real press does, so the focus is set first.
 * A selector that matches nothing is passed over.
 */
const press = (selector: string) => {
  const button = document.querySelector<HTMLElement>(selector);
  button?.focus();
  button?.click();
};

function scene(board: TodoBoard, data: { task?: string } = {}, play?: () => void | Promise<void>): Scene {
  // `hear` is no channel answer, so it is taken out before the rest is spread into the answers.
  const { hear, ...answers } = boardAnswers(board, agents);
  return {
    answers: { ...crew(), ...answers },
    memory: { "qm.officeHidden": "1" },
    view: () => <App />,
    async play(stage) {
      // Connected before the window opens, so that changes on the board have a stage to go to from
      // the start.
      hear(stage);
      await pause(700);
      open("todos", data);
      await pause(500);
      await play?.();
    },
  };
}

const LONG =
  "A title that somebody pasted from an error: TypeError_cannot_read_properties_of_undefined_reading_rows_in_cart/total.ts and so on";

const crowd = makeAgents(20).map(({ id, name }): Actor => ({ kind: "agent", id, name, provider: "claude" }));

/** Long titles, every script, twenty agents, and far more than fits. */
function odd(): TodoBoard {
  // Each third task gets an odd title, and these repeat after five: task index 0 and index 15 both
  // get `LONG`. The other conditions overlap with that by index, so some rows combine a strange
  // title with labels or another creator.
  const board = shopBoard(agents);
  const titles = [LONG, "Скидка считается дважды 🛒", "\u202Eright to left", "<b>not bold</b> & `code`", "שלום עולם"];
  const names = ["A list with a rather long name that goes on", "Корзина"];
  // Tasks point to their list by name, so the board's lists and the tasks must be renamed through
  // the same map; otherwise a task would name a list that is not there.
  const renamed: Record<string, string> = { Checkout: names[0]!, Catalogue: names[1]! };
  const todos = board.todos.map((todo, i) => ({
    ...todo,
    list: renamed[todo.list] ?? todo.list,
    title: i % 3 ? todo.title : titles[(i / 3) % titles.length]!,
    ...(i > 15 && { createdBy: crowd[i % 20]! }),
    ...(i % 9 === 8 && { auto: true as const }),
    ...(i % 5 === 0 && { labels: ["payments", "a label of thirty characters.."] }),
  }));
  return { ...board, lists: board.lists.map((list) => renamed[list] ?? list), todos };
}

function many(): TodoBoard {
  const board = shopBoard(agents);
  // The board must hold at least one finished task with a `doneAt`, since the 5000 copies are made
  // from it.
  const old = board.todos.findLast(({ status }) => status === "done")!;
  // The ids go on from `board.next` and the copies are finished a minute apart, which spreads them
  // over about three and a half days. With notes of 920 characters each, they come to some 4.6
  // million characters. They are dealt out over the first four lists.
  const todos = Array.from({ length: 5000 }, (_, i) => ({
    ...old,
    id: String(board.next + i),
    list: board.lists[i % 4]!,
    doneAt: old.doneAt! - i * 60_000,
    notes: "What the person wrote. ".repeat(40),
  }));
  // `next` moves past the copies, so that a task added later does not get an id already in use.
  return { ...board, todos: [...board.todos, ...todos], next: board.next + todos.length };
}

/**
 * Makes each call's id different, as the ids serve as React keys below.
 */
let count = 0;
/**
 * Without `text` the run has no result at all, whereas an empty string would still count as one.
 */
const call = (name: string, input: ToolRun["input"], text?: string, isError = false): ToolRun => ({
  ...{ id: `call-${count++}`, at: 0, name: `mcp__quillmoor__${name}`, input },
  ...(text !== undefined && { result: { text, isError } }),
});
/**
 * One board for both the answers and the listed lines, so the cards quote tasks that the board
 * really has.
 */
const shop = shopBoard(agents);
/**
 * Writes tasks the way the tool returns them, one line per task.
 */
const lines = (listed: (todo: Todo) => boolean) => shop.todos.filter(listed).map(todoLine).join("\n");
/**
 * Mixes references that exist, one written with a space, one to a task that is missing, and one
 * inside code.
 */
const TOLD =
  "I took todo#1 and its part todo#3; todo #6 waits for you, todo#777 is on no board, and `todo#1` is code.\n\n" +
  "- A long one: todo#14 stands in a line of words that goes on until it has to break somewhere";

const { hear: hearCards, ...cardAnswers } = boardAnswers(shop, agents);

/** What the chat shows of the board; `opened` are the tasks that were clicked. */
const cards: Scene = {
  answers: cardAnswers,
  view: () => (
    <div style={{ height: "100%", overflow: "auto", background: "var(--panel)" }}>
      <div style={{ display: "grid", gap: 8, width: 460, margin: "0 auto", padding: 24 }}>
        <Markdown text={TOLD} />
        {[
          call(
            "todo_add",
            { title: "Approve", list: "Orders and email", notes: "It goes out on Monday", needs_you: true },
            "todo#13",
          ),
          call(
            "todo_list",
            {},
            lines(({ status }) => status !== "done"),
          ),
          call(
            "todo_search",
            { query: "total" },
            lines(({ title }) => /total/i.test(title)),
          ),
          call("todo_claim", { id: "9" }, "ok"),
          call("todo_done", { id: "2", note: "Pushed", how: "Round once", files: [..."abcdef"] }, "ok"),
          call("todo_update", { id: "10", status: "blocked", blocked_why: "No sizes" }, "ok"),
          call("todo_done", { id: "99" }, "No todo 99.", true),
        ].map((run) => (
          <TodoCard key={run.id} run={run} working={false} />
        ))}
      </div>
    </div>
  ),
  // The listeners are set up before the first load, so a change that comes in between still
  // triggers another. `opened` and `qm` go on `window` to be reached from outside the page's own
  // code.
  async play(stage) {
    const opened: string[] = [];
    Object.assign(window, { opened, qm });
    followTodoRefs((id) => opened.push(id));
    hearCards(stage);
    qm.onTodosChanged(() => void loadTodos(FOLDER));
    await loadTodos(FOLDER);
  },
};

/**
 * Each scene asks `shopBoard` for its own board instead of sharing `shop`.
 */
export const scenes: Record<string, Scene> = {
  cards,
  board: scene(shopBoard(agents)),
  detail: scene(shopBoard(agents), { task: "1" }),
  /** Those who are at two of the tasks wait for the person. */
  waits: scene(shopBoard(agents), { task: "1" }, () =>
    useAttention.setState({ asks: { "agent-0": "plan", "agent-2": "permission" } }),
  ),
  pad: scene(shopBoard(agents), {}, () => press(".between + .filter")),
  finished: scene(shopBoard(agents), { task: "20" }),
  ask: scene(shopBoard(agents), { task: "10" }, () => press('.room-detail [role="tab"]:last-child')),
  labels: scene(shopBoard(agents), {}, async () => {
    // The menu is in the page only after this press, hence the pause before its last entry is
    // pressed.
    press('.todo-filters [aria-haspopup="menu"]');
    await pause(100);
    press(".label-menu .menu-item:last-child");
  }),
  picked: scene(shopBoard(agents), {}, () => {
    // Cut to three before the first click, so that rows which change on being picked do not alter
    // which boxes are taken.
    for (const box of [...document.querySelectorAll<HTMLElement>(".task > .pick-box")].slice(0, 3)) box.click();
  }),
  odd: scene(odd(), { task: "1" }),
  many: scene(many()),
  none: scene({ lists: [], todos: [], next: 1 }),
};
