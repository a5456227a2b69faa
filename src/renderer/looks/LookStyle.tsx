import { useLayoutEffect } from "react";
import { aroundCss } from "../guard/around";
import { besides, coloursOf, declare } from "../guard/colours";
import { useGuarded } from "../guard/guarded";
import { LOOK_SHEET } from "../guard/lookSheet";
import { colourWalls } from "../guard/sheet";
import { useChatMod } from "../state/looks";

function addStyle(css: string, id = ""): HTMLStyleElement {
  const style = document.createElement("style");
  style.id = id;
  style.textContent = css;
  return style;
}

/** The style sheet of the look on screen. It comes once what the person must see is kept from it. */
export function LookStyle() {
  const look = useChatMod();
  const guarded = useGuarded();
  const css = guarded ? look.css : "";

  useLayoutEffect(() => {
    if (!guarded) return;
    const colours = coloursOf(css);
    colourWalls(declare(colours));
    const around = addStyle(aroundCss(colours));
    const words = addStyle(besides(colours));
    document.head.append(words);
    const sheet = addStyle(css, LOOK_SHEET);
    // Views that load late bring their styles along: the look's stay behind them, and the first layer before all.
    const settle = () => {
      if (document.head.firstElementChild !== around) document.head.prepend(around);
      if (document.head.lastElementChild !== sheet) document.head.append(sheet);
    };
    settle();
    const watch = new MutationObserver(settle);
    watch.observe(document.head, { childList: true });
    return () => {
      watch.disconnect();
      around.remove();
      words.remove();
      sheet.remove();
      // One that leads to what is shown now would go on, however long the look has made it.
      for (const one of document.getAnimations()) if (one instanceof CSSTransition) one.cancel();
    };
  }, [guarded, css]);
  return null;
}
