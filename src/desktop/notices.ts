/*
 * Shows notices through the first window that has a target, and leads a click back to its listener
 * by the notice's id.
 */
import type { Notice } from "./types";
import type { OwnWindow } from "./window";

/** Desktop notifications are a page's to show; any window's page serves. */
export function createNotices(windows: () => OwnWindow[]) {
  const onClick = new Map<number, () => void>();
  let last = 0;
  return {
    async show({ title, body, silent = false, onClick: clicked }: Notice) {
      const own = windows().find((one) => one.target);
      if (!own) return false;
      const id = ++last;
      // Kept before the page is asked, so a quick click already finds its listener.
      if (clicked) onClick.set(id, clicked);
      try {
        return (await own.tool("notify", id, { title, body, silent })) === true;
      } catch {
        onClick.delete(id);
        return false;
      }
    },
    clicked: (id: number) => onClick.get(id)?.(),
  };
}
