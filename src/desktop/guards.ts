import type { ContextMenu, EditCommand } from "./types";

export type GuardTold =
  /** A link or a script asked for another window, or to leave for another site. */
  { kind: "external"; url: string } | { kind: "menu"; at: ContextMenu };

export interface GuardConfig {
  /** The only site that links may lead to; any when empty. */
  origin: string;
  mac: boolean;
}

/**
 * Keeps the browser's own habits out of a page: its shortcuts, its right-click menu, files opened by letting them go
 * over the page, links in windows of their own. Runs in the page, so it can use nothing from outside itself.
 */
export function guards(config: GuardConfig, tell: (told: GuardTold) => void): void {
  // The browser's answer to an event is kept out only where the page had none. So the guard hears it last: it takes its
  // place anew at the start of each event, and looks again when the page stops one.
  const last = <E extends Event>(names: string[], guard: (event: E) => void) => {
    const listener = guard as (event: Event) => void;
    const place = (event: Event) => {
      removeEventListener(event.type, listener);
      addEventListener(event.type, listener);
      for (const stop of ["stopPropagation", "stopImmediatePropagation"] as const) {
        event[stop] = () => {
          Event.prototype[stop].call(event);
          queueMicrotask(() => listener(event));
        };
      }
    };
    for (const name of names) addEventListener(name, place, { capture: true, passive: false });
  };

  const command = (press: KeyboardEvent) => (config.mac ? press.metaKey : press.ctrlKey);
  const letter = (press: KeyboardEvent, letters: string) =>
    press.key.length === 1 && letters.includes(press.key.toLowerCase());
  // Elsewhere no page ever gets to see these, so none misses them.
  addEventListener(
    "keydown",
    (press) => {
      if (command(press) && letter(press, "wnt")) press.preventDefault();
    },
    { capture: true },
  );
  const plain = ["F1", "F3", "F5", "F6", "F7", "BrowserBack", "BrowserForward", "BrowserRefresh", "BrowserHome"];
  const withAlt = config.mac ? [] : ["ArrowLeft", "ArrowRight", "Home"];
  last<KeyboardEvent>(["keydown"], (press) => {
    const ours =
      plain.includes(press.key) ||
      (press.altKey && withAlt.includes(press.key)) ||
      (command(press) && (press.key === "F4" || letter(press, config.mac ? "psoujrdyfg" : "psouhjrdfg"))) ||
      // Its task manager, the deletion of all it keeps, its inspector where others copy.
      (press.shiftKey && press.key === "Escape") ||
      (command(press) && press.shiftKey && (["Delete", "Backspace"].includes(press.key) || letter(press, "c")));
    if (ours) press.preventDefault();
  });

  const fieldOf = (target: EventTarget | null) =>
    target instanceof Element
      ? target.closest("input, textarea, [contenteditable]:not([contenteditable=false])")
      : null;
  last<MouseEvent>(["contextmenu"], (event) => {
    if (event.defaultPrevented) return;
    event.preventDefault();
    const target = event.target instanceof Element ? event.target : document.body;
    const commands: EditCommand[] = ["undo", "redo", "cut", "copy", "paste", "selectAll"];
    // A page itself may not paste, so the browser says no; the person may wherever they may type.
    const can = Object.fromEntries(
      commands.map((name) => [name, document.queryCommandEnabled(name === "paste" ? "insertText" : name)]),
    );
    const at: ContextMenu = {
      x: event.clientX,
      y: event.clientY,
      pageUrl: location.href,
      link: target.closest<HTMLAnchorElement>("a[href]")?.href ?? "",
      image: target.closest("img")?.currentSrc ?? "",
      selection: String(getSelection()),
      editable: fieldOf(target) !== null,
      can: can as ContextMenu["can"],
    };
    tell({ kind: "menu", at });
  });

  // A file let go outside a drop zone would open in the page's place.
  last<DragEvent>(["dragover", "drop"], (drag) => {
    if (drag.defaultPrevented) return;
    if (!drag.dataTransfer?.types.includes("Files") && fieldOf(drag.target)) return;
    drag.preventDefault();
    if (drag.dataTransfer) drag.dataTransfer.dropEffect = "none";
  });

  last<MouseEvent>(["click", "auxclick"], (click) => {
    const link = click.target instanceof Element ? click.target.closest<HTMLAnchorElement>("a[href]") : null;
    if (!link || click.defaultPrevented || click.button === 2) return;
    const apart = click.button === 1 || click.ctrlKey || click.metaKey || click.shiftKey || link.target === "_blank";
    if (!apart && (!config.origin || link.origin === config.origin)) return;
    click.preventDefault();
    tell({ kind: "external", url: link.href });
  });
}
