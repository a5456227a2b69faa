// Tells the main process when the page was busy for long, while it keeps a performance log.
import { baseName } from "../../shared/paths";
import { qm } from "../ui/qm";

/**
 * Milliseconds. A stretch of exactly this length is still logged, a shorter one is dropped.
 */
const LONG_MS = 100;

interface ScriptTiming {
  sourceURL?: string;
  sourceFunctionName?: string;
  duration: number;
}

interface LongEntry {
  name: string;
  entryType: string;
  duration: number;
  startTime: number;
  scripts?: readonly ScriptTiming[];
}

/** What was on the screen. */
interface Surroundings {
  tab: string;
  rows: number;
  focus: string;
}

/**
 * The record's `name` is the entry's type; the entry's own `name` isn't used. Times become whole
 * milliseconds, and `scripts` is left out where the entry brings none.
 */
export function longTaskEntry(entry: LongEntry, around: Surroundings): Record<string, unknown> {
  const record = {
    name: entry.entryType,
    ms: Math.round(entry.duration),
    start: Math.round(entry.startTime),
    ...around,
  };
  if (!entry.scripts?.length) return record;
  // An empty file name becomes "?" and an empty function name "(anonymous)", so neither field is
  // ever blank.
  const scripts = entry.scripts.map((script) => ({
    file: baseName(script.sourceURL ?? "") || "?",
    fn: script.sourceFunctionName || "(anonymous)",
    ms: Math.round(script.duration),
  }));
  return { ...record, scripts };
}

function surroundings(): Surroundings {
  const tab = document.querySelector("[role=tab][aria-selected=true]");
  return {
    tab: tab?.getAttribute("aria-label") ?? tab?.textContent ?? "",
    rows: document.querySelectorAll(".chat-log [data-row]").length,
    focus: document.activeElement?.tagName.toLowerCase() ?? "",
  };
}

export async function watchLongTasks(): Promise<void> {
  // Asked once for each call; a question that fails counts as no, and then nothing is observed.
  if (!(await qm.perfEnabled().catch(() => false))) return;
  for (const type of ["longtask", "long-animation-frame"]) {
    // An engine that doesn't know one of the types can still report the other.
    if (!PerformanceObserver.supportedEntryTypes.includes(type)) continue;
    new PerformanceObserver((list) => {
      // `buffered` also brings entries from before this call. The surroundings are read on
      // delivery, so they show the page after the busy stretch.
      for (const entry of list.getEntries())
        if (entry.duration >= LONG_MS) qm.perfLog(longTaskEntry(entry, surroundings()));
    }).observe({ type, buffered: true });
  }
}
