// A made-up todo board that changes as the real one does.
import { createPersonsTodos } from "../../src/main/todos/person";
import type { Actor, Todo, TodoBoard } from "../../src/shared/todos/board";
import { changesBetween } from "../../src/shared/todos/changes";
import type { Answers, Stage } from "./stage";

/** Answers for a project with that board. `hear` tells the page of changes once it stands. */
export function boardAnswers(first: TodoBoard, agents: readonly Actor[]): Answers & { hear(stage: Stage): void } {
  // Boards in the order they came about, the newest last. A version is the length of this array,
  // so the board of version 2 is `states[1]`. `change` only appends; dropping or reordering
  // entries would make an old version point at the wrong board.
  const states = [first];
  let stage: Stage | undefined;
  const actors = {
    // The `!` hides a failed search from the compiler: an id that none of the agents has gives an
    // `actor` of undefined, not an error.
    known: (id: string) => ({ actor: agents.find((agent) => agent.id === id)! }),
    released: (board: TodoBoard) => board,
  };
  const boards = {
    board: async () => states.at(-1)!,
    // Runs the operation on the newest board and keeps the board from its result. If the operation
    // throws, nothing is stored or pushed and the caller's promise rejects. It has to return a new
    // board: one altered in place would change the older state too, and `changesBetween` would
    // compare a board with itself.
    async change<Result extends { board: TodoBoard }>(_folder: string, operation: (board: TodoBoard) => Result) {
      const result = operation(states.at(-1)!);
      states.push(result.board);
      stage?.push("todos-changed", "shop");
      return result;
    },
  };
  // `as never` turns off the type check for both objects. They have only the methods above, so a
  // call to another one would fail at run time, not when compiling.
  const todos = createPersonsTodos(boards as never, actors as never, () => false);
  return {
    hear(on: Stage) {
      stage = on;
    },
    "todos:get": (_folder, since) => {
      const version = String(states.length);
      // Versions count from 1, indexes from 0. With three states and `since` "2", the page gets
      // version "3" and the changes from `states[1]` to `states[2]`. Without `since`, or with a
      // version that was never given out, `held` is falsy and the whole board goes out.
      const held = since && states[Number(since) - 1];
      const board = states.at(-1)!;
      return { key: "shop", version, ...(held ? { changes: changesBetween(held, board) } : { board }) };
    },
    "todos:add": async (folder, todo) => void (await todos.addByPerson(folder, todo)),
    "todos:update": todos.updateByPerson,
    "todos:ask": todos.askAgent,
    "todos:remove": todos.removeByPerson,
    "todos:done": (folder, id) => todos.doneByPerson(folder, id),
    "todos:reopen": todos.reopenByPerson,
    "todos:move": todos.moveByPerson,
    "todos:add-list": todos.addList,
    "todos:rename-list": todos.renameList,
    "todos:remove-list": todos.removeList,
    "todos:add-label": todos.addLabelByPerson,
    "todos:rename-label": todos.renameLabelByPerson,
    "todos:recolor-label": todos.recolorLabelByPerson,
    "todos:remove-label": todos.removeLabelByPerson,
    "todos:bulk": todos.bulkByPerson,
    "todos:pad-get": () => "- [ ] Ask the printer about labels\n- [ ] A gift box for the winter",
    "todos:pad-set": (_folder, text) => text,
  };
}

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;
const DAY = 24 * HOUR;
const YOU: Actor = { kind: "human", name: "you" };

interface Made extends Partial<Todo> {
  ago: number;
  by?: Actor;
}

