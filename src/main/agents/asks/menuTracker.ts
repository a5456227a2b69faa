import { menuKey } from "../../../shared/prompts";
import { steadyNow } from "../../base/clock";
import type { ScreenMenu } from "../../providers/provider";

const STABLE_MS = 800;
/** How long a busy program may take to close what was answered on another card. */
const GOES_MS = 5_000;

/**
 * Decides when a menu on the screen is offered to the person. What was offered stands by itself: an answer counts only
 * for that menu, also while the tracker looks at the screen afresh.
 */
export type MenuTracker = ReturnType<typeof createMenuTracker>;

export function createMenuTracker(now: () => number = steadyNow) {
  let seen = { key: "", since: 0 };
  /** What another card showed last. */
  let elsewhere = { key: "", at: 0 };
  let sent = "";
  let offered: string | null = null;
  let answered = false;
  let whole = false;
  /** Every open menu is offered again, to a window that missed it. */
  const again = () => {
    seen = { key: "", since: 0 };
    sent = "";
  };
  return {
    /** One look at the screen; `covered` says that another card shows the same. */
    update(menu: ScreenMenu | null, covered = false) {
      const key = menu ? menuKey(menu) : "";
      if (covered) elsewhere = { key, at: now() };
      if (!menu || (key === elsewhere.key && now() - elsewhere.at < GOES_MS)) {
        again();
        if (offered === null) return null;
        offered = null;
        answered = false;
        return "withdraw";
      }
      if (key !== seen.key) {
        seen = { key, since: now() };
        return null;
      }
      if (now() - seen.since < STABLE_MS || key === sent) return null;
      sent = key;
      offered = key;
      answered = false;
      whole = false;
      return "offer";
    },
    /** A key was pressed for it: if it stays, it is offered again. */
    pressed: again,
    /** The answer was taken: a second click must not answer the next menu, which may read the same. */
    answered() {
      answered = true;
    },
    /** The answer only changed a mark in it, and it is offered like this. */
    changed(menu: ScreenMenu) {
      sent = menuKey(menu);
      seen = { key: sent, since: now() };
      offered = sent;
      answered = false;
    },
    again,
    /** What was just offered was read on a larger screen than its terminal has: it is answered there, too. */
    readWhole(menu: ScreenMenu) {
      offered = menuKey(menu);
      whole = true;
    },
    isWhole: () => whole,
    /** Whether this is the menu that was offered last, and the one that was `read`, when that is told. */
    isOffered: (menu: ScreenMenu, read: string = menuKey(menu)) =>
      !answered && menuKey(menu) === offered && read === offered,
    offering: () => offered !== null,
  };
}
