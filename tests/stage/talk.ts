// Conversations for the chat's scenes.
import type { ChatItem } from "../../src/shared/chat";

/**
 * Read once when the module loads, so talks made in one run share a start an hour back. At the
 * default step of 4,000 ms, 900 items reach the loading time, and a longer talk would run past it.
 */
const began = Date.now() - 3_600_000;

/** A made-up conversation, item after item, a few seconds apart. */
export function talker(step = 4_000) {
  const items: ChatItem[] = [];
  // Belongs to this one talker: two talkers made side by side count their time and their ids
  // apart.
  let at = began;
  const add = (item: Record<string, unknown>) => {
    // The clock moves before the item is made, so the first item stands one step after the start.
    at += step;
    // The id takes the length before the push, so ids run from item-0 without gaps. The item's own
    // fields are spread last and can replace the id or the time. The cast quiets the type check: a
    // wrong field in a scene is not caught here.
    items.push({ id: `item-${items.length}`, at, ...item } as ChatItem);
    // The constant talk is declared further down. That works because add first runs when a scene
    // calls one of talk's methods, after talk has its value.
    return talk;
  };
  // Each method pushes onto the one items array and returns this same object, so a chain changes
  // the talk in place. To go on in two ways from one beginning, build the beginning twice.
  const talk = {
    items,
    you: (text: string) => add({ kind: "user", text }),
    says: (text: string) => add({ kind: "assistant", text }),
    thinks: () => add({ kind: "thinking" }),
    note: (text: string, event: string, more = {}) => add({ kind: "note", text, event, ...more }),
    queue: (text: string) => add({ kind: "queue", op: "enqueue", text }),
    /** A call, and its result when there is one. */
    call(name: string, input: Record<string, unknown>, text?: string, isError = false) {
      // Taken before the call is added, so it carries the number of the call's own item. A call
      // that comes third is item-2 with use-2; its result is item-3 and still names use-2, which
      // is what ties the two together.
      const toolUseId = `use-${items.length}`;
      add({ kind: "tool", toolUseId, name, input });
      // Leaving the text out keeps the call open, with no result after it.
      if (text !== undefined) add({ kind: "tool-result", toolUseId, text, isError });
      return talk;
    },
    add,
  };
  return talk;
}

/**
 * Rounds each line before summing. Two lines of 0.125 without tax give 0.13 + 0.13 = 0.26; the
 * text after the edit sums first and gives 0.25.
 */
const OLD = `  const net = lines.map((line) => round(line.price * line.off));
  return sum(net) + round(sum(net) * tax);`;
const NEW = `  const net = lines.map((line) => line.price * line.off);
  return round(sum(net) * (1 + tax));`;

/** An agent finds a fault, mends it and runs the tests. */
export const turn = () =>
  talker()
    .you("The totals are off by a cent when a discount applies. Find out why and mend it.")
    .thinks()
    .call("Grep", { pattern: "round\\(", path: "src" }, "src/cart/total.ts:19\nsrc/cart/total.ts:20\nsrc/tax.ts:7")
    .call("Read", { file_path: "src/cart/total.ts" }, "export function total(lines, tax) {\n  …\n}")
    .call("Read", { file_path: "src/tax.ts" }, "export const round = (n) => Math.round(n * 100) / 100;")
    .says(
      "The discount is rounded per line and the tax per order, so the two can disagree. I round once, at the end, in `src/cart/total.ts`.",
    )
    .call("Edit", { file_path: "src/cart/total.ts", old_string: OLD, new_string: NEW }, "The file has been updated.")
    .call("Bash", { command: "npm test -- cart --run", description: "Run the cart's tests" }, "Tests  14 passed (14)")
    .says(
      "All 14 tests of the cart pass. The two orders from your report now add up:\n\n| Order | Before | Now |\n|---|---|---|\n| 1041 | 19.99 | **20.00** |\n| 1044 | 7.51 | **7.50** |\n\nOne thing I left alone: `src/invoice.ts` rounds the same way, and changing it would change invoices that were sent.",
    );

export const REPLY = `There are two places where this could live, and they differ in what happens when a window closes in the middle of a payment.

## In the page

The page holds the basket, so the total is always there when it is shown. It is the smaller change, about forty lines in \`src/cart/total.ts\` and its test.

- A discount that ends at midnight needs a timer.
- Two windows can show two totals for up to a minute.

## On the server

The server already knows every price. It would answer \`GET /orders/:id/total\` and the page would show what it is told:

\`\`\`ts
export async function total(id: string): Promise<Money> {
  const order = await orders.get(id);
  return sum(order.lines.map((line) => line.price.times(line.count)));
}
\`\`\`

1. Both windows agree, always.
2. Invoices and receipts use the same number.
3. A slow line shows the old total for a moment.

> The finance team asked for one number everywhere, in the note from March.

I would take the second: the first keeps the fault that started all this, only smaller. It needs a migration of the \`orders\` table, which I have drafted but **not run**.`;

/** 37 KB: that reply again and again, each time a little different. */
export const LONG_REPLY = Array.from({ length: 34 }, (_, i) =>
  REPLY.replace("two places", `${i} places`).replace("In the page", `Page ${i}`),
).join("\n\n");
