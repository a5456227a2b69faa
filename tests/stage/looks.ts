// Made-up chat looks.
import { type ChatMod, EMPTY_MOD } from "../../src/shared/looks/look";
import type { ChatModState, LookVersion } from "../../src/shared/looks/state";

/**
 * Milliseconds in a day, for the ages of the made-up versions.
 */
const DAY = 86_400_000;
/**
 * Read once as the module loads, so that the gaps between the versions stay whole days.
 */
const now = Date.now();

export const WARM: ChatMod = {
  ...EMPTY_MOD,
  css: `:root { --bg: #1a1310; --panel: #231a15; --panel-2: #2e231c; --panel-3: #1c1511; --panel-hover: #3a2d24;
  --line: #3d3027; --ink: #0b0705; --text: #f3e7da; --muted: #bfa893; --quiet: #ac9683; --accent: #ff9e57; --selected: #443327; }
.msg.assistant { padding: 10px 14px; border-left: 2px solid var(--accent); background: var(--panel-2); }`,
};

export const LIGHT: ChatMod = {
  ...EMPTY_MOD,
  css: `:root { --bg: #e6e1d6; --panel: #f6f2e9; --panel-2: #ffffff; --panel-3: #ece7dc; --panel-hover: #e2dccf;
  --line: #cfc8b8; --ink: #14110c; --text: #2b2620; --muted: #5d5648; --quiet: #6d6656; --accent: #c8741f;
  --well: #ece7dc; --selected: #ded7c8; }`,
};

/**
 * Fills in a version so that an entry names just what differs. The age follows from the number:
 * version 4 is (9 - 4) = 5 days old, version 2 is 7. `more` comes last and wins, but the merge is
 * shallow: a `swatch` given there replaces all four colours.
 */
const version = (n: number, more: Partial<LookVersion>): LookVersion => ({
  ...{ n, by: "ann", why: "", at: now - (9 - n) * DAY, name: "", active: false, cssBytes: 999, rules: 0, widgets: 0 },
  swatch: { bg: "#12101a", panel: "#1a1726", accent: "#f2c230", paper: "#f6f6fa" },
  ...more,
});

/**
 * Newest first, with 4 the active one. Version 2 has a long author, name and reason, and version 1
 * has neither author nor time.
 */
export const VERSIONS: LookVersion[] = [
  version(4, {
    ...{ active: true, why: "Warmer colours, and the calls of a reply in one chip", cssBytes: 1500, rules: 1 },
    ...{ widgets: 1, swatch: { bg: "#1a1310", panel: "#231a15", accent: "#ff9e57", paper: "#f6e9d8" } },
  }),
  version(3, {
    ...{ name: "Dusk", why: "Blue, with a thin line beside each reply", cssBytes: 12_345, rules: 6, widgets: 2 },
    swatch: { bg: "#0b1020", panel: "#141b33", accent: "#7ab8ff", paper: "#e8eefc" },
  }),
  version(2, {
    ...{ by: "cleo-who-draws-all-the-pictures", name: "A light one for the afternoons by the window" },
    why: "Light panels with dark text, larger letters in the replies and nothing that moves, as asked for",
    swatch: { bg: "#d9d4c8", panel: "#f4f0e6", accent: "#b8651b", paper: "#ffffff" },
  }),
  version(1, { by: "", at: 0 }),
];

/**
 * `more` replaces whole fields, so an `aside` given there needs both of its flags.
 */
export const looksState = (more: Partial<ChatModState> = {}): ChatModState => ({
  ...{ current: EMPTY_MOD, draft: null, draftId: "", draftBy: null, draftWhy: "", versions: [], draftData: false },
  recent: [],
  aside: { current: false, draft: false },
  ...more,
});
