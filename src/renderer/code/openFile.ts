export type CodeTab = "changes" | "files";

/** What the Code tab opens on: a file, perhaps at some of its lines, or only one of its own tabs. */
export interface OpenFile {
  /** Relative to the agent's folder. */
  path?: string;
  /** Without one, the files. */
  tab?: CodeTab;
  range?: { from: number; to: number };
}
