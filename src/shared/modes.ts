// The permission modes of agent programs, as the windows name and draw them.
import type { ModeInfo } from "./providers";

/** In the order in which a person is offered them. */
export const MODES: readonly ModeInfo[] = [
  { id: "default", label: "Ask first", blurb: "Asks before edits and most commands.", color: 0x9aa0b4 },
  {
    id: "acceptEdits",
    label: "Edit automatically",
    blurb: "File edits go through; commands still ask.",
    color: 0xb48ee8,
    glyph: ["...##", "..###", ".###.", "###..", "##..."],
  },
  {
    id: "plan",
    label: "Plan",
    blurb: "Reads and plans. Changes nothing until you approve the plan.",
    color: 0x4fb8ae,
    glyph: ["#.###", ".....", "#.###", ".....", "#.###"],
  },
  {
    id: "auto",
    label: "Auto",
    blurb: "A classifier approves the safe actions for you.",
    color: 0x7ccf8a,
    glyph: ["..##.", ".##..", "####.", "..##.", ".#..."],
  },
  {
    id: "dontAsk",
    label: "Don't ask",
    blurb: "Only pre-approved tools run; everything else is denied.",
    color: 0x6f9fe0,
    glyph: [".###.", ".#.#.", "#####", "##.##", "#####"],
  },
  {
    id: "bypassPermissions",
    label: "Bypass",
    blurb: "Nothing is asked. Only for a sandbox.",
    color: 0xe0604f,
    glyph: [".###.", "#.#.#", "#####", ".###.", ".#.#."],
  },
];

/** Other programs' names for the same modes. */
export const ALIASES: Readonly<Record<string, string>> = {
  "request-review": "default",
  "accept-edits": "acceptEdits",
  "skip-permissions": "bypassPermissions",
};

/** Those that ask about nothing, in every program's words. */
export const RISKY: ReadonlySet<string> = new Set(["skip-permissions", "bypassPermissions"]);

/** What a person may switch to at any time; skipping every question is only for those who hire that way. */
export const PICKABLE_MODES: readonly ModeInfo[] = MODES.filter(({ id }) => id !== "bypassPermissions");

/** The mode of that name in any program's words; without one, or with an unknown one, asking first. */
export function modeInfo(mode?: string | null): ModeInfo {
  const id = mode ? (Object.hasOwn(ALIASES, mode) ? ALIASES[mode] : mode) : "default";
  return MODES.find((row) => row.id === id) ?? MODES[0]!;
}
