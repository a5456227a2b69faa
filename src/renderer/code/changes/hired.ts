import { grouped } from "../../../shared/amounts";
import type { HistoryPage } from "../../../shared/code";

/** The line above each commit where the history of a folder crosses the hiring of its agent; none for most. */
export function hireDividers(page: HistoryPage, startedBy: string): (string | undefined)[] {
  const { commits, total, sinceHire } = page;
  if (!sinceHire) return [];
  const name = startedBy || "the agent";
  // Git's times are whole seconds.
  const start = Math.floor(sinceHire.at / 1000) * 1000;
  return commits.map(({ at }, i) => {
    const above = commits[i - 1];
    if (at < start) {
      if (above && above.at < start) return undefined;
      return `Before ${name} started · ${grouped(Math.max(0, total - sinceHire.count))}`;
    }
    return i === 0 && sinceHire.count > 0 ? `Since ${name} started · ${grouped(sinceHire.count)}` : undefined;
  });
}
