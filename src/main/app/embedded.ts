/*
 * Lets a person zoom web pages embedded in the app's windows, and keeps those pages to web
 * addresses. One table gives both the keys to listen for and their meaning: a press goes through
 * `zoomKey` to a step, and `zoomTo` turns that and the page's current zoom into the new one.
 */
import type { EmbeddedPage, EmbeddedRules, KeyRule } from "../../desktop";
import type { KeyPress } from "../../shared/keyPress";
import { isWebUrl } from "../../shared/webAddress";

/**
 * Must stay in ascending order: `zoomTo` takes the first larger or the last smaller entry.
 */
const STEPS = [0.25, 0.5, 0.67, 0.8, 0.9, 1, 1.1, 1.25, 1.5, 2, 2.5, 3];

type ZoomStep = "in" | "out" | "reset";

const ZOOM_KEYS: Record<string, ZoomStep> = { "=": "in", "+": "in", "-": "out", _: "out", "0": "reset" };

/** The zoom that a key press asks for: Cmd on a Mac, Ctrl elsewhere. */
export function zoomKey(press: KeyPress, mac: boolean): ZoomStep | undefined {
  const held = mac ? press.metaKey && !press.ctrlKey : press.ctrlKey && !press.metaKey;
  return held && !press.altKey ? ZOOM_KEYS[press.key] : undefined;
}

export function zoomTo(step: ZoomStep, factor: number): number {
  if (step === "reset") return 1;
  // The margin keeps a factor that rounding left just below a step from landing on that step:
  // 1.0999999 goes to 1.25, not 1.1.
  if (step === "in") return STEPS.find((each) => each > factor + 0.001) ?? STEPS.at(-1)!;
  return STEPS.findLast((each) => each < factor - 0.001) ?? STEPS[0]!;
}

/** What web pages inside the app's windows may do. */
export function embeddedRules(mac: boolean, onContextMenu: EmbeddedRules["onContextMenu"]): EmbeddedRules {
  const held = mac ? { meta: true, ctrl: false } : { ctrl: true, meta: false };
  // Shift may be held or not, since many keyboards need it for `+` and `_`.
  const keys: KeyRule[] = Object.keys(ZOOM_KEYS).map((key) => ({ ...held, key, alt: false, shift: "any" }));
  return {
    keys,
    onKey(page, press) {
      const step = zoomKey(press, mac);
      if (step) void page.setZoom(zoomTo(step, page.zoom()));
    },
    mayNavigate: (_page, url) => isWebUrl(url),
    onNewWindow(page: EmbeddedPage, url) {
      if (isWebUrl(url)) page.load(url).catch(() => {});
    },
    onContextMenu,
  };
}