/** A busy shop's board. */
export function shopBoard(agents: readonly Actor[], now = Date.now()): TodoBoard {
  // The cast promises at least three agents. With two, `cleo` would be undefined and her cards
  // would be claimed by nobody.
  const [ann, bob, cleo] = agents as [Actor, Actor, Actor];
  const todos: Todo[] = [];
  const add = (list: string, title: string, { ago, by = YOU, ...more }: Made) => {
    const at = now - ago;
    const changed = more.updatedAt ?? at;
    const history: Todo["history"] = [{ at, by, what: "created" }];
    if (changed !== at) history.push({ at: changed, by: more.updatedBy ?? by, what: "claimed" });
    todos.push({
      ...{ id: String(todos.length + 1), list, title, notes: "", status: "open", needsYou: false },
      ...{ order: todos.length, createdAt: at, createdBy: by, updatedAt: at, updatedBy: by, history },
      ...more,
    });
    return todos.at(-1)!.id;
  };
  const doing = (agent: Actor, ago: number): Partial<Todo> => ({
    ...{ status: "doing", claimedBy: agent, updatedBy: agent, updatedAt: now - ago },
  });
  const message = (agent: Actor, excerpt: string) => ({ agentId: agent.id!, itemId: "2", at: now - DAY, excerpt });

  const cards = add("Checkout", "Gift cards at checkout", {
    ...{ ago: 2 * DAY, ...doing(ann, 4 * MINUTE), labels: ["payments"], auto: true, named: true },
    notes:
      "Codes have 16 characters. A card may be used in part; accounting wants the rest kept as credit.\n\n" +
      "The old shop had this under Vouchers.",
    createdLink: message(
      ann,
      "We want to take gift cards at checkout. Think it through first, then build it.\n\nGuests should be able to use " +
        "one too.\n\n- part of an order\n- several cards\n\nSee `cart/total.ts`.\n\nAnd todo#9, of course…",
    ),
  });
  const over = { status: "done", doneBy: ann, doneAt: now - HOUR } as const;
  add("Checkout", "Check the code", { ago: DAY, by: ann, parent: cards, ...over });
  add("Checkout", "Take it off the total", { ago: DAY, by: ann, parent: cards, ...over });
  add("Checkout", "Keep the rest as credit", { ago: DAY, by: ann, parent: cards });
  add("Checkout", "Show it on the invoice", { ago: DAY, by: ann, parent: cards });
  add("Checkout", "How long may a basket hold stock?", { ago: 3 * HOUR, by: bob, needsYou: true });
  add("Checkout", "Say why a card was declined", { ago: DAY, labels: ["payments", "copy"] });
  add("Checkout", "Remember the delivery address", { ago: 6 * DAY });
  add("Catalogue", "Sharp product pictures on phones", { ago: 5 * HOUR, ...doing(cleo, MINUTE), labels: ["mobile"] });
  add("Catalogue", "Import the autumn range", {
    ...{ ago: DAY, by: cleo, status: "blocked", claimedBy: cleo, updatedAt: now - 2 * HOUR },
    blockedWhy: "The supplier's file has no sizes.",
  });
  add("Catalogue", "Sort by the price after discounts", { ago: 3 * DAY });
  add("Catalogue", "Hide sizes that are sold out", { ago: 4 * DAY, labels: ["mobile"] });
  add("Orders and email", "Approve the refund email", { ago: 40 * MINUTE, by: ann, needsYou: true, labels: ["copy"] });
  add("Orders and email", "Totals are off by a cent with a discount", {
    ...{ ago: HOUR, ...doing(bob, 2 * MINUTE), labels: ["bug"], stale: true },
  });
  add("Orders and email", "Send the invoice as a PDF", { ago: 2 * DAY });
  const lists = ["Checkout", "Catalogue", "Accounts", "Orders and email", "Search", "Delivery"];
  const past = { Checkout: 5, Catalogue: 9, "Orders and email": 12, Accounts: 4, Search: 6 };
  // Each of these was done two days after it was created. For `i` = 3: created six days ago, done
  // four days ago by ann since 3 is odd, and closed by "turn" since 3 % 4 is 3.
  for (const [list, count] of Object.entries(past))
    for (let i = 0; i < count; i++)
      add(list, ["Mend the footer", "Round once, at the end", "A search that forgives typing errors"][i % 3]!, {
        ...{ ago: (i + 3) * DAY, status: "done", doneAt: now - (i + 1) * DAY, doneBy: i % 2 ? ann : YOU },
        ...(i % 4 === 3 && { closedBy: "turn" }),
        ...{ doneHow: "Kept the cents apart until the **end**.", doneFiles: ["cart/total.ts", "cart/total.test.ts"] },
        doneCommits: [{ sha: "a7c3f90b12de", subject: "fix(total): round once" }],
      });
  const colours = { payments: "#b6a3ff", copy: "#f29ac4", mobile: "#6ad0e0", bug: "#f58a92" };
  const labels = Object.entries(colours).map(([name, color]) => ({ name, color }));
  return { lists, todos, next: todos.length + 1, labels };
}
