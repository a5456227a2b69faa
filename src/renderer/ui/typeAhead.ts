// What is typed after the person opened something belongs to it, also while it isn't there yet. Until then a field that
// nobody sees has the keyboard, so that every layout and language writes as usual.
import { focusedElement } from "./focus";

interface Held {
  field: HTMLTextAreaElement;
  id?: string;
}

export interface Hold {
  /** What was opened goes by this name. */
  name(id: string): void;
  /** It doesn't come: the keyboard goes back, and what was typed with it. */
  end(): void;
}

const all = new Set<Held>();

function remove(held: Held): { text: string; here: boolean } {
  const { field } = held;
  const taken = { text: field.value, here: document.activeElement === field };
  all.delete(held);
  field.remove();
  return taken;
}

/** Holds what is typed from now on, for what comes soon; `place` is the dialog that it comes in. */
export function holdKeys(id?: string, place: Element = document.body): Hold {
  const from = focusedElement();
  const field = document.createElement("textarea");
  field.className = "sr";
  field.ariaLabel = "Opening";
  // Where typing scrolls nothing.
  Object.assign(field.style, { position: "fixed", top: "0" });
  field.addEventListener("keydown", (event) => {
    if (event.key !== "Tab" || event.ctrlKey || event.shiftKey) return;
    event.preventDefault();
    field.setRangeText("\t", field.selectionStart, field.selectionEnd, "end");
  });
  const held: Held = { field, id };
  place.append(field);
  field.focus({ preventScroll: true });
  // Behind an open dialog nothing takes the keyboard.
  if (document.activeElement === field) all.add(held);
  else field.remove();
  return {
    name(id) {
      held.id = id;
    },
    end() {
      if (!all.has(held)) return;
      const { text, here } = remove(held);
      if (here && from instanceof HTMLElement) from.focus({ preventScroll: true });
      // As if it had been typed there: an editor hears of it, too.
      if (here && text && focusedElement() === from) document.execCommand("insertText", false, text);
    },
  };
}

export const holdsKeysFor = (id: string): boolean => [...all].some((held) => held.id === id);

/** What was typed for this one until now; `here` unless the person has gone on to something else. */
export function takeKeys(id: string): { text: string; here: boolean } | undefined {
  const its = [...all].filter((held) => held.id === id).map(remove);
  return its.length ? { text: its.map(({ text }) => text).join(""), here: its.some(({ here }) => here) } : undefined;
}
