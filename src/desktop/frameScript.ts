import type { KeyPress } from "../shared/keyPress";
import { type GuardConfig, type GuardTold, guards } from "./guards";
import type { KeyRule } from "./types";

/** What the script in a frame tells the desktop. */
export type FrameTold =
  GuardTold | { kind: "key"; press: KeyPress } | { kind: "title"; title: string } | { kind: "fullScreen"; on: boolean };

interface FrameScriptConfig extends GuardConfig {
  keys: readonly KeyRule[];
  /** Leaves out the window's own page, which has its guards already. */
  exceptTop: boolean;
  binding: string;
}

export function frameScriptFor(config: FrameScriptConfig): string {
  return `(${frameScript.toString()})(${JSON.stringify(config)}, ${guards.toString()})`;
}

/** Runs beside every document of a frame, out of reach of its scripts; uses nothing from outside itself. */
function frameScript(config: FrameScriptConfig, guard: typeof guards): void {
  if (config.exceptTop && self === top) return;
  const carry = (globalThis as unknown as Record<string, (text: string) => void>)[config.binding];
  const tell = (told: FrameTold) => carry?.(JSON.stringify(told));
  const fits = (press: KeyboardEvent, rule: KeyRule) =>
    (rule.key === undefined || rule.key === press.key.toLowerCase()) &&
    (rule.code === undefined || rule.code === press.code) &&
    press.metaKey === (rule.meta ?? false) &&
    press.ctrlKey === (rule.ctrl ?? false) &&
    press.altKey === (rule.alt ?? false) &&
    (rule.shift === "any" || press.shiftKey === (rule.shift ?? false));
  addEventListener(
    "keydown",
    (press) => {
      if (!press.isTrusted || !config.keys.some((rule) => fits(press, rule))) return;
      press.preventDefault();
      press.stopImmediatePropagation();
      const { key, code, metaKey, ctrlKey, altKey, shiftKey } = press;
      tell({ kind: "key", press: { key, code, metaKey, ctrlKey, altKey, shiftKey } });
    },
    { capture: true },
  );
  guard(config, tell);

  // Each page in the window is as alone as in a tab of its own: no other one tells it what it was trusted with.
  const pageOf = (frame: Window): Window => (frame === top || frame.parent === top ? frame : pageOf(frame.parent));
  const isForeign = ({ source, origin, isTrusted }: MessageEvent) => {
    // A frame that is gone by now can't be told apart, and is believed only where it has a name.
    if (!source) return isTrusted && origin === "null";
    return source !== top && pageOf(source as Window) !== pageOf(self);
  };
  addEventListener("message", (event) => isForeign(event) && event.stopImmediatePropagation(), { capture: true });

  let title = "";
  const look = () => {
    if (document.title === title) return;
    title = document.title;
    tell({ kind: "title", title });
  };
  addEventListener("DOMContentLoaded", () => {
    look();
    new MutationObserver(look).observe(document.head ?? document, {
      childList: true,
      subtree: true,
      characterData: true,
    });
  });
  addEventListener("fullscreenchange", () => tell({ kind: "fullScreen", on: document.fullscreenElement !== null }));
}
