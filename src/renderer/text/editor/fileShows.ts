// What a file can be shown as, and the tabs of open files.

export type FileShows = "markdown" | "html" | "pdf" | "picture" | "source";

/** What there is to see of a file besides its source. */
export function fileShows(path: string): FileShows {
  if (/\.(md|markdown|mdx)$/i.test(path)) return "markdown";
  if (/\.html?$/i.test(path)) return "html";
  if (/\.pdf$/i.test(path)) return "pdf";
  return /\.(png|jpe?g|gif|webp|bmp|ico)$/i.test(path) ? "picture" : "source";
}

/** There is nothing in it to read or edit as text. */
export const hasNoText = (path: string): boolean => ["pdf", "picture"].includes(fileShows(path));

export interface TabState {
  /** Paths from left to right, each once. */
  open: readonly string[];
  active?: string;
}

export function openTab({ open }: TabState, path: string): TabState {
  return { open: open.includes(path) ? open : [...open, path], active: path };
}

export function closeTab(state: TabState, path: string): TabState {
  const at = state.open.indexOf(path);
  if (at < 0) return state;
  const open = state.open.filter((each) => each !== path);
  return { open, active: state.active === path ? (open[at] ?? open.at(-1)) : state.active };
}
