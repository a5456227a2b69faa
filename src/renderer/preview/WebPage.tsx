import { type MouseEvent, type ReactNode, useEffect, useLayoutEffect, useRef, useState } from "react";
import type { PreviewElement, PreviewInput, PreviewPoint, PreviewState } from "../../shared/preview";
import { focusOn, holdKeys, withKeyboard } from "../ui/keyboard";
import { qm } from "../ui/qm";
import { run } from "../ui/toasts";
import { listen } from "../ui/together";
import { heldKeys, meaningOf } from "./keys";
import { Picking } from "./PickedBox";
import { type Device, fitOf, sightFor } from "./sight";
import { usePicture, useRoom, useWatch } from "./useLive";

interface WebPageProps {
  agentId: string;
  agentName: string;
  state: PreviewState;
  device: Device;
  /** The next click picks an element and does nothing on the page. */
  picking: boolean;
  onPick(element: PreviewElement): void;
  onPickingOver(): void;
  /** What lies over the page, given how much of its size it has, and the way to give the keyboard back from there. */
  children(fit: number, goOn: () => void): ReactNode;
}

const BUTTONS = ["left", "middle", "right"] as const;
const LINE_PX = 16;

const heldButton = (buttons: number) =>
  buttons & 1 ? "left" : buttons & 2 ? "right" : buttons & 4 ? "middle" : "none";

