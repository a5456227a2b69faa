// Letters that nothing would take begin a message: a prompt or a button that was pressed has the keyboard, or nothing.
import { findAll, focusedElement } from "./focus";
import { covered, focusOn, places } from "./keyboard";
import { HELD } from "./press";
import { typingIn, WRITES } from "./shortcuts";

const AROUND = "header, aside, :is(nav, [role=toolbar]):not(.chat *)";

/** Nothing has the keyboard, or a button around the views that was pressed before. */
export const isIdle = (target: EventTarget | null) =>
  target === document.body || (target instanceof HTMLButtonElement && target.closest(AROUND) !== null);

/** What is pasted is written, too. */
const writes = ({ key, ctrlKey, metaKey, altKey }: KeyboardEvent) =>
  !altKey && (ctrlKey || metaKey ? /^v$/i : WRITES).test(key);

/** What was just pressed where a digit leads to an answer, or nowhere. */
let digits = { text: "", until: 0 };

function onKey(event: KeyboardEvent): void {
  const { key, target, timeStamp } = event;
  if (HELD.test(key)) return;
  // A digit belongs to the message once more is typed right behind, as in "1. First the tests".
  const before = timeStamp < digits.until ? digits.text : "";
  digits = { text: "", until: 0 };
  const focused = focusedElement()!;
  if (typingIn(focused)) return;
  // Where nothing in a dialog has it, its first field is meant. A large window begins on its list.
  if (focused.matches("dialog:not(.room)") && writes(event))
    focusOn(findAll(focused, "textarea, input:not([type])").find((one) => one.checkVisibility()));
  const boxes = places().filter((one) => one.begin && one.view()?.checkVisibility() && !covered(one.view()));
  const around = boxes.find((one) => target instanceof Node && one.view()!.contains(target));
  const box = around ?? (isIdle(target) ? boxes.findLast(({ picked }) => picked) : undefined);
  if (!box) return;
  const waits = box.digitsWait!(focused);
  const isPlain = !(event.ctrlKey || event.metaKey || event.altKey || event.repeat);
  if (isPlain && /^\d$/.test(key)) digits = { text: before + key, until: timeStamp + waits };
  else if (isPlain && key === " " && (before || waits === Number.POSITIVE_INFINITY)) {
    box.begin!(before);
    // A card would keep it.
    event.stopPropagation();
  } else if (writes(event)) box.begin!(before);
}
// One for the whole window, ahead of the cards: one that nobody can have read yet lets no digit through.
globalThis.addEventListener?.("keydown", onKey, true);
