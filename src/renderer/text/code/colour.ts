import { inTurn } from "../../../shared/inTurn";
import { pause } from "../../ui/pause";
import type { Asked, Coloured, Run } from "./colours/worker";
import ColourWorker from "./colours/worker?worker";

/** Longer code stays plain: the colours would cost more than they tell. */
const LONGEST = 60_000;

const waiting = new Map<number, (runs: Run[]) => void>();
let worker: Worker | undefined;
let asked = 0;

function startWorker(): Worker {
  const started = new ColourWorker();
  let style: HTMLStyleElement | undefined;
  started.onmessage = ({ data: { id, runs, css } }: MessageEvent<Coloured>) => {
    if (!style) {
      style = document.createElement("style");
      style.textContent = css;
      document.head.append(style);
    }
    waiting.get(id)?.(runs);
    waiting.delete(id);
  };
  return started;
}

function runsOf(text: string, language: string): Promise<Run[]> {
  worker ??= startWorker();
  const id = ++asked;
  worker.postMessage({ id, text, language } satisfies Asked);
  return new Promise((resolve) => waiting.set(id, resolve));
}

const next = inTurn();

/**
 * Colours a piece of code as the editor would. `language` is a file extension, a name or empty; an unknown one leaves the
 * text plain, and so does any failure.
 */
export async function colourCode(element: Element, text: string, language: string): Promise<void> {
  if (!language || text.length > LONGEST) return;
  const plain = text.replace(/\r\n?/g, "\n");
  const runs = await runsOf(plain, language);
  // One piece after the other, and the window takes keys and draws in between.
  void next(() => {
    if (!element.isConnected) return;
    let from = 0;
    const spans = runs.map(({ length, name }) => {
      const span = document.createElement("span");
      span.className = name;
      span.textContent = plain.slice(from, from + length);
      from += length;
      return span;
    });
    element.replaceChildren(...spans);
  });
  void next(pause);
}
