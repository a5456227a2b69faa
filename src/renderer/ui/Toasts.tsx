import { useEffect, useLayoutEffect, useRef, useState } from "react";
import { createPortal } from "react-dom";
import { dismissToast, SECONDS, type Toast, useToasts } from "./toasts";

function Item({ toast }: { toast: Toast }) {
  const [hovered, setHovered] = useState(false);
  const left = useRef(SECONDS[toast.tone] * 1000);

  useEffect(() => {
    if (hovered) return;
    const started = Date.now();
    const timer = setTimeout(() => dismissToast(toast.id), left.current);
    return () => {
      clearTimeout(timer);
      left.current -= Date.now() - started;
    };
  }, [hovered, toast.id]);

  return (
    <div
      className={`toast ${toast.tone}`}
      role={toast.tone === "bad" ? "alert" : "status"}
      onPointerEnter={() => setHovered(true)}
      onPointerLeave={() => setHovered(false)}
    >
      <span className="mark" aria-hidden="true">
        {toast.tone === "bad" ? "!" : "✓"}
      </span>
      <span className="grow">{toast.text}</span>
      <button type="button" aria-label="Dismiss" onClick={() => dismissToast(toast.id)}>
        ✕
      </button>
    </div>
  );
}

/** The host; one in the window. */
export function Toasts() {
  const toasts = useToasts();
  const host = useRef<HTMLDivElement>(null);

  // Shown again with every change, so that it lies above whatever opened in between.
  // biome-ignore lint/correctness/useExhaustiveDependencies: the number of toasts is what asks for it
  useLayoutEffect(() => {
    try {
      host.current?.hidePopover();
      host.current?.showPopover();
    } catch {
      // The page is going away.
    }
  }, [toasts.length]);

  if (!toasts.length) return null;
  // Outside an open dialog nothing can be clicked.
  const top = [...document.querySelectorAll("dialog[open]")].at(-1) ?? document.body;
  return createPortal(
    <div className="toasts" popover="manual" ref={host}>
      {toasts.map((toast) => (
        <Item key={toast.id} toast={toast} />
      ))}
    </div>,
    top,
  );
}
