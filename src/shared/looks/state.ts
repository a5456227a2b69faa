// What a page knows of the looks, and what a widget is told.
import type { ChatMod } from "./look";

export interface ChatModState {
  /** The look in force. */
  current: ChatMod;
  /** Waits for the person's Keep or Undo; an empty one asks for the system look. */
  draft: ChatMod | null;
  /** Tells one draft from another: an answer names the one that the person saw. */
  draftId: string;
  draftBy: string | null;
  draftWhy: string;
  /** The highest number first; the one in force is among them. */
  versions: LookVersion[];
  /** The draft's widgets may load their data already. */
  draftData: boolean;
  /** The newest first. */
  recent: LookOutcome[];
  /** The window got stuck under them: they aren't shown until the person wants it. */
  aside: { current: boolean; draft: boolean };
}

/** The record of one kept look. */
export interface VersionMeta {
  n: number;
  by: string;
  why: string;
  at: number;
  /** The person's own label. */
  name: string;
}

export interface LookVersion extends VersionMeta {
  active: boolean;
  cssBytes: number;
  rules: number;
  widgets: number;
  swatch: Swatch;
}

export interface Swatch {
  bg: string;
  panel: string;
  accent: string;
  paper: string;
}

export const OUTCOMES = ["kept", "undone", "restored the system look", "switched"] as const;

export interface LookOutcome {
  at: number;
  outcome: (typeof OUTCOMES)[number];
  by: string;
  why: string;
  /** The version switched to. */
  n?: number;
}

/** How one load of a widget's data went. */
export interface FeedResult {
  ok: boolean;
  /** 0 without an answer. */
  status: number;
  text: string;
  at: number;
  error?: string;
}

/** By "current:" or "draft:" and the widget's id, then by the fetch entry's id. */
export type Feeds = Record<string, Record<string, FeedResult>>;

/** The one message that the window posts into a widget's page. */
export interface WidgetData {
  type: "data";
  meters: Record<string, unknown>;
  series: Record<string, number | null>;
  feeds: Record<string, FeedResult>;
  theme: Record<string, string>;
}

/** An agent asks for a picture of the window. */
export interface ShotAsk {
  id: string;
  agent: string;
}
