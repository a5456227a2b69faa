import type {
  PreviewAnswer,
  PreviewElement,
  PreviewInput,
  PreviewMove,
  PreviewPoint,
  PreviewQuestion,
  PreviewSight,
  PreviewSize,
  PreviewState,
} from "../../shared/preview";
import type { Session } from "../protocol";
import type { Off } from "../types";

/** Web pages in a browser that nobody sees. It starts with the first page, and again when it died. */
export interface WebPages {
  open(rules: WebPageRules): Promise<WebPage>;
  /** The hosts that were opened or keep cookies here, and how many. */
  sites(): Promise<Map<string, number>>;
  /** Forgets all that a site keeps here, or all sites. */
  clear(host?: string): Promise<void>;
  close(): Promise<void>;
}

export interface WebPageRules {
  /** The page is about to leave for that address, and stands still until this is answered. */
  mayOpen(url: string): boolean | Promise<boolean>;
  /** The browser doesn't trust the server's certificate. */
  mayTrust(url: string, reason: string): boolean;
}

/** What the page itself asks the person. */
export type PageQuestion = Extract<
  PreviewQuestion,
  { kind: "alert" | "confirm" | "prompt" | "leave" | "list" | "field" | "files" }
>;

export interface WebPageFacts
  extends Pick<
    PreviewState,
    "url" | "title" | "loading" | "canGoBack" | "canGoForward" | "size" | "cursor" | "tooltip" | "fullScreen"
  > {
  /** Why the address couldn't be loaded, as far as the browser says, which shows its own page in its place; else null. */
  broken: string | null;
  questions: PageQuestion[];
}

export interface LivePicture {
  bytes: Uint8Array;
  size: PreviewSize;
  sharp: boolean;
}

/** A debugging session for somebody else. It and the frames that it attaches to hear their own events only. */
export interface Visit {
  /** The page's id in the browser. */
  readonly target: string;
  readonly session: Session;
  /** The conversation with a frame or worker that the visitor was told of. */
  below(sessionId: string): Session;
  end(): void;
}

/** Neither its script nor its questions ever end: only closing it helps. */
export class Stuck extends Error {}

export interface WebPage {
  facts(): WebPageFacts;
  /** The facts changed. */
  onChange(listener: () => void): Off;
  /** Crashed, or gone with its browser. */
  onGone(listener: () => void): Off;
  /** The person copied that there. */
  onCopy(listener: (text: string) => void): Off;
  /** It had a file to save, which no page may. */
  onDownload(listener: (name: string) => void): Off;
  /** Loads what the person asked for. Rejects with the browser's reason when it fails; `Stuck` where it can't be left. */
  load(url: string): Promise<void>;
  move(move: Exclude<PreviewMove, "resize">): Promise<void>;
  resize(sight: PreviewSight): Promise<void>;
  /** Live pictures; the next ones wait until the listener is done with the last. */
  watch(listener: (picture: LivePicture) => Promise<unknown>): Off;
  /** Somebody else than a watcher needs it drawn until that is called. */
  use(): Off;
  /** Takes a screenshot over a visitor's session, of which watchers see nothing. */
  behind<T>(shoot: () => Promise<T>): Promise<T>;
  input(input: PreviewInput): Promise<void>;
  answer(question: string, answer: PreviewAnswer): Promise<void>;
  element(at: PreviewPoint, picked: boolean): Promise<PreviewElement | null>;
  visit(): Promise<Visit>;
  close(): Promise<void>;
}
