// The page's connection to the main process. It opens before the rest of the page's code has run, and what the window begins
// with comes meanwhile: it is drawn once and whole, not a second time over a "Getting ready…".
import { HOOK, openLine } from "../shared/line";
import { takeAgents } from "./state/agents";
import { setPrefs } from "./state/preferences";
import { beginProjects } from "./state/projects";
import { connect, qm } from "./ui/qm";
import { recallAll } from "./ui/writing";

/** A main process that takes longer is waited for in the window. */
const LONGEST_MS = 250;

/** Undefined in an ordinary browser. */
export const line = HOOK in globalThis ? openLine() : undefined;
if (line) connect(line);

/** The small window of the notes: it asks for what it shows by itself. */
export const isNotes = location.hash === "#notes";

/**
 * Settles when the window knows what it begins with, or that takes too long. What can't be told now is asked for again by
 * the window.
 */
export const beginning = (): Promise<unknown> =>
  Promise.race([
    Promise.allSettled([beginProjects(), recallAll(), qm.listAgents().then(takeAgents), qm.getPrefs().then(setPrefs)]),
    new Promise((resolve) => setTimeout(resolve, LONGEST_MS)),
  ]);
export const told = line && !isNotes ? beginning() : Promise.resolve();
