// Has diagrams drawn and keeps what came of them. The drawing happens in a hidden frame on another host of the app's, in a
// process of its own: a large one takes seconds, and a block may name addresses that nobody wants to load.
import { inTurn } from "../../shared/inTurn";
import { cleanDrawing } from "./clean";
import "./diagrams.css";

/**
 * Past the first limit a diagram is given up, and the frame with it. Perhaps the computer was only busy: so it is tried
 * again behind all others, with more time.
 */
const LIMITS_MS = [20_000, 40_000, 80_000];
/** The frame brings a large library along. */
const OPEN_MS = 60_000;
/** The frame goes when nothing was drawn for so long. */
const IDLE_MS = 60_000;
/** Letters of markup that are kept in all. */
const KEPT = 10_000_000;

interface Kept {
  drawing: Promise<SVGSVGElement>;
  /** Once it is there. */
  drawn?: SVGSVGElement;
  size: number;
}

/** By source, the one that was asked for last at the end. */
const kept = new Map<string, Kept>();
let frame: Promise<HTMLIFrameElement> | undefined;
let idle: ReturnType<typeof setTimeout> | undefined;
const whenFree = inTurn();

class TooLong extends Error {}

/** The next thing that the frame says. */
function heard(from: HTMLIFrameElement, limit: number): Promise<{ svg?: ArrayBuffer }> {
  return new Promise((resolve, reject) => {
    const end = () => {
      clearTimeout(timer);
      removeEventListener("message", listener);
    };
    const listener = ({ source, data }: MessageEvent) => {
      if (source !== from.contentWindow) return;
      end();
      resolve(data);
    };
    const timer = setTimeout(() => {
      end();
      reject(new TooLong("The diagram takes too long."));
    }, limit);
    addEventListener("message", listener);
  });
}

async function openFrame(): Promise<HTMLIFrameElement> {
  const made = document.createElement("iframe");
  made.setAttribute("sandbox", "allow-scripts");
  made.className = "diagram-drawer";
  made.tabIndex = -1;
  made.ariaHidden = "true";
  // Not the page's address: a window on top has none.
  made.src = `http://diagrams.localhost:${new URL(self.origin).port}/`;
  document.body.append(made);
  await heard(made, OPEN_MS);
  return made;
}

function closeFrame(): void {
  frame = undefined;
  document.querySelector(".diagram-drawer")?.remove();
}

async function draw(source: string, limit: number): Promise<string> {
  clearTimeout(idle);
  try {
    frame ??= openFrame();
    const drawer = await frame;
    const answer = heard(drawer, limit);
    drawer.contentWindow!.postMessage(source, "*");
    return new TextDecoder().decode((await answer).svg);
  } catch (error) {
    closeFrame();
    throw error;
  } finally {
    idle = setTimeout(closeFrame, IDLE_MS);
  }
}

async function drawInTurn(source: string, [limit, ...more] = LIMITS_MS): Promise<string> {
  try {
    return await whenFree(() => draw(source, limit!));
  } catch (error) {
    if (!(error instanceof TooLong) || !more.length) throw error;
    return drawInTurn(source, more);
  }
}

function forget(): void {
  let size = 0;
  for (const [source, one] of [...kept].reverse()) {
    size += one.size;
    if (size > KEPT) kept.delete(source);
  }
}

/** The drawing of a diagram's source, made once. Each view that shows it places a copy. */
export function drawingOf(source: string): Promise<SVGSVGElement> {
  const known = kept.get(source);
  if (known) {
    kept.delete(source);
    kept.set(source, known);
    return known.drawing;
  }
  const markup = drawInTurn(source);
  const one: Kept = { drawing: markup.then(cleanDrawing), size: source.length };
  kept.set(source, one);
  markup.then(
    (text) => {
      one.size += text.length;
      forget();
    },
    // Whoever shows it next may ask for it again.
    () => kept.delete(source),
  );
  one.drawing.then(
    (drawn) => {
      one.drawn = drawn;
    },
    () => {},
  );
  return one.drawing;
}

export const knownDrawing = (source: string): SVGSVGElement | undefined => kept.get(source)?.drawn;
