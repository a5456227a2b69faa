/*
 * A clipboard write that succeeds sets `copied`, which changes the label and starts the timer that
 * resets it; one that fails goes to `toast`.
 */
import { useEffect, useState } from "react";
import { toast } from "./toasts";

const SHOWN_MS = 1200;

/** Puts a text on the clipboard, and says so for a moment. */
export function Copy({ text, label = "Copy" }: { text: string; label?: string }) {
  const [copied, setCopied] = useState(false);
  useEffect(() => {
    // Another press meanwhile changes no state, so it doesn't prolong the time.
    if (!copied) return;
    const timer = setTimeout(() => setCopied(false), SHOWN_MS);
    return () => clearTimeout(timer);
  }, [copied]);
  return (
    <button
      type="button"
      className="small-btn"
      onClick={() => navigator.clipboard.writeText(text).then(() => setCopied(true), toast)}
    >
      {copied ? "Copied" : label}
    </button>
  );
}
