import { type ComponentProps, type RefObject, useLayoutEffect, useState } from "react";
import { addHits, hasBoxes, showPicks } from "./units";

/** Stands beside a drawing, behind the same wall: neither reaches the page's look, and the page's doesn't reach them. */
const STYLE = `
  svg {
    display: block;
    width: auto;
    min-width: min(var(--least) * var(--width), var(--tallest) * var(--aspect));
    max-width: 100%;
    height: auto;
    max-height: var(--tallest, 100%);
  }
  text { user-select: none; }
  .node, .rough-node { pointer-events: bounding-box; }
  [data-hit] { fill: none; stroke: transparent; stroke-width: 16px; stroke-dasharray: none; pointer-events: stroke; }
  /* Of a hand-drawn shape the first line fills it, the second goes around it. */
  [data-picked] path + path, [data-picked] .node-bkg, [data-picked]:is(rect, line, path):not([data-hit]) {
    stroke: var(--violet);
    stroke-width: 4px;
  }
  [data-picked]:is(line, path):not([data-hit]) { stroke-width: 3px; }
  text[data-picked], text[data-picked] tspan { fill: var(--violet); }
  .node, .rough-node, .actor, .note, .noteText, .messageText, [data-hit] { cursor: pointer; }
`;

interface DrawingProps extends ComponentProps<"div"> {
  drawing: SVGSVGElement;
  picked: readonly string[];
  host: RefObject<HTMLDivElement | null>;
}

/** A copy of a drawing, with what is picked in it. */
export function Drawing({ drawing, picked, host, ...rest }: DrawingProps) {
  useLayoutEffect(() => {
    const root = host.current!.shadowRoot ?? host.current!.attachShadow({ mode: "open" });
    const style = document.createElement("style");
    const copy = drawing.cloneNode(true) as SVGSVGElement;
    const { width, height } = copy.viewBox.baseVal;
    style.textContent = `:host { --width: ${width}px; --aspect: ${width / height}; } ${STYLE}`;
    copy.setAttribute("width", String(width));
    copy.setAttribute("height", String(height));
    addHits(copy);
    root.replaceChildren(style, copy);
  }, [drawing, host]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another drawing is marked anew
  useLayoutEffect(() => showPicks(host.current!.shadowRoot!, picked), [drawing, host, picked]);
  return <div ref={host} {...rest} />;
}

/** Whether a drawing has anything to pick; worked out once for each. */
export function usePickable(drawing: SVGSVGElement): boolean {
  const [known, setKnown] = useState({ drawing, pickable: hasBoxes(drawing) });
  if (known.drawing === drawing) return known.pickable;
  const pickable = hasBoxes(drawing);
  setKnown({ drawing, pickable });
  return pickable;
}
