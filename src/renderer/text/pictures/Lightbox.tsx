/*
 * Draws one picture over the window and lets it be zoomed, dragged and, in a set, exchanged for
 * its neighbours. Buttons, keys, wheel and pointer all end in two states, `index` and `view`, and
 * the image's transform is drawn from `view`. A click on the stage closes the viewer, so controls
 * and picture stop their own clicks, and `drag` outlives the release for a moment so that the end
 * of a drag isn't taken for such a click.
 */
import { type MouseEvent, type PointerEvent, type ReactNode, useEffect, useRef, useState } from "react";
import { intoSight } from "../../ui/focus";
import { OutlineIcon } from "../../ui/Icons";
import { Modal } from "../../ui/Modal";
import { listen, together } from "../../ui/together";
import type { PictureSet } from "./pictures";
import { CLOSEST, FITTED, stepPicture, wheelFactor, ZOOM_STEP, zoomed } from "./zoom";
import "./pictures.css";

export interface LightboxProps {
  src: string;
  set?: PictureSet;
  onClose(): void;
  /** What else can be done with the picture; it stands beside the zoom. */
  children?: ReactNode;
}

/** The press of a drag, until the click that ends it has been heard. */
interface Drag {
  /**
   * Stays where the press began, so that the slip is measured over the whole drag and not from one
   * move to the next.
   */
  from: Point;
  /** Where the pointer was last. */
  at: Point;
  /**
   * Once true it stays so for this press, even if the pointer comes back to its start.
   */
  moved: boolean;
}

interface Point {
  x: number;
  y: number;
}

const pointOf = ({ clientX: x, clientY: y }: PointerEvent): Point => ({ x, y });

/** So far a press may slip and still be a click. */
const SLIP = 3;

