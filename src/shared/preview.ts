// An agent's Preview is a page of a second browser. Windows show its pictures and pass on what the person does there.

/** How agents run their browser tool: nothing has to be installed, and what runs is the version that was tried. */
export const BROWSER_COMMAND = "npx -y agent-browser@0.41.2";

export interface PreviewSize {
  width: number;
  height: number;
}

/** A place on the page, in its own pixels. */
export interface PreviewPoint {
  x: number;
  y: number;
}

export type PreviewBox = PreviewPoint & PreviewSize;

/** How a window shows a Preview. */
export interface PreviewSight extends PreviewSize {
  /** Dots of the screen for each pixel of the page: the sharp picture has as many. */
  scale: number;
  /** The page takes it for a phone or a tablet. */
  touch: boolean;
}

/** All that a tab shows of a Preview but its picture. */
export interface PreviewState {
  agentId: string;
  /** Empty while nothing was opened. */
  url: string;
  title: string;
  loading: boolean;
  canGoBack: boolean;
  canGoForward: boolean;
  /** Why the last address wasn't loaded, in a sentence. */
  failure: string | null;
  /** The page's size now: the window's wish, or what the agent's tool has set. */
  size: PreviewSize;
  /** The pointer's shape, a value of CSS `cursor`. */
  cursor: string;
  /** What the page says of the thing under the pointer; empty for nothing. */
  tooltip: string;
  /** The page wants the whole window. */
  fullScreen: boolean;
  /** What waits for the person, oldest first. */
  questions: PreviewQuestion[];
}

export type PreviewQuestion = { id: string } & (
  | /** May the Preview open that site? Asked once for each site. */ { kind: "site"; site: string; url: string }
  | /** Its certificate can't be trusted. */ { kind: "certificate"; host: string; reason: string }
  | /** The page's own `alert`, `confirm` and `prompt`, or its wish not to be left. */ {
      kind: "alert" | "confirm" | "prompt" | "leave";
      text: string;
      /** What a `prompt` suggests. */
      value: string;
    }
  | /** A list that the person opened; the answer is the index of an entry. */ {
      kind: "list";
      box: PreviewBox;
      entries: { label: string; group: string; disabled: boolean; selected: boolean }[];
    }
  | /** A field whose chooser the browser draws itself; the answer is its new value. */ {
      kind: "field";
      box: PreviewBox;
      type: "date" | "datetime-local" | "month" | "week" | "time" | "color";
      value: string;
      min: string;
      max: string;
      step: string;
    }
  | /** Files that the page wants; the answer is their paths. */ {
      kind: "files";
      box: PreviewBox;
      accept: string;
      multiple: boolean;
    }
);

/** Yes or no; a text for a prompt or a field, an index for a list, paths of files. `false` closes whatever asked. */
export type PreviewAnswer = boolean | string | number | readonly string[];

/** Keys held: 1 Alt, 2 Ctrl, 4 Meta, 8 Shift, added up. */
type Held = { held: number };

export type PreviewInput =
  | ({
      kind: "mouse";
      does: "move" | "down" | "up";
      button: "none" | "left" | "middle" | "right";
      clicks: number;
    } & Held &
      PreviewPoint)
  | ({ kind: "wheel"; dx: number; dy: number } & Held & PreviewPoint)
  | ({ kind: "key"; does: "down" | "up"; key: string; code: string; keyCode: number; repeat: boolean } & Held)
  /** Typed or pasted, as it stands. */
  | { kind: "text"; text: string }
  /** What an input method has so far; empty takes it back. */
  | { kind: "compose"; text: string }
  | { kind: "edit"; command: "undo" | "redo" | "cut" | "copy" | "selectAll" };

/** "resize" gives it the size of the window that shows it, when the agent's tool has set another. */
export type PreviewMove = "back" | "forward" | "reload" | "stop" | "resize";

/** An element of the page, as the picker shows and tells it. */
export interface PreviewElement {
  tag: string;
  selector: string;
  text: string;
  html: string;
  /** Computed styles that say something. */
  styles: [name: string, value: string][];
  box: PreviewBox;
  url: string;
  /** The page's inner size. */
  view: PreviewSize;
  /** PNG of it; only when it was asked for and could be taken. */
  picture?: Uint8Array;
}

/** A picture of the page: many small ones while it moves, a sharp one at rest. */
export interface PreviewPicture {
  agentId: string;
  /** A JPEG. */
  bytes: Uint8Array;
  /** Of the page, in its own pixels. */
  size: PreviewSize;
  sharp: boolean;
}

/** What an agent does with its browser tool. */
export interface BrowserActivity {
  agentId: string;
  /** What the agent does to the page, such as "clicks on"; null when only the connections changed. */
  action: string | null;
  /** Tools connected now. They stay so long after their last command. */
  connections: number;
  /** The size that the tool gave the page, until it leaves. */
  size: PreviewSize | null;
  at: number;
}

/** A site whose data the Preview keeps, or that the person answered about. */
export interface PreviewSite {
  site: string;
  /** Null: never asked about, as for servers on this computer. */
  allowed: boolean | null;
  cookies: number;
}
