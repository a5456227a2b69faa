// The Todos window over a board that changes as it is used.
import { App } from "../../../src/renderer/shell/App";
import { open } from "../../../src/renderer/state/open";
import type { Actor, TodoBoard } from "../../../src/shared/todos/board";
import { boardAnswers, shopBoard } from "../board";
import { crew, makeAgents } from "../crew";
import type { Scene } from "../stage";

const agents = makeAgents(3).map(({ id, name }): Actor => ({ kind: "agent", id, name, provider: "claude" }));
const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));
const press = (selector: string) => document.querySelector<HTMLElement>(selector)?.click();

function scene(board: TodoBoard, data: { task?: string } = {}, play?: () => void | Promise<void>): Scene {
  const { hear, ...answers } = boardAnswers(board, agents);
  return {
    answers: { ...crew(), ...answers },
    memory: { "qm.officeHidden": "1" },
    view: () => <App />,
    async play(stage) {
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

/** Long titles, every script, and far more than fits. */
function odd(): TodoBoard {
  const board = shopBoard(agents);
  const titles = [LONG, "Скидка считается дважды 🛒", "\u202Eright to left", "<b>not bold</b> & `code`", "שלום עולם"];
  const names = ["A list with a rather long name that goes on", "Корзина"];
  const renamed: Record<string, string> = { Checkout: names[0]!, Catalogue: names[1]! };
  const todos = board.todos.map((todo, i) => ({
    ...todo,
    list: renamed[todo.list] ?? todo.list,
    title: i % 3 ? todo.title : titles[(i / 3) % titles.length]!,
    ...(i % 5 === 0 && { labels: ["payments", "a label of thirty characters.."] }),
  }));
  return { ...board, lists: board.lists.map((list) => renamed[list] ?? list), todos };
}

function many(): TodoBoard {
  const board = shopBoard(agents);
  const old = board.todos.findLast(({ status }) => status === "done")!;
  const todos = Array.from({ length: 5000 }, (_, i) => ({
    ...old,
    id: String(board.next + i),
    list: board.lists[i % 4]!,
    doneAt: old.doneAt! - i * 60_000,
    notes: "What the person wrote. ".repeat(40),
  }));
  return { ...board, todos: [...board.todos, ...todos], next: board.next + todos.length };
}

export const scenes: Record<string, Scene> = {
  board: scene(shopBoard(agents)),
  detail: scene(shopBoard(agents), { task: "1" }),
  finished: scene(shopBoard(agents), { task: "20" }),
  ask: scene(shopBoard(agents), { task: "10" }, () => press('.room-detail [role="tab"]:last-child')),
  labels: scene(shopBoard(agents), {}, async () => {
    press('.todo-filters [aria-haspopup="menu"]');
    await pause(100);
    press(".label-menu .menu-item:last-child");
  }),
  picked: scene(shopBoard(agents), {}, () => {
    for (const box of [...document.querySelectorAll<HTMLElement>(".task > .pick-box")].slice(0, 3)) box.click();
  }),
  odd: scene(odd(), { task: "1" }),
  many: scene(many()),
  none: scene({ lists: [], todos: [], next: 1 }),
};
