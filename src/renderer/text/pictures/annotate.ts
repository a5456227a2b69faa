// What a person draws on a picture: the marks, their history, and how they are painted. All points are in the picture's
// own pixels, so that marks keep their place at any zoom.

export interface Point {
  x: number;
  y: number;
}

export type Shape =
  | { kind: "pen"; color: string; pts: readonly Point[] }
  | { kind: "line" | "arrow" | "rect" | "ellipse"; color: string; a: Point; b: Point }
  | { kind: "text"; color: string; at: Point; text: string }
  | { kind: "hide"; a: Point; b: Point };

export interface ShapeHistory {
  past: readonly (readonly Shape[])[];
  /** The marks that are shown, in the order in which they are painted. */
  done: readonly Shape[];
  /** What was undone, the newest last. */
  future: readonly (readonly Shape[])[];
}

export const empty: ShapeHistory = { past: [], done: [], future: [] };

const become = ({ past, done }: ShapeHistory, next: readonly Shape[]): ShapeHistory => ({
  past: [...past, done],
  done: next,
  future: [],
});

export const add = (history: ShapeHistory, shape: Shape) => become(history, [...history.done, shape]);
export const clear = (history: ShapeHistory) => (history.done.length ? become(history, []) : history);

export const canUndo = ({ past }: ShapeHistory) => past.length > 0;
export const canRedo = ({ future }: ShapeHistory) => future.length > 0;

export function undo(history: ShapeHistory): ShapeHistory {
  const { past, done, future } = history;
  return canUndo(history) ? { past: past.slice(0, -1), done: past.at(-1)!, future: [...future, done] } : history;
}

export function redo(history: ShapeHistory): ShapeHistory {
  const { past, done, future } = history;
  return canRedo(history) ? { past: [...past, done], done: future.at(-1)!, future: future.slice(0, -1) } : history;
}

const SLIP = 3;

/** A press that hardly moved meant no line and no box; with the pen it is a dot. */
export function counts(shape: Shape): boolean {
  if (shape.kind === "pen" || shape.kind === "text") return true;
  return Math.hypot(shape.b.x - shape.a.x, shape.b.y - shape.a.y) >= SLIP;
}

/** The box of two corners, whichever they are. */
const normRect = (a: Point, b: Point) => ({
  left: Math.min(a.x, b.x),
  top: Math.min(a.y, b.y),
  width: Math.abs(a.x - b.x),
  height: Math.abs(a.y - b.y),
});

/** The outer ends of the head at `b`. */
export function arrowHead(a: Point, b: Point, length: number): [Point, Point] {
  if (a.x === b.x && a.y === b.y) return [b, b];
  const back = Math.atan2(a.y - b.y, a.x - b.x);
  const end = (turn: number) => ({
    x: b.x + length * Math.cos(back + turn),
    y: b.y + length * Math.sin(back + turn),
  });
  return [end(-Math.PI / 7), end(Math.PI / 7)];
}

export const lineWidth = (width: number, height: number) => Math.max(3, Math.round(Math.max(width, height) / 300));

/** The height of written letters, in widths of a stroke. */
export const LETTERS = 7;
const LINE_HEIGHT = 8.5;
export const MARK_FONT = "ui-sans-serif, system-ui, sans-serif";

function follow(context: CanvasRenderingContext2D, [first, ...rest]: readonly Point[]): void {
  context.moveTo(first!.x, first!.y);
  for (const { x, y } of rest) context.lineTo(x, y);
}

function drawShape(context: CanvasRenderingContext2D, shape: Shape, stroke: number): void {
  if (shape.kind === "hide") {
    // Whole pixels: one that is covered in part would still show through.
    const { left, top, width, height } = normRect(shape.a, shape.b);
    const [x, y] = [Math.floor(left), Math.floor(top)];
    context.fillStyle = "#000000";
    context.fillRect(x, y, Math.ceil(left + width) - x, Math.ceil(top + height) - y);
    return;
  }
  context.strokeStyle = shape.color;
  context.fillStyle = shape.color;
  if (shape.kind === "text") {
    const { at, text } = shape;
    for (const [i, line] of text.split("\n").entries()) {
      context.fillText(line, at.x, at.y + i * LINE_HEIGHT * stroke);
    }
    return;
  }
  context.beginPath();
  if (shape.kind === "pen") {
    const [first] = shape.pts;
    // A path of one point would draw nothing.
    follow(context, shape.pts.length > 1 ? shape.pts : [first!, { x: first!.x + 0.01, y: first!.y }]);
  } else {
    const { a, b } = shape;
    const { left, top, width, height } = normRect(a, b);
    if (shape.kind === "rect") context.rect(left, top, width, height);
    else if (shape.kind === "ellipse") {
      context.ellipse(left + width / 2, top + height / 2, width / 2, height / 2, 0, 0, 2 * Math.PI);
    } else follow(context, [a, b]);
    if (shape.kind === "arrow") {
      const [one, other] = arrowHead(a, b, 5 * stroke);
      follow(context, [one, b, other]);
    }
  }
  context.stroke();
}

/** Paints the marks over a picture of that size. */
export function drawShapes(
  context: CanvasRenderingContext2D,
  shapes: readonly Shape[],
  width: number,
  height: number,
): void {
  const stroke = lineWidth(width, height);
  context.lineWidth = stroke;
  context.lineCap = "round";
  context.lineJoin = "round";
  context.font = `700 ${LETTERS * stroke}px ${MARK_FONT}`;
  context.textBaseline = "top";
  for (const shape of shapes) drawShape(context, shape, stroke);
}
