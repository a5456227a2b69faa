// The program's keys that people may have changed.
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import type { BoundKeys } from "../provider";
import { parseJson, recordOf, textOf } from "./json";
import { ENTER, ESC, SHIFT_TAB } from "./keys";
import { ownHome } from "./transcript/places";

interface Usual {
  action: string;
  /** Its names in the file. */
  names: string[];
  key: string;
}
const USUAL: Record<keyof BoundKeys, Usual> = {
  submit: { action: "chat:submit", names: ["enter", "return"], key: ENTER },
  nextMode: { action: "chat:cycleMode", names: ["shift+tab"], key: SHIFT_TAB },
  stop: { action: "chat:cancel", names: ["escape", "esc"], key: ESC },
  stopAgents: { action: "chat:killAgents", names: ["ctrl+x ctrl+k"], key: "\x18\x0b" },
};
const MODIFIERS: Record<string, number> = {
  ...{ shift: 1, alt: 2, opt: 2, option: 2, meta: 2, ctrl: 4, control: 4 },
  ...{ cmd: 8, command: 8, super: 8, win: 8 },
};
const CODES: Record<string, number> = { enter: 13, return: 13, tab: 9, space: 32, escape: 27, esc: 27, backspace: 127 };

/** Reads the file each time: the program follows its changes at once, too. */
export async function boundKeys(configDir = ownHome()): Promise<BoundKeys> {
  const text = await readFile(join(configDir, "keybindings.json"), "utf8").catch(() => "");
  const { bindings } = recordOf(parseJson(text));
  const inChat = (Array.isArray(bindings) ? bindings : [])
    .map(recordOf)
    .filter(({ context }) => context === "Chat")
    .flatMap((block) => Object.entries(recordOf(block.bindings)))
    .map(([keys, does]) => [keys.toLowerCase(), textOf(does)] as const);
  const last = new Map(inChat);
  return {
    submit: keyFor(USUAL.submit, last),
    nextMode: keyFor(USUAL.nextMode, last),
    stop: keyFor(USUAL.stop, last),
    stopAgents: keyFor(USUAL.stopAgents, last),
  };
}

function keyFor({ action, names, key }: Usual, last: ReadonlyMap<string, string | undefined>): string {
  const usual = names.find((name) => last.has(name));
  if (usual === undefined || last.get(usual) === action) return key;
  const typed = [...last].flatMap(([keys, does]) => (does === action ? (bytesOf(keys) ?? []) : []));
  return typed[0] ?? key;
}

/** Keys pressed one after another are parted by blanks. */
function bytesOf(keys: string): string | undefined {
  const presses = keys.trim().split(/\s+/).map(pressOf);
  return presses.every((press) => press !== undefined) ? presses.join("") : undefined;
}

function pressOf(press: string): string | undefined {
  const names = press.split("+");
  const key = names.pop() ?? "";
  const code = CODES[key] ?? ([...key].length === 1 ? key.codePointAt(0) : undefined);
  const modifiers = names.map((name) => MODIFIERS[name]);
  if (code === undefined || modifiers.includes(undefined)) return undefined;
  const held = modifiers.reduce<number>((sum, value) => sum | value!, 0);
  return held ? `\x1b[${code};${held + 1}u` : String.fromCodePoint(code);
}
