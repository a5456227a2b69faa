// The key that sends what stands in the input box. It is Enter, unless the person's own key bindings use that otherwise.
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { parseJson, recordOf, textOf } from "./json";
import { ENTER } from "./keys";
import { ownHome } from "./transcript/places";

const SUBMIT = "chat:submit";
const MODIFIERS: Record<string, number> = {
  ...{ shift: 1, alt: 2, opt: 2, option: 2, meta: 2, ctrl: 4, control: 4 },
  ...{ cmd: 8, command: 8, super: 8, win: 8 },
};
const CODES: Record<string, number> = { enter: 13, return: 13, tab: 9, space: 32, escape: 27, esc: 27, backspace: 127 };

/** The file is read anew by the program whenever it changes, so it is here, too. */
export async function submitKey(configDir = ownHome()): Promise<string> {
  const text = await readFile(join(configDir, "keybindings.json"), "utf8").catch(() => "");
  const { bindings } = recordOf(parseJson(text));
  const inChat = (Array.isArray(bindings) ? bindings : [])
    .map(recordOf)
    .filter(({ context }) => context === "Chat")
    .flatMap((block) => Object.entries(recordOf(block.bindings)))
    .map(([keys, action]) => [keys.toLowerCase(), textOf(action)] as const);
  const last = new Map(inChat);
  const enter = last.has("enter") ? last.get("enter") : last.has("return") ? last.get("return") : SUBMIT;
  if (enter === SUBMIT) return ENTER;
  const typed = [...last].flatMap(([keys, action]) => (action === SUBMIT ? (bytesOf(keys) ?? []) : []));
  return typed[0] ?? ENTER;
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
