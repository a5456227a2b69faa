import { type ReactNode, useLayoutEffect, useRef, useState } from "react";
import { createPortal } from "react-dom";
import { createRoot } from "react-dom/client";
import { fix, holdOnTop, raise } from "./raise";
import { wallSheet } from "./sheet";

interface Wall {
  element: HTMLElement;
  host: HTMLElement;
  frame: HTMLElement;
}

/** No selector from outside reaches into a shadow root, and what would be inherited is set back at its host. */
function build(className: string): Wall {
  const element = document.createElement("div");
  // To React it is the end of another tree. Else what stands around would hear each event twice: from the content, and
  // once more from the host, which is all that the page sees of it.
  createRoot(element);
  const host = document.createElement("div");
  host.className = "wall-host";
  fix(element, { all: "initial", display: "contents" });
  fix(host, { all: "initial", display: "flex", "flex-direction": "column", "min-height": "0" });
  const frame = document.createElement("div");
  frame.className = `frame ${className}`;
  const shadow = host.attachShadow({ mode: "open" });
  shadow.adoptedStyleSheets = [wallSheet()];
  shadow.append(frame);
  element.append(host);
  return { element, host, frame };
}

interface WalledProps {
  /** Over the place where it stands, over the window at a place of its own, or only in the page. */
  top?: "here" | "free";
  /** Of the box around the content. */
  className?: string;
  children: ReactNode;
}

/** Keeps a look's styles off its content, and with `top` also everything that could cover it. */
export function Walled({ top, className = "", children }: WalledProps) {
  const place = useRef<HTMLDivElement>(null);
  const [wall, setWall] = useState<Wall>();

  useLayoutEffect(() => {
    const built = build(className);
    fix(place.current!, { all: "initial", display: "contents" });
    place.current!.append(built.element);
    setWall(built);
    return () => built.element.remove();
  }, [className]);

  // The content has its size by now.
  useLayoutEffect(() => {
    if (!wall || !top) return;
    return top === "here" ? raise(wall.host, place.current!, "prompt") : holdOnTop(wall.host, "bar");
  }, [wall, top]);

  return (
    <div ref={place} className="walled">
      {wall && createPortal(children, wall.frame)}
    </div>
  );
}
