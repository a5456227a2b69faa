import { type ReactNode, useEffect, useLayoutEffect, useRef } from "react";
import { withKeyboard } from "../ui/keyboard";
import { useDismiss } from "../ui/popups";
import "./callout.css";

interface CalloutProps {
  /** The button that it points at. */
  at: DOMRect;
  /** A result, a failure, or a question. */
  tone?: "ok" | "bad" | "ask";
  /** Closes by itself after that. */
  seconds?: number;
  label: string;
  onClose(): void;
  children: ReactNode;
}

/** Less room than this above the button, and the bubble goes below it. */
const ROOM = 150;
const GAP = 12;
const WIDEST = 400;

/** A bubble at the button that was just pressed, over everything else. */
export function Callout({ at, tone = "ok", seconds, label, onClose, children }: CalloutProps) {
  const bubble = useRef<HTMLDivElement>(null);
  const latest = useRef(onClose);
  latest.current = onClose;
  const asks = tone === "ask";
  useDismiss(bubble, true, onClose);

  useLayoutEffect(() => {
    const element = bubble.current!;
    element.showPopover();
    // Tab leads from here to its buttons; Enter does nothing yet.
    return asks ? withKeyboard(element) : undefined;
  }, [asks]);

  useEffect(() => {
    if (seconds === undefined) return;
    const timer = setTimeout(() => latest.current(), seconds * 1000);
    return () => clearTimeout(timer);
  }, [seconds]);

  const below = at.top < ROOM;
  return (
    // biome-ignore lint/a11y/useAriaPropsSupportedByRole: both roles it takes have a name
    <div
      ref={bubble}
      popover="manual"
      className={`callout ${tone} ${below ? "below" : ""}`}
      role={asks ? "alertdialog" : "status"}
      aria-label={label}
      tabIndex={-1}
      style={{
        left: Math.max(8, Math.min(at.left, innerWidth - WIDEST)),
        ...(below ? { top: at.bottom + GAP } : { bottom: innerHeight - at.top + GAP }),
      }}
    >
      {children}
    </div>
  );
}
