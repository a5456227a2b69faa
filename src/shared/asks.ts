// What the main process asks a page: to show what the system's own menus and dialogs would, and how it looks itself.

export interface PageAsks {
  /** A menu at `at`, else where the pointer is. The index of the chosen entry, or null. */
  "pop-up-menu": (entries: MenuEntry[], at?: Point) => number | null;
  /** One look into a folder; asked again for each folder the person looks into, until one is chosen. */
  "choose-folder": (view: FolderView) => FolderAnswer;
  /** The page's elements as indented lines. */
  outline: (selector: string, depth: number) => string;
  /** Answers once all shows that the page was told until now. */
  drawn: () => void;
}

/** A label, one that can't be chosen now, or null for a separator. */
export type MenuEntry = string | { off: string } | null;

/** In the page's own pixels. */
export interface Point {
  x: number;
  y: number;
}

export interface FolderView {
  path: string;
  /** The folder it lies in; absent at the top. */
  above?: string;
  folders: (FolderLink & { git: boolean })[];
  /** Where the person may want to begin: the home folder first, then the projects worked in lately. */
  places: FolderLink[];
  /** Why the folder asked for isn't the one shown. */
  trouble?: string;
}

export interface FolderLink {
  name: string;
  path: string;
}

/** Null when the person cancelled. */
export type FolderAnswer = { choose: string } | { look: string } | null;