/** The page as it is now: what the person does on its picture happens there. */
export function WebPage(props: WebPageProps) {
  const { agentId, agentName, state, device, picking, onPick, onPickingOver, children } = props;
  const place = useRef<HTMLDivElement>(null);
  const surface = useRef<HTMLDivElement>(null);
  const canvas = useRef<HTMLCanvasElement>(null);
  const field = useRef<HTMLTextAreaElement>(null);
  const pressed = useRef(new Set<string>());
  const [pointer, setPointer] = useState<PreviewPoint>();
  const room = useRoom(place);
  useWatch(agentId, room && sightFor(device, room, devicePixelRatio));
  const size = usePicture(agentId, canvas) ?? state.size;
  const fit = room ? fitOf(size, room) : 1;
  const send = (input: PreviewInput) => qm.previewInput(agentId, input);

  const at = (event: { clientX: number; clientY: number }): PreviewPoint => {
    // As it is drawn: a look may have made it larger or smaller.
    const { left, top, width, height } = canvas.current!.getBoundingClientRect();
    const across = (event.clientX - left) / width;
    const down = (event.clientY - top) / height;
    return { x: Math.round(across * size.width), y: Math.round(down * size.height) };
  };

  // The page has the whole window only in the page's top layer; there the element must stay the same one.
  useLayoutEffect(() => {
    const element = place.current!;
    if (!state.fullScreen) return;
    element.popover = "manual";
    element.showPopover();
    // Esc leads out, and whatever else had the keyboard is covered.
    const giveBack = withKeyboard(field.current, document.body);
    return () => {
      giveBack?.();
      element.hidePopover();
      element.popover = null;
    };
  }, [state.fullScreen]);

  const onWheel = (event: WheelEvent) => {
    event.preventDefault();
    if (picking) return;
    const step = (event.deltaMode === WheelEvent.DOM_DELTA_LINE ? LINE_PX : 1) / fit;
    send({ kind: "wheel", ...at(event), dx: event.deltaX * step, dy: event.deltaY * step, held: heldKeys(event) });
  };
  const wheel = useRef(onWheel);
  wheel.current = onWheel;
  useEffect(() => {
    // React's own listener can't keep the window from scrolling.
    const listener = (event: WheelEvent) => wheel.current(event);
    const element = surface.current!;
    return listen(element, "wheel", listener, { passive: false });
  }, []);

  const mouse = (event: MouseEvent, does: "move" | "down" | "up") => {
    const button = does === "move" ? heldButton(event.buttons) : BUTTONS[event.button];
    if (button) send({ kind: "mouse", does, ...at(event), button, clicks: event.detail, held: heldKeys(event) });
  };

  const pick = (place: PreviewPoint) => {
    // What is typed from now on is said of it.
    const keys = holdKeys(agentId);
    void run(async () => {
      const element = await qm.previewElement(agentId, place, true);
      if (element) onPick(element);
    }).then(keys.end);
  };

  const onDown = (event: MouseEvent<HTMLDivElement>) => {
    // The field keeps the keyboard. Input methods show their suggestions where it stands.
    event.preventDefault();
    const { left, top } = surface.current!.getBoundingClientRect();
    field.current!.style.translate = `${event.clientX - left}px ${event.clientY - top}px`;
    focusOn(field.current, { preventScroll: true });
    if (picking) return;
    if (event.button === 3 || event.button === 4) qm.movePreview(agentId, event.button === 3 ? "back" : "forward");
    else mouse(event, "down");
  };

  const onKeyDown = (event: React.KeyboardEvent) => {
    const meaning = meaningOf(event.nativeEvent);
    if (meaning === "window") return;
    // Whatever else listens around takes its keys only from those who work there.
    event.stopPropagation();
    if (meaning === "field") return;
    event.preventDefault();
    if (picking) return event.key === "Escape" ? onPickingOver() : undefined;
    if (meaning.kind === "key") pressed.current.add(event.code);
    send(meaning);
  };
  const onKeyUp = (event: React.KeyboardEvent) => {
    if (!pressed.current.delete(event.code)) return;
    const { key, code, keyCode } = event;
    send({ kind: "key", does: "up", key, code, keyCode, repeat: false, held: heldKeys(event.nativeEvent) });
  };
  const goOn = () => {
    if (place.current!.contains(document.activeElement)) focusOn(field.current, { preventScroll: true });
  };
  const take = (text: string) => {
    field.current!.value = "";
    if (text) send({ kind: "text", text });
  };

  return (
    <div ref={place} className={`web-place ${device.id}`}>
      <div
        ref={surface}
        className="web-page"
        style={{
          width: Math.round(size.width * fit),
          height: Math.round(size.height * fit),
          cursor: picking ? "crosshair" : /^[a-z-]+$/.test(state.cursor) ? state.cursor : "default",
        }}
        title={picking ? undefined : state.tooltip || undefined}
        onPointerDown={(event) => event.currentTarget.setPointerCapture(event.pointerId)}
        onMouseDown={onDown}
        onMouseMove={(event) => (picking ? setPointer(at(event)) : mouse(event, "move"))}
        onMouseUp={(event) => (picking ? event.button === 0 && pick(at(event)) : mouse(event, "up"))}
        // What opened under the pointer closes, as when it leaves a window.
        onMouseLeave={({ buttons }) =>
          buttons || send({ kind: "mouse", does: "move", x: -1, y: -1, button: "none", clicks: 0, held: 0 })
        }
        onContextMenu={(event) => event.preventDefault()}
      >
        <canvas ref={canvas} />
        <textarea
          ref={field}
          className="web-keys"
          aria-label={`Page of ${agentName}`}
          spellCheck={false}
          autoComplete="off"
          onKeyDown={onKeyDown}
          onKeyUp={onKeyUp}
          onCompositionUpdate={({ data }) => send({ kind: "compose", text: data })}
          onCompositionEnd={({ data }) => (data ? take(data) : send({ kind: "compose", text: "" }))}
          onInput={({ nativeEvent, currentTarget }) =>
            (nativeEvent as InputEvent).isComposing || take(currentTarget.value)
          }
          onPaste={(event) => {
            event.preventDefault();
            take(event.clipboardData.getData("text/plain"));
          }}
        />
        {picking && <Picking agentId={agentId} at={pointer} fit={fit} size={size} onOver={onPickingOver} />}
      </div>
      <div className="web-over">
        {state.fullScreen && <p className="web-way-out">Esc leaves the full screen</p>}
        {/* Not before its place is known: what the browser opens beside it doesn't move along. */}
        {room && children(fit, goOn)}
      </div>
    </div>
  );
}
