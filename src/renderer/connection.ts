// The page's connection to the main process. It opens before the rest of the page's code has run, and the person's settings
// come meanwhile: with them the window is drawn once, not a second time over a "Getting ready…".
import { HOOK, openLine } from "../shared/line";
import { setPrefs } from "./state/preferences";
import { connect, qm } from "./ui/qm";

/** A main process that takes longer is waited for in the window. */
const LONGEST_MS = 250;

/** Undefined in an ordinary browser. */
export const line = HOOK in globalThis ? openLine() : undefined;
if (line) connect(line);

/** Settles when the settings are known, or are taking too long. */
export const settingsTold: Promise<void> = line
  ? Promise.race([
      qm.getPrefs().then(setPrefs, () => {}),
      new Promise<void>((resolve) => setTimeout(resolve, LONGEST_MS)),
    ])
  : Promise.resolve();
