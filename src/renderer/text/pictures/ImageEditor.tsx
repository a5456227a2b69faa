import { type RefObject, useEffect, useLayoutEffect, useRef, useState } from "react";
import { errText } from "../../../bridge/errors";
import { Modal } from "../../ui/Modal";
import { typingIn } from "../../ui/shortcuts";
import { listen, onResize } from "../../ui/together";
import { add, empty, redo, type Shape, type ShapeHistory, undo } from "./annotate";
import { MarkCanvas, paint } from "./MarkCanvas";
import { FIRST_PEN, MarkTools } from "./MarkTools";
import { editZoom, wheelFactor, ZOOM_STEP } from "./zoom";
import "./pictures.css";
import "./editor.css";

export interface ImageEditorProps {
  src: string;
  name: string;
  /** Stores the marked picture; what it fails with is shown, and the marks stay. */
  onSave(png: Blob): Promise<void>;
  onClose(): void;
}

/** The picture once it is loaded; "failed" when it can't be. */
function usePicture(src: string): HTMLImageElement | "failed" | undefined {
  const [picture, setPicture] = useState<HTMLImageElement | "failed">();
  useEffect(() => {
    const image = new Image();
    image.onload = () => setPicture(image.naturalWidth && image.naturalHeight ? image : "failed");
    image.onerror = () => setPicture("failed");
    image.src = src;
    return () => {
      image.onload = null;
      image.onerror = null;
    };
  }, [src]);
  return picture;
}

/** The size of the stage, with the room that its scrollbars take. */
function useRoom(stage: RefObject<HTMLElement | null>): { width: number; height: number } | undefined {
  const [room, setRoom] = useState<{ width: number; height: number }>();
  useLayoutEffect(() => {
    const element = stage.current;
    if (!element) return;
    return onResize((entry) => {
      // In the app's zoom it has parts of pixels: rounded up, the whole picture would need a scrollbar.
      const { inlineSize, blockSize } = entry.borderBoxSize[0]!;
      setRoom({ width: Math.floor(inlineSize), height: Math.floor(blockSize) });
    }, element);
  }, [stage]);
  return room;
}

async function pngOf(picture: HTMLImageElement, marks: readonly Shape[]): Promise<Blob> {
  const canvas = document.createElement("canvas");
  paint(canvas, picture, marks);
  const png = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, "image/png"));
  if (!png) throw new Error("The picture could not be saved.");
  return png;
}

/** A picture to draw, write and black out on. What comes of it has the picture's own size. */
export function ImageEditor(props: ImageEditorProps) {
  return (
    <Modal label={`Edit ${props.name}`} className="lightbox image-editor" onClose={props.onClose}>
      <Editor {...props} />
    </Modal>
  );
}

/** Around the picture in the stage. */
const MARGIN = 16;

