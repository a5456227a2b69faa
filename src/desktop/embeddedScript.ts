/*
 * Builds the source of a script that catches chosen key presses in a document and reports them as
 * JSON through `__desktopTell`. The functions travel as text and the config as JSON, so neither
 * `embeddedScript` nor `guards` can use this module's variables. Both report through the same
 * `tell`.
 */
import type { KeyPress } from "../shared/keys";
import { type GuardConfig, type GuardTold, guards } from "./guards";
import type { KeyRule } from "./types";

export type EmbeddedTold = GuardTold | { kind: "key"; press: KeyPress };

interface EmbeddedConfig extends GuardConfig {
  keys: readonly KeyRule[];
}

export function embeddedScriptFor(config: EmbeddedConfig): string {
  return `(${embeddedScript.toString()})(${JSON.stringify(config)}, ${guards.toString()})`;
}

/** Runs beside every document of an embedded page, out of reach of its scripts; uses nothing from outside itself. */
function embeddedScript(config: EmbeddedConfig, guard: typeof guards): void {
  const scope = globalThis as unknown as { __desktopTell(text: string): void };
  const tell = (told: EmbeddedTold) => scope.__desktopTell(JSON.stringify(told));
  // A modifier that the rule leaves out must be up: { key: "t", ctrl: true } fits Ctrl+T, but
  // Ctrl+Shift+T only with shift "any". A rule's `key` has to be lower case.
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
}