/** A picture over the whole window, alone or as one of a set. */
export function Lightbox({ src, set, onClose, children }: LightboxProps) {
  // A picture without a set counts as one, which leaves out the arrows, the strip and the arrow
  // keys.
  const total = set?.pictures.length ?? 1;
  // The set's index only says where to begin; a later change of it doesn't move the viewer.
  const [index, setIndex] = useState(set?.index ?? 0);
  // The transform has the translation before the scale, so `x` and `y` are not multiplied by it:
  // 10 pixels of drag move the picture by 10 at any zoom.
  const [view, setView] = useState(FITTED);
  const [panning, setPanning] = useState(false);
  const drag = useRef<Drag>(undefined);
  // Without a set, or with an index outside it, the picture is `src` and has no label.
  const shown = set?.pictures[index] ?? { src, label: "" };

  // Works from the newest view, so quick presses multiply up even before the next drawing.
  const zoom = (factor: number) => setView((now) => zoomed(now, now.scale * factor));
  const show = (next: number) => {
    // Choosing the picture that is already shown keeps its zoom and place; any other starts
    // fitted.
    if (next === index) return;
    setIndex(next);
    setView(FITTED);
  };
  const step = (dir: -1 | 1) => show(stepPicture(index, dir, total));

  // Keyed by `event.key`. "=" stands beside "+" so that zooming in needs no Shift where both share
  // a key. For a single picture the spread adds nothing, and the arrow keys pass through.
  const actions: Record<string, () => void> = {
    Escape: onClose,
    "+": () => zoom(ZOOM_STEP),
    "=": () => zoom(ZOOM_STEP),
    "-": () => zoom(1 / ZOOM_STEP),
    "0": () => setView(FITTED),
    ...(total > 1 && { ArrowLeft: () => step(-1), ArrowRight: () => step(1) }),
  };
  // The listeners are added once. Through this ref they reach the actions of the last drawing, and
  // with them the current `index` and `onClose`.
  const latest = useRef(actions);
  latest.current = actions;

  useEffect(() => {
    const onKey = (event: KeyboardEvent) => {
      const action = latest.current[event.key];
      if (!action || event.metaKey || event.ctrlKey || event.altKey) return;
      // Whatever lies under the viewer must not take the same key.
      event.preventDefault();
      // Also keeps the key from listeners added to the window after this one.
      event.stopImmediatePropagation();
      action();
    };
    // A pinch would zoom the whole window.
    const onWheel = (event: WheelEvent) => {
      event.preventDefault();
      // Unlike in the editor, a wheel without Ctrl zooms too, as there is nothing to scroll.
      setView((now) => zoomed(now, now.scale * wheelFactor(event)));
    };
    // The wheel listener has to be declared not passive, or `preventDefault` would have no effect
    // in it. The keys are heard in the capture phase, before any element below gets them.
    return together(listen(window, "keydown", onKey, true), listen(window, "wheel", onWheel, { passive: false }));
  }, []);

  const letGo = () => {
    setPanning(false);
    // The click comes right after, and must still know of the drag.
    setTimeout(() => {
      // Clearing this at once would make the click at the end of a drag look like a plain one, and
      // the stage would close.
      drag.current = undefined;
    });
  };
  const picture = {
    onPointerDown(event: PointerEvent<HTMLImageElement>) {
      event.preventDefault();
      // Other buttons begin no drag.
      if (event.button !== 0) return;
      // Moves keep coming to the picture when the pointer leaves it during the drag.
      event.currentTarget.setPointerCapture(event.pointerId);
      drag.current = { from: pointOf(event), at: pointOf(event), moved: false };
      // A fitted picture doesn't pan, but its press is recorded all the same, so that a slip
      // across it can be told from a click.
      setPanning(view.scale > 1);
    },
    onPointerMove(event: PointerEvent) {
      const press = drag.current;
      // The pointer also moves over the picture with no button held.
      if (!press) return;
      // Taken out before `press.at` is overwritten: the update of the view may run later and needs
      // the previous point.
      const { from, at } = press;
      const now = pointOf(event);
      // Both directions are added up: 2 across and 1 down is 3 and still a click, 2 and 2 is a
      // drag.
      if (Math.abs(now.x - from.x) + Math.abs(now.y - from.y) > SLIP) press.moved = true;
      press.at = now;
      // Not the event's own measure of the movement, which doesn't know of the window's zoom.
      setView((was) => (was.scale > 1 ? { ...was, x: was.x + now.x - at.x, y: was.y + now.y - at.y } : was));
    },
    onPointerUp: letGo,
    onPointerCancel: letGo,
    // A click on the picture itself must not reach the stage, which would close the viewer.
    onClick: (event: MouseEvent) => event.stopPropagation(),
    // Anything closer than fitted goes back to 1, and a fitted picture goes to 2.
    onDoubleClick: () => setView((now) => zoomed(now, now.scale > 1 ? 1 : 2)),
  };
  // For the bars that lie in the stage: a click between their buttons doesn't close the viewer
  // either.
  const ownClicks = { onClick: (event: MouseEvent) => event.stopPropagation() };
  // The index counts from zero, so index 2 in a set of 5 reads "3 of 5".
  const place = `${index + 1} of ${total}`;

  return (
    <Modal label={total > 1 ? `Picture ${place}` : "Picture"} className="lightbox" onClose={onClose}>
      {/* biome-ignore lint/a11y/useKeyWithClickEvents: Esc closes it too */}
      <div className={`lightbox-stage ${panning ? "panning" : ""}`} onClick={() => !drag.current?.moved && onClose()}>
        <img
          src={shown.src}
          alt={shown.label}
          draggable={false}
          className={view.scale > 1 ? "close" : ""}
          style={{ transform: `translate(${view.x}px, ${view.y}px) scale(${view.scale})` }}
          {...picture}
        />

        <div className="lightbox-bar" {...ownClicks}>
          {children}
          <button
            type="button"
            aria-label="Zoom out"
            title="Zoom out (−)"
            disabled={view.scale === 1}
            onClick={() => zoom(1 / ZOOM_STEP)}
          >
            −
          </button>
          <span className="lightbox-zoom">{view.scale === 1 ? "Fit" : `${Math.round(view.scale * 100)}%`}</span>
          <button
            type="button"
            aria-label="Zoom in"
            title="Zoom in (+)"
            disabled={view.scale === CLOSEST}
            onClick={() => zoom(ZOOM_STEP)}
          >
            +
          </button>
          <button
            type="button"
            aria-label="Fit to window"
            title="Fit to window"
            disabled={view.scale === 1}
            onClick={() => setView(FITTED)}
          >
            Fit
          </button>
          <button type="button" aria-label="Close" title="Close (Esc)" onClick={onClose}>
            <OutlineIcon name="cross" size={14} />
          </button>
        </div>

        {set && total > 1 && (
          <>
            <button
              type="button"
              className="lightbox-step back"
              aria-label="Previous picture"
              title="Previous (←)"
              disabled={index === 0}
              onClick={(event) => {
                // The button lies in the stage, so without this the step would also close the
                // viewer.
                event.stopPropagation();
                step(-1);
              }}
            >
              ‹
            </button>
            <button
              type="button"
              className="lightbox-step next"
              aria-label="Next picture"
              title="Next (→)"
              disabled={index === total - 1}
              onClick={(event) => {
                event.stopPropagation();
                step(1);
              }}
            >
              ›
            </button>
            <div className="lightbox-foot" {...ownClicks}>
              <p>
                <b className="cut">{shown.label}</b>{" "}
                <span aria-live="polite">
                  {index + 1} / {total}
                </span>
              </p>
              <div className="lightbox-strip">
                {set.pictures.map(({ src: small, label }, i) => (
                  <button
                    // biome-ignore lint/suspicious/noArrayIndexKey: a set never changes
                    key={i}
                    type="button"
                    className="ring-in"
                    aria-label={`Picture ${i + 1}: ${label}`}
                    aria-current={i === index}
                    ref={i === index ? intoSight : undefined}
                    onClick={() => show(i)}
                  >
                    <img className="covers" src={small} alt="" draggable={false} />
                  </button>
                ))}
              </div>
            </div>
          </>
        )}
      </div>
    </Modal>
  );
}