function Editor({ src, onSave, onClose }: ImageEditorProps) {
  const stage = useRef<HTMLDivElement>(null);
  const room = useRoom(stage);
  const loaded = usePicture(src);
  const picture = loaded === "failed" ? undefined : loaded;
  const [history, setHistory] = useState(empty);
  const [pen, setPen] = useState(FIRST_PEN);
  const [saving, setSaving] = useState(false);
  const [problem, setProblem] = useState("");
  const { zoom, zoomBy } = useZoom(stage);

  // What came while the picture is being saved would not be in it.
  const change = (next: (history: ShapeHistory) => ShapeHistory) => saving || setHistory(next);

  const open = useRef(true);
  useEffect(() => {
    open.current = true;
    return () => {
      open.current = false;
    };
  }, []);
  const save = async () => {
    if (!picture) return;
    setSaving(true);
    setProblem("");
    try {
      await onSave(await pngOf(picture, history.done));
      // Closed meanwhile, it may stand there again with another picture.
      if (open.current) onClose();
    } catch (error) {
      setProblem(errText(error));
      setSaving(false);
    }
  };

  const onKey = (event: KeyboardEvent): boolean => {
    const command = event.metaKey || event.ctrlKey;
    const key = event.key.toLowerCase();
    if (key === "escape") onClose();
    else if (command && key === "z") change(event.shiftKey ? redo : undo);
    else if (command) return false;
    else if (key === "+" || key === "=") zoomBy(ZOOM_STEP);
    else if (key === "-") zoomBy(1 / ZOOM_STEP);
    else if (key === "0") zoomBy(0);
    else return false;
    return true;
  };
  const latest = useRef(onKey);
  latest.current = onKey;
  useEffect(() => {
    const listener = (event: KeyboardEvent) => {
      // The text that is being written has keys of its own.
      if (typingIn(event.target) || !latest.current(event)) return;
      event.preventDefault();
      event.stopImmediatePropagation();
    };
    return listen(window, "keydown", listener, true);
  }, []);

  const fit = picture && room ? fitted(picture, room) : 0;
  return (
    <div className="stack mark-room">
      <MarkTools
        {...{ zoom, pen, history, saving, onClose }}
        onZoom={zoomBy}
        onPen={setPen}
        onHistory={change}
        idle={loaded === "failed"}
        onSave={save}
      />
      <div ref={stage} className="scrolls mark-stage" style={{ padding: MARGIN }}>
        {picture && fit > 0 && (
          <MarkCanvas
            picture={picture}
            marks={history.done}
            pen={pen}
            width={fit * zoom}
            still={saving}
            onMark={(shape) => change((before) => add(before, shape))}
          />
        )}
        {!loaded && <p>Opening…</p>}
        {loaded === "failed" && <p role="alert">That picture could not be opened for editing.</p>}
      </div>
      {problem && (
        <p className="viewer-problem" role="alert">
          {problem}
        </p>
      )}
    </div>
  );
}

/** How wide the whole picture can be shown; never larger than it is. */
function fitted({ naturalWidth, naturalHeight }: HTMLImageElement, room: { width: number; height: number }): number {
  const scale = Math.min(1, (room.width - 2 * MARGIN) / naturalWidth, (room.height - 2 * MARGIN) / naturalHeight);
  return Math.max(1, Math.floor(naturalWidth * scale));
}

/** The zoom of what lies in the stage. The spot under the pointer, or else the middle, stays where it is. */
function useZoom(stage: RefObject<HTMLElement | null>) {
  const [zoom, setZoom] = useState(1);
  const spot = useRef<{ x: number; y: number; across: number; down: number }>(undefined);

  const zoomBy = (factor: number, at?: { clientX: number; clientY: number }) => {
    const around = stage.current!.getBoundingClientRect();
    const shown = stage.current!.querySelector("canvas")?.getBoundingClientRect();
    if (!shown) return;
    const x = at?.clientX ?? around.left + around.width / 2;
    const y = at?.clientY ?? around.top + around.height / 2;
    spot.current = { x, y, across: (x - shown.left) / shown.width, down: (y - shown.top) / shown.height };
    setZoom((now) => editZoom(now, factor));
  };
  // biome-ignore lint/correctness/useExhaustiveDependencies: another zoom moves what is shown
  useLayoutEffect(() => {
    const shown = stage.current!.querySelector("canvas")?.getBoundingClientRect();
    if (!shown || !spot.current) return;
    const { x, y, across, down } = spot.current;
    stage.current!.scrollBy(shown.left + across * shown.width - x, shown.top + down * shown.height - y);
  }, [zoom]);

  const latest = useRef(zoomBy);
  latest.current = zoomBy;
  useEffect(() => {
    // A wheel alone scrolls. With Ctrl, and so does a pinch, it would zoom the whole window.
    const onWheel = (event: WheelEvent) => {
      if (!event.ctrlKey) return;
      event.preventDefault();
      latest.current(wheelFactor(event), event);
    };
    return listen(window, "wheel", onWheel, { passive: false });
  }, []);

  return { zoom, zoomBy };
}
