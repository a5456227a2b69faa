import { type CSSProperties, type KeyboardEvent, type ReactNode, useEffect, useRef } from "react";
import { focusedElement } from "./focus";
import { typingIn } from "./shortcuts";

/** Not what a button opened beside itself. */
const ITEMS = "button:not([popover] *)";

/** Tab reaches one button: the one that was used last, else the first. */
function giveTabStop(bar: HTMLElement, stop?: Element | null): void {
  const all = [...bar.querySelectorAll<HTMLButtonElement>(ITEMS)];
  const its = all.find((one) => one === stop) ?? all.find((one) => one.tabIndex === 0 && !one.disabled) ?? all[0];
  for (const one of all) one.tabIndex = one === its ? 0 : -1;
}

interface ToolbarProps {
  label: string;
  as?: "div" | "header";
  className?: string;
  style?: CSSProperties;
  children: ReactNode;
}

/** A bar of buttons: one stop for Tab, with the arrow keys, Home and End inside. */
export function Toolbar({ label, as: Bar = "div", className, style, children }: ToolbarProps) {
  const bar = useRef<HTMLDivElement>(null);
  useEffect(() => {
    const element = bar.current!;
    const settle = () => giveTabStop(element);
    settle();
    // Views add their buttons when they have something to show.
    const changes = new MutationObserver(settle);
    changes.observe(element, { childList: true, subtree: true, attributeFilter: ["disabled"] });
    return () => changes.disconnect();
  }, []);

  const onKeyDown = (event: KeyboardEvent) => {
    const focused = focusedElement() as HTMLButtonElement;
    if (event.defaultPrevented || event.ctrlKey || event.metaKey || event.altKey || typingIn(focused)) return;
    const all = [...bar.current!.querySelectorAll<HTMLButtonElement>(ITEMS)].filter(
      (one) => !one.disabled && one.checkVisibility(),
    );
    const at = all.indexOf(focused);
    const to = { ArrowLeft: at - 1, ArrowRight: at + 1, Home: 0, End: all.length - 1 }[event.key];
    if (at < 0 || to === undefined) return;
    event.preventDefault();
    all[(to + all.length) % all.length]!.focus();
  };
  return (
    <Bar
      ref={bar}
      className={className}
      style={style}
      role="toolbar"
      aria-label={label}
      onKeyDown={onKeyDown}
      onFocus={({ target }) => target.matches(ITEMS) && giveTabStop(bar.current!, target)}
    >
      {children}
    </Bar>
  );
}
