// What the start script has done before it has looked whether this build is still the right one. So it has little code of its
// own, and nothing here reads or writes what people keep.
import { type Ahead, beginAhead } from "../desktop/ahead";
import type { BrowserOptions } from "../desktop/types";

let ahead: Ahead | undefined;

/** What the surroundings say of the windows. */
export const wishesFor = (home: string): BrowserOptions => ({
  home,
  hidden: process.env.QM_HIDDEN === "1",
  browser: process.env.QM_BROWSER,
  zoom: Number(process.env.QM_ZOOM) > 0 ? Number(process.env.QM_ZOOM) : undefined,
  debug: !!process.env.QM_DEBUG,
});

/** Starts the browser. What fails here is tried again, and told, by the app's own start. */
export async function begin(home: string): Promise<void> {
  ahead = await beginAhead(wishesFor(home)).catch(() => undefined);
  // For whoever measures the start, like the marks of its steps.
  performance.mark("started browser");
}

export const begun = (): Ahead | undefined => ahead;

export async function callOff(): Promise<void> {
  await ahead?.callOff();
  ahead = undefined;
}
