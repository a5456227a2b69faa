/*
 * Shows a reply's diagram in place with a small toolbar, and opens the large viewer over the page
 * on demand. The picked names are held here: a click on a box toggles its name, and the viewer
 * starts from the same list but keeps its own changes. Both ways of asking, from the toolbar and
 * from the viewer, end in one function that offers source, names and perhaps a picture to the
 * agent's message box.
 */
import { type MouseEvent, useRef, useState } from "react";
import { createPortal, flushSync } from "react-dom";
import { QuietButton, SmallButton } from "../ui/Controls";
import { offerContext } from "../ui/context";
import { toast } from "../ui/toasts";
import { diagramContext } from "./context";
import { DiagramViewer } from "./DiagramViewer";
import { Drawing, usePickable } from "./Drawing";
import { pickedAt, toggled } from "./units";
import "./diagrams.css";

interface DiagramProps {
  drawing: SVGSVGElement;
  /** What it was drawn from. */
  source: string;
  /** Whose message box it can be added to; empty where there is none. */
  agentId: string;
}

/** A diagram in a reply. */
export function Diagram({ drawing, source, agentId }: DiagramProps) {
  const host = useRef<HTMLDivElement>(null);
  const [picked, setPicked] = useState<readonly string[]>([]);
  const [large, setLarge] = useState(false);
  // Without an agent there is no message box to take the picks, so a click on a box opens the
  // large view like a click anywhere else.
  const pickable = usePickable(drawing) && agentId !== "";

  const add = (names: readonly string[], png?: Blob) => {
    // A dialog that closes gives the keyboard back to where it was, and the message box wants it.
    flushSync(() => setLarge(false));
    const file = png ? new File([png], "diagram.png", { type: "image/png" }) : null;
    // The picks are emptied only when the offer was taken; after a refusal they are still there
    // for another try.
    if (offerContext({ agentId, ...diagramContext(source, names), source: "Diagram", file })) setPicked([]);
    else toast("This agent's message box isn't open.");
  };
  const onClick = (event: MouseEvent) => {
    // The drawing lies in a shadow root, so out here the event's target is only the host. The
    // first entry of the composed path is the shape or text that was really hit.
    const target = event.nativeEvent.composedPath()[0] as Element;
    const name = pickable ? pickedAt(target, host.current!.shadowRoot!) : undefined;
    if (name) setPicked(toggled(picked, name));
    else setLarge(true);
  };

  return (
    <div className="diagram">
      <div className="across diagram-bar" role="toolbar" aria-label="Diagram">
        <span className="grow">
          {picked.length > 0 ? `${picked.length} picked` : pickable && "Click a box to pick it"}
        </span>
        {picked.length > 0 && <QuietButton onClick={() => setPicked([])}>Clear</QuietButton>}
        <SmallButton title="Open it large: zoom, pick boxes, draw" onClick={() => setLarge(true)}>
          Expand
        </SmallButton>
        {agentId && (
          <button
            type="button"
            className="btn small primary soft"
            title={
              picked.length > 0
                ? "Add the diagram and the boxes you picked to the message box"
                : "Add the whole diagram to the message box (click boxes to pick some)"
            }
            onClick={() => add(picked)}
          >
            {picked.length > 0 ? "Ask about them" : "Add to message"}
          </button>
        )}
      </div>
      <Drawing
        drawing={drawing}
        picked={picked}
        host={host}
        className="ring-in diagram-drawing"
        role="button"
        tabIndex={0}
        aria-label="Open the diagram"
        onClick={onClick}
        onKeyDown={(event) => {
          if (event.key !== "Enter" && event.key !== " ") return;
          // Space would otherwise scroll the page as well.
          event.preventDefault();
          setLarge(true);
        }}
      />
      {/* The reply around it may scroll out of sight meanwhile. */}
      {large &&
        createPortal(
          <DiagramViewer
            drawing={drawing}
            picked={picked}
            onClose={() => setLarge(false)}
            onAsk={agentId ? (names) => add(names) : undefined}
            onDrawn={(png, names) => add(names, png)}
          />,
          document.body,
        )}
    </div>
  );
}
