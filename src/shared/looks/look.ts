// A chat look: what an agent writes to change how the person's window looks. The empty one is the system look.

export interface ChatMod {
  layout: Layout;
  css: string;
  widgets: Widget[];
}

/** The first rule that matches a row of the chat decides where it stands. */
export interface Layout {
  rules: LayoutRule[];
}

export const PLACES = ["stream", "badge", "footer", "hidden"] as const;
export type Place = (typeof PLACES)[number];

export interface LayoutRule {
  match: { kind?: string[]; tool?: string[]; text?: string; tone?: "bad" };
  place: Place;
  /** Rules of one group share a chip. */
  group?: string;
  label?: string;
  icon?: string;
  open?: true;
}

export const SLOTS = ["chat-top", "above-composer", "window-bottom", "chat-behind"] as const;
export type Slot = (typeof SLOTS)[number];

export const METERS = ["usage", "tokens", "cost", "todos", "typing", "sent"] as const;
export type Meter = (typeof METERS)[number];

/** A small page of an agent's own. It gets the app's numbers or loads data, never both. */
export interface Widget {
  id: string;
  slot: Slot;
  height: number;
  html: string;
  meters: Meter[];
  fetch: FetchEntry[];
  series: Series[];
}

export interface FetchEntry {
  id: string;
  url: string;
  /** Seconds between two loads. */
  every: number;
}

/** One figure made from the readings of an agent's telemetry. */
export interface Series {
  id: string;
  kind: "request" | "tool";
  of: string[];
  op: "sum" | "avg" | "max" | "last" | "count" | "ratio";
  per?: string[];
  /** "turn", "last:N" or "mins:N". */
  over: string;
  tool?: string;
}

const DEFAULT_LAYOUT: Layout = { rules: [] };
export const EMPTY_MOD: ChatMod = { layout: DEFAULT_LAYOUT, css: "", widgets: [] };

export const isEmptyMod = ({ layout, css, widgets }: ChatMod): boolean =>
  !layout.rules.length && !css.trim() && !widgets.length;
