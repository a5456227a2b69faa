/*
 * Runs the large view in two modes. At first it shows the drawing on a stage that can be zoomed,
 * moved and picked from; once a picture has been made of it, the image editor takes its place, and
 * saving there hands the picture and the current picks to the caller. Scale and offset sit in one
 * view state that buttons, keys, wheel and drags all change. A press is followed in a ref from
 * pointer down to the click after it, which is how picking, dragging and closing are told apart.
 */
import { type MouseEvent, type PointerEvent, useEffect, useRef, useState } from "react";
import { errText } from "../../bridge/errors";
import { ImageEditor } from "../text/pictures/ImageEditor";
import { wheelFactor, ZOOM_STEP } from "../text/pictures/zoom";
import { Button, MainButton } from "../ui/Controls";
import { OutlineIcon } from "../ui/Icons";
import { Modal } from "../ui/Modal";
import { listen, together } from "../ui/together";
import { Drawing, usePickable } from "./Drawing";
import { pngOf } from "./png";
import { pickedAt, toggled } from "./units";
import { CLOSEST, FARTHEST, FITTED, isClick, type View, zoomed } from "./zoom";

interface DiagramViewerProps {
  drawing: SVGSVGElement;
  /** What is picked to begin with. */
  picked: readonly string[];
  onClose(): void;
  /** Absent where nobody can be asked. */
  onAsk?(names: readonly string[]): void;
  onDrawn(png: Blob, names: readonly string[]): void;
}

/** A press on the stage, until the click that ends it has been heard. */
interface Drag {
  from: PointerPlace;
  /**
   * Where the last counted move ended; the next step is measured from here, while the start stays
   * fixed for telling a click from a drag.
   */
  at: PointerPlace;
  /**
   * The name of the box under the pointer when the press began, if there was one.
   */
  on?: string;
  /**
   * Once true it stays true for this press, even if the pointer comes back to where it started.
   */
  moved: boolean;
}

type PointerPlace = Pick<PointerEvent, "clientX" | "clientY">;

const MOVE = "Scroll to zoom, drag to move.";
const PICK = "Click boxes to pick them, and notes and messages in a sequence diagram (not arrows in a flowchart).";

