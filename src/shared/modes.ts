// The permission modes of agent programs, as the windows name and draw them. What a program itself knows of each stands in
// a table of its provider, which lacks none of these.
import type { ModeInfo } from "./providers";

const TABLE = [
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
] as const satisfies readonly ModeInfo[];

export type ModeId = (typeof TABLE)[number]["id"];

/** In the order in which a person is offered them. */
export const MODES: readonly (ModeInfo & { id: ModeId })[] = TABLE;

/** How far an agent goes without the person: it doesn't, it asks them, a classifier stands in for them, it just goes on. */
const [NEVER, ASKS, JUDGED, GOES] = [0, 1, 2, 3];

/** What an agent does that a mode is about. */
export type Doing = "edits" | "commands";

const FREEDOM: Readonly<Record<ModeId, Record<Doing, number>>> = {
  dontAsk: { edits: NEVER, commands: NEVER },
  plan: { edits: NEVER, commands: JUDGED },
  default: { edits: ASKS, commands: ASKS },
  acceptEdits: { edits: GOES, commands: ASKS },
  auto: { edits: GOES, commands: JUDGED },
  bypassPermissions: { edits: GOES, commands: GOES },
};

const freedom = (mode: string, what: Doing): number => FREEDOM[modeInfo(mode).id][what];

/** In that mode an agent does more by itself than in the other one. Of two modes each can be looser, in its own way. */
export const isLooser = (mode: string, than: string, whats: readonly Doing[] = ["edits", "commands"]): boolean =>
  whats.some((what) => freedom(mode, what) > freedom(than, what));

/** The person hears of it first, if it happens at all. */
export const asksFirst = (mode: string, what: Doing): boolean => freedom(mode, what) <= ASKS;

/** The mode of a program's in which it goes about as far as in that one, never further. */
export const noLooser = (mode: string, { ask, edit }: Record<"ask" | "edit", string>): string =>
  asksFirst(mode, "edits") ? ask : edit;

/** What programs call the same modes when they are started. */
const ALIASES: Readonly<Record<string, ModeId>> = {
  manual: "default",
  "request-review": "default",
  "accept-edits": "acceptEdits",
  "skip-permissions": "bypassPermissions",
};

/** It asks about nothing. */
export const isRisky = (mode: string): boolean => modeInfo(mode).id === "bypassPermissions";

/** What a person may switch to at any time; skipping every question is only for those who hire that way. */
export const PICKABLE_MODES: readonly ModeInfo[] = MODES.filter(({ id }) => !isRisky(id));

/** The mode of that name in any program's words; without one, or with an unknown one, asking first. */
export function modeInfo(mode?: string | null): ModeInfo & { id: ModeId } {
  const id = mode ? (Object.hasOwn(ALIASES, mode) ? ALIASES[mode] : mode) : "default";
  return MODES.find((row) => row.id === id) ?? MODES[0]!;
}
