import type { ScreenIo } from "../../provider";
import { answerMenu as chooseOption } from "../../shared/answerMenu";
import { SHIFT_TAB } from "../keys";
import { genericMenu, OWN_KEY } from "./menus";
import { linesOf, TICK_HINT } from "./screenShapes";
import { TICKED } from "./tickList";

/** What is ticked stays in its list, and some notices have a key for each way; all else is chosen with the arrows. */
export const answerMenu: typeof chooseOption = (io: ScreenIo, detect, want) => {
  const screen = io.screen();
  if (genericMenu(screen)?.options[want]?.endsWith(OWN_KEY)) {
    const there: typeof detect = (now) => {
      const menu = detect(now);
      return menu && { ...menu, highlighted: want };
    };
    return chooseOption(io, there, want, SHIFT_TAB);
  }
  const rows = linesOf(screen);
  const row = rows.some((line) => TICK_HINT.test(line)) ? rows.filter((line) => TICKED.test(line))[want] : undefined;
  return chooseOption(io, detect, want, row ? " " : undefined);
};
