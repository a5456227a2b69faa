// What stands beside a project's todo board: its tidy, and the scratch pad.
import { useState } from "react";
import { TidyDialog } from "../../../src/renderer/todos/TidyDialog";
import { TodoPad } from "../../../src/renderer/todos/TodoPad";
import { Room } from "../../../src/renderer/ui/Room";
import type { TidyPlan } from "../../../src/shared/todos/cleanup";
import { withOthersRows } from "../../../src/shared/todos/pad";
import type { Scene } from "../stage";

/**
 * Also serves as the body of a promise that never settles.
 */
const nothing = () => {};
/**
 * Finds the first button whose whole text equals the name, and does nothing when there is none, so
 * a changed label leaves the scene a step behind without an error.
 */
const click = (name: string) =>
  [...document.querySelectorAll("button")].find((one) => one.textContent === name)?.click();
const soon = () => new Promise((resolve) => setTimeout(resolve, 100));

const WORK = [
  "Gift cards at checkout",
  "Say why a card was declined",
  "Sharp product pictures on phones",
  "Totals are off by a cent with a discount",
  "Send the invoice as a PDF",
  "Sort by the price after discounts",
  "Hide sizes that are sold out",
  "Remember the delivery address",
];
/**
 * Ids count up from `from`, and the titles start again after the eighth: `rows(3, 40)` gives 40,
 * 41 and 42.
 */
const rows = (count: number, from = 10) =>
  Array.from({ length: count }, (_, i) => ({ id: String(from + i), title: WORK[i % WORK.length]! }));

/**
 * The label group is long on purpose of size: ids 60 to 1263, where each third row is a bug. The
 * ids 80 and 81 of the move group lie within it, so those two tasks get both a label and a new
 * list.
 */
const plan: TidyPlan = {
  read: 12_345,
  remove: rows(8).map((row, i) => ({
    ...row,
    title: i % 2 ? "push it and open the pull request" : "[Quillmoor] Your plan was approved: go on with step 2",
    why: i % 2 ? "chore" : "echo",
  })),
  nest: rows(3, 40).map((row) => ({ ...row, parent: "31", parentTitle: "Gift cards" })),
  label: rows(1_204, 60).map((row, i) => ({ ...row, label: i % 3 ? "feature" : "bug" })),
  move: rows(2, 80).map((row) => ({ ...row, from: "Payments page", to: "Checkout" })),
};

/**
 * The counts that applying returns are the lengths of the groups in `plan` and have to be changed
 * along with them.
 */
const tidy = {
  "todos:tidy-plan": () => plan,
  "todos:tidy-apply": () => ({
    ...{ removed: 8, nested: 3, labelled: 1_204, moved: 2 },
    backup: "/home/kim/.quillmoor/todos/shop-1a2b3c4d.before-tidy-2026-01-02T03-04-05-678Z.json",
  }),
  "todos:tidy-cancel": nothing,
  "todos:tidy-undo": nothing,
};

function Tidy() {
  const [open, setOpen] = useState(true);
  return open && <TidyDialog folder="/home/kim/shop" onClose={() => setOpen(false)} />;
}

/**
 * An error takes the place of the lead line, and an empty string brings the lead back.
 */
function Pad() {
  const [open, setOpen] = useState(true);
  const [error, setError] = useState("");
  if (!open) return null;
  return (
    <Room title="Todos" lead={error || "What needs doing in this project."} onClose={() => setOpen(false)}>
      <TodoPad
        folder="/home/kim/shop"
        lists={["Checkout", "Catalogue", "Orders and email", "Inbox"]}
        onShowBoard={nothing}
        onError={setError}
      />
    </Room>
  );
}

/**
 * Holds what a pad can: rows before the first heading, a row with a note indented beneath it, a
 * ticked row, a heading that is no list of the project, and a title too long for one line. There
 * are five rows, the number that `pad-make` returns and the "pad-made" scene looks for on the
 * button.
 */
const PAD = `- [ ] Ask accounting how gift cards are booked
- [ ] Try the new pictures on an old phone
## Checkout
- [ ] Say why a card was declined
  the bank's own words are too long
- [x] Round the total after the discount, not before
## Delivery
- [ ] Remember the delivery address for guests who come back within a month and want the same things sent to the same place
`;

/**
 * Shared by the pad scenes and changed by their answers, so it carries over between them until the
 * page is loaded again.
 */
let pad = PAD;
const padAnswers = {
  "todos:pad-get": () => pad,
  "todos:pad-set": (_folder: string, text: string) => {
    pad = text;
    return pad;
  },
  "todos:pad-make": () => {
    pad = "";
    return 5;
  },
  "todos:pad-undo": () => {
    // Undo puts back the text from the start, not what was typed since.
    pad = PAD;
    return 5;
  },
};

export const scenes: Record<string, Scene> = {
  "tidy-reading": {
    answers: { ...tidy, "todos:tidy-plan": () => new Promise<TidyPlan>(nothing) },
    view: () => <Tidy />,
    // The plan never arrives here, so the dialog stays at 7 of 21.
    play: ({ push }) => push("todos-tidy-progress", { folder: "/home/kim/shop", done: 7, total: 21 }),
  },
  "tidy-preview": {
    answers: tidy,
    view: () => <Tidy />,
    async play() {
      await soon();
      // Unfolds the first group; this throws if the dialog has no group by then.
      document.querySelector<HTMLElement>("summary")!.click();
    },
  },
  "tidy-done": {
    answers: tidy,
    view: () => <Tidy />,
    async play() {
      await soon();
      click("Apply");
      await soon();
    },
  },
  "tidy-nothing": {
    answers: { ...tidy, "todos:tidy-plan": () => ({ read: 4, remove: [], nest: [], label: [], move: [] }) },
    view: () => <Tidy />,
  },
  pad: { answers: padAnswers, view: () => <Pad /> },
  "pad-shared": {
    answers: {
      ...padAnswers,
      // Merges what was typed with rows that came from elsewhere. `before` is the text the writer
      // started from, and without one the present pad stands in for it.
      async "todos:pad-set"(_folder, text, before = pad) {
        pad = withOthersRows(text, before, pad);
        // Kept before the wait, so the answer is the pad as it was at the save; a row that is
        // added during the 800 ms is not in it.
        const now = pad;
        await new Promise((resolve) => setTimeout(resolve, 800));
        return now;
      },
    },
    view: () => <Pad />,
    async play() {
      await soon();
      // Changes the stored text without telling the view, which can learn of it only from a later
      // answer.
      pad += "- [ ] Typed in another window\n";
    },
  },
  "pad-menu": {
    answers: padAnswers,
    view: () => <Pad />,
    async play() {
      await soon();
      document.querySelector<HTMLElement>(".pad-list")!.click();
    },
  },
  "pad-made": {
    answers: padAnswers,
    view: () => <Pad />,
    async play() {
      await soon();
      click("Make 5 tasks");
      await soon();
    },
  },
};
