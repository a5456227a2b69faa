/*
 * Starts the performance log in the mode the environment asks for and has it flushed when the app
 * ends. Pages learn through `perf:enabled` whether to report.
 */
import type { Desktop } from "../../../desktop";
import { isRecord } from "../../../shared/clean";
import type { Dispatch } from "../dispatch";
import type { Quit } from "../quit";
import { perfMode, startPerf } from "./performance";

interface Needs {
  home: string;
  desktop: Desktop;
  dispatch: Dispatch;
  quit: Quit;
}

export function startPerformanceLog({ home, desktop, dispatch, quit }: Needs): void {
  const perf = startPerf(home, perfMode(process.env), desktop.processes);
  quit.onEnd(perf.end);
  dispatch.handle({ "perf:enabled": () => perf.verbose });
  // Outside verbose mode nothing answers `perf:log`; within it, an entry that isn't a record is
  // dropped.
  if (perf.verbose) dispatch.handle({ "perf:log": (_, entry) => void (isRecord(entry) && perf.logPage(entry)) });
}
