import {
  type CSSProperties,
  type KeyboardEvent,
  type MouseEvent,
  type PointerEvent,
  useLayoutEffect,
  useRef,
  useState,
} from "react";
import { withKeyboard } from "../../ui/keyboard";
import { counts, drawShapes, LETTERS, lineWidth, MARK_FONT, type Point, type Shape } from "./annotate";
import type { Pen } from "./MarkTools";

/** Paints the picture at its own size, and the marks over it. */
export function paint(canvas: HTMLCanvasElement, picture: HTMLImageElement, shapes: readonly Shape[]): void {
  const { naturalWidth: width, naturalHeight: height } = picture;
  // A new size would empty the canvas and take its memory anew.
  if (canvas.width !== width) canvas.width = width;
  if (canvas.height !== height) canvas.height = height;
  const context = canvas.getContext("2d")!;
  context.clearRect(0, 0, width, height);
  context.drawImage(picture, 0, 0, width, height);
  drawShapes(context, shapes, width, height);
}

interface MarkCanvasProps {
  picture: HTMLImageElement;
  marks: readonly Shape[];
  pen: Pen;
  /** How wide it is shown. */
  width: number;
  /** Nothing can be drawn. */
  still: boolean;
  onMark(shape: Shape): void;
}

function begin({ tool, color }: Pen, at: Point): Exclude<Shape, { kind: "text" }> | undefined {
  if (tool === "text") return undefined;
  if (tool === "pen") return { kind: tool, color, pts: [at] };
  return tool === "hide" ? { kind: tool, a: at, b: at } : { kind: tool, color, a: at, b: at };
}

/** The picture with its marks, and the one that is being drawn. */
export function MarkCanvas({ picture, marks, pen, width, still, onMark }: MarkCanvasProps) {
  const canvas = useRef<HTMLCanvasElement>(null);
  const drawn = useRef<ReturnType<typeof begin>>(undefined);
  const [writingAt, setWritingAt] = useState<Point>();
  const scale = width / picture.naturalWidth;

  const repaint = () => paint(canvas.current!, picture, drawn.current ? [...marks, drawn.current] : marks);
  useLayoutEffect(repaint, [picture, marks]);

  const pointOf = ({ clientX, clientY }: PointerEvent): Point => {
    const { left, top, width, height } = canvas.current!.getBoundingClientRect();
    return {
      x: ((clientX - left) * picture.naturalWidth) / width,
      y: ((clientY - top) * picture.naturalHeight) / height,
    };
  };
  const pointer = {
    // The keyboard stays where it is, above all in the text that is being written.
    onMouseDown: (event: MouseEvent) => event.preventDefault(),
    onPointerDown(event: PointerEvent) {
      if (still || writingAt || drawn.current || event.button !== 0) return;
      drawn.current = begin(pen, pointOf(event));
      if (!drawn.current) {
        setWritingAt(pointOf(event));
        return;
      }
      canvas.current!.setPointerCapture(event.pointerId);
      repaint();
    },
    onPointerMove(event: PointerEvent) {
      const mark = drawn.current;
      if (!mark) return;
      const at = pointOf(event);
      drawn.current = mark.kind === "pen" ? { ...mark, pts: [...mark.pts, at] } : { ...mark, b: at };
      repaint();
    },
    // Comes after a release, too.
    onLostPointerCapture() {
      const mark = drawn.current;
      drawn.current = undefined;
      if (mark && counts(mark)) onMark(mark);
      else repaint();
    },
  };

  return (
    <div className="mark-canvas" style={{ width }}>
      <canvas
        ref={canvas}
        role="img"
        aria-label="Picture being edited"
        className={pen.tool === "text" ? "writes" : ""}
        {...pointer}
      />
      {writingAt && (
        <TextBox
          style={{
            left: writingAt.x * scale,
            top: writingAt.y * scale,
            color: pen.color,
            fontFamily: MARK_FONT,
            fontSize: Math.max(14, LETTERS * lineWidth(picture.naturalWidth, picture.naturalHeight) * scale),
          }}
          onDone={(text) => {
            setWritingAt(undefined);
            if (text) onMark({ kind: "text", color: pen.color, at: writingAt, text });
          }}
        />
      )}
    </div>
  );
}

/** Takes one line to write on the picture; empty when the person wants none. */
function TextBox({ style, onDone }: { style: CSSProperties; onDone(text: string): void }) {
  // It may lose the keyboard once more as it goes.
  const over = useRef(false);
  const done = (text: string) => {
    if (over.current) return;
    over.current = true;
    onDone(text.trim());
  };
  return (
    <input
      ref={withKeyboard}
      aria-label="Text to add"
      spellCheck={false}
      style={style}
      onBlur={({ currentTarget }) => done(currentTarget.value)}
      onKeyDown={(event: KeyboardEvent<HTMLInputElement>) => {
        event.stopPropagation();
        if (event.key === "Enter") done(event.currentTarget.value);
        else if (event.key === "Escape") {
          // Else it would close the editor.
          event.preventDefault();
          done("");
        }
      }}
    />
  );
}