/** A diagram over the whole window: to look at closely, to pick from, to draw on. */
export function DiagramViewer({ drawing, picked: first, onClose, onAsk, onDrawn }: DiagramViewerProps) {
  const host = useRef<HTMLDivElement>(null);
  const drag = useRef<Drag>(undefined);
  // The caller's picks are only the beginning: changes made here reach it through onAsk or
  // onDrawn, and are dropped when the viewer is just closed.
  const [picked, setPicked] = useState(first);
  const [view, setView] = useState<View>(FITTED);
  // The object URL of the picture being drawn on. While it is set, the editor is shown instead of
  // the stage.
  const [marking, setMarking] = useState<string>();
  const [problem, setProblem] = useState("");
  const pickable = usePickable(drawing) && onAsk !== undefined;

  useEffect(() => {
    if (!marking) return;
    // An object URL keeps its picture in memory until it is revoked, so this one is let go when it
    // is replaced or the viewer goes away.
    return () => URL.revokeObjectURL(marking);
  }, [marking]);

  const zoom = (factor: number) => setView((now) => zoomed(now, factor));
  const draw = () => {
    setProblem("");
    pngOf(host.current!.shadowRoot!).then(
      (png) => setMarking(URL.createObjectURL(png)),
      (error) => setProblem(errText(error)),
    );
  };

  const onKey = (event: KeyboardEvent): boolean => {
    // Combinations with these keys are left to the window and the rest of the app.
    if (event.metaKey || event.ctrlKey || event.altKey) return false;
    const { key } = event;
    if (key === "Escape") onClose();
    else if (key === "+" || key === "=") zoom(ZOOM_STEP);
    else if (key === "-") zoom(1 / ZOOM_STEP);
    else if (key === "0") setView(FITTED);
    else if (key.toLowerCase() === "e" && onAsk) event.repeat || draw();
    else return false;
    return true;
  };
  // The listeners are set up again only when marking changes. Through this ref they still reach
  // the handler of the latest render, with its current props.
  const latest = useRef(onKey);
  latest.current = onKey;
  useEffect(() => {
    // The image editor needs keys and wheel for itself, so the viewer's listeners are gone while
    // it is open.
    if (marking) return;
    const listener = (event: KeyboardEvent) => {
      if (!latest.current(event)) return;
      // Whatever lies under the viewer must not take the same key.
      event.preventDefault();
      event.stopImmediatePropagation();
    };
    const onWheel = (event: WheelEvent) => {
      const onStage = event.target instanceof Element && event.target.closest(".diagram-stage");
      // Elsewhere it scrolls, but a pinch would zoom the whole window.
      if (onStage || event.ctrlKey) event.preventDefault();
      if (onStage) setView((now) => zoomed(now, wheelFactor(event)));
    };
    // The key listener runs in the capture phase, ahead of handlers further down. The wheel
    // listener must not be passive, or preventDefault would do nothing.
    return together(listen(window, "keydown", listener, true), listen(window, "wheel", onWheel, { passive: false }));
  }, [marking]);

  if (marking) {
    const save = async (png: Blob) => onDrawn(png, picked);
    return <ImageEditor src={marking} name="diagram.png" onSave={save} onClose={onClose} />;
  }

  const under = (event: PointerEvent) =>
    pickable ? pickedAt(event.nativeEvent.composedPath()[0] as Element, host.current!.shadowRoot!) : undefined;
  const stage = {
    onPointerDown(event: PointerEvent) {
      if (event.button === 0) drag.current = { from: event, at: event, on: under(event), moved: false };
    },
    onPointerMove(event: PointerEvent) {
      const press = drag.current;
      // Moves count only while the main button alone is held; hovering, or a second button,
      // changes nothing.
      if (!press || event.buttons !== 1) return;
      // Small slips of the hand still pass for a click, so the drawing stays put until the press
      // has gone too far for one.
      press.moved ||= !isClick(press.from, event);
      if (!press.moved) return;
      // The old place is read before it is replaced, since the state updater below may run later.
      // Moves too small to count leave it alone: from 100, a move to 103 is ignored, and one to
      // 109 then shifts the drawing by the full 9.
      const { clientX: x, clientY: y } = press.at;
      press.at = event;
      setView((now) => ({ ...now, x: now.x + event.clientX - x, y: now.y + event.clientY - y }));
    },
    onPointerUp(event: PointerEvent) {
      const press = drag.current;
      // A pick needs the same box at both ends of the press; letting go over another one picks
      // neither.
      if (press?.on && isClick(press.from, event) && under(event) === press.on) setPicked(toggled(picked, press.on));
      // The click comes right after, and must still know of the drag.
      setTimeout(() => {
        drag.current = undefined;
      });
    },
    onClick(event: MouseEvent) {
      const [on] = event.nativeEvent.composedPath();
      // Only the bare stage or the drawing's host closes the viewer, not a shape or the svg
      // itself. A drag that ends on the bare stage also fires a click, and must not close it.
      if ((on === event.currentTarget || on === host.current) && !drag.current?.moved) onClose();
    },
  };

  return (
    <Modal label="Diagram" className="lightbox diagram-viewer" onClose={onClose}>
      <div className="across viewer-bar" role="toolbar" aria-label="Diagram tools">
        <div className="viewer-zoom" role="group" aria-label="Zoom">
          <button
            type="button"
            className="btn quiet"
            aria-label="Zoom out"
            title="Zoom out (−)"
            disabled={view.scale <= FARTHEST}
            onClick={() => zoom(1 / ZOOM_STEP)}
          >
            −
          </button>
          <span aria-live="polite">{Math.round(view.scale * 100)}%</span>
          <button
            type="button"
            className="btn quiet"
            aria-label="Zoom in"
            title="Zoom in (+)"
            disabled={view.scale >= CLOSEST}
            onClick={() => zoom(ZOOM_STEP)}
          >
            +
          </button>
          <button type="button" className="btn quiet" title="Fit to the window (0)" onClick={() => setView(FITTED)}>
            Fit
          </button>
        </div>
        <p className="text-s text-quiet cut-lines grow">{pickable ? `${PICK} ${MOVE}` : MOVE}</p>
        {onAsk && (
          <Button title="Draw on it with the pen, arrow and text tools (E)" onClick={draw}>
            <OutlineIcon name="pen" size={14} />
            Draw
          </Button>
        )}
        <Button title="Close (Esc)" onClick={onClose}>
          Close
        </Button>
      </div>
      <div className="diagram-stage" {...stage}>
        <Drawing
          drawing={drawing}
          picked={picked}
          host={host}
          className="diagram-large"
          style={{ transform: `translate(${view.x}px, ${view.y}px) scale(${view.scale})` }}
        />
      </div>
      {onAsk && (
        <div className="across viewer-bar diagram-foot">
          {picked.length > 0 ? (
            <>
              <ul className="scrolls wraps" aria-label="Picked boxes">
                {picked.map((name) => (
                  <li key={name}>
                    <span className="cut">{name}</span>
                    <button
                      type="button"
                      aria-label={`Let go of ${name}`}
                      title="Let go"
                      onClick={() => setPicked(toggled(picked, name))}
                    >
                      <OutlineIcon name="cross" size={10} />
                    </button>
                  </li>
                ))}
              </ul>
              <button type="button" className="btn quiet" onClick={() => setPicked([])}>
                Clear
              </button>
            </>
          ) : (
            <p className="grow">Nothing picked. Ask adds the whole diagram.</p>
          )}
          <MainButton title="Add the diagram and what you picked to the message box" onClick={() => onAsk(picked)}>
            {picked.length > 0 ? `Ask about ${picked.length > 1 ? `these ${picked.length}` : "it"}` : "Add to message"}
          </MainButton>
        </div>
      )}
      {problem && (
        <p className="viewer-problem" role="alert">
          {problem}
        </p>
      )}
    </Modal>
  );
}
