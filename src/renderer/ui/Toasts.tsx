import { useEffect, useLayoutEffect, useRef, useState } from "react";
import { createPortal } from "react-dom";
import { focusedElement } from "./focus";
import { OutlineIcon } from "./Icons";
import { useModals } from "./Modal";
import { Said } from "./Said";
import { typingIn } from "./shortcuts";
import { dismissToast, SECONDS, type Toast, useToasts } from "./toasts";

function Item({ toast }: { toast: Toast }) {
  const [hovered, setHovered] = useState(false);
  const left = useRef(SECONDS[toast.tone] * 1000);

  useEffect(() => {
    if (hovered) return;
    const started = performance.now();
    const timer = setTimeout(() => dismissToast(toast.id), left.current);
    return () => {
      clearTimeout(timer);
      left.current -= performance.now() - started;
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
      <div className="grow">
        <Said text={toast.text} />
      </div>
      <button type="button" className="take-off" aria-label="Dismiss" onClick={() => dismissToast(toast.id)}>
        <OutlineIcon name="cross" size={11} />
      </button>
    </div>
  );
}

function makeHost(): HTMLElement {
  const host = document.createElement("div");
  host.className = "toasts";
  host.popover = "manual";
  return host;
}

/** The host; one in the window. */
export function Toasts() {
  const toasts = useToasts((store) => store.toasts);
  const top = useModals(({ open }) => open.at(-1));
  // An element of its own moves from dialog to dialog without starting the toasts' time again.
  const [host] = useState(makeHost);

  // Shown again with every change, so that it lies above whatever opened in between.
  // biome-ignore lint/correctness/useExhaustiveDependencies: the number of toasts is what asks for it
  useLayoutEffect(() => {
    // Outside an open dialog nothing can be clicked.
    const home = top ?? document.body;
    if (host.parentElement !== home) home.append(host);
    // Most write further down: it stands at the bottom only while somebody writes at the top.
    const field = focusedElement();
    const y = typingIn(field) ? field!.getBoundingClientRect().top : 0;
    host.style.inset = y > 0 && y < innerHeight / 2 ? "auto 0 var(--s-4)" : "";
    host.hidePopover();
    if (toasts.length) host.showPopover();
  }, [toasts.length, top]);
  useLayoutEffect(() => () => host.remove(), [host]);

  return createPortal(
    toasts.map((toast) => <Item key={toast.id} toast={toast} />),
    host,
  );
}
