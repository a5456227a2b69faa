import { listen, together } from "../ui/together";

interface PeekOptions {
  /** Slides the bars down, or sends them back. */
  set(down: boolean): void;
  openMs?: number;
  closeMs?: number;
}

/** Lets hidden top bars slide down once the pointer has rested at the window's edge, and go back a while after it left. */
export function createPeek({ set, openMs = 150, closeMs = 350 }: PeekOptions) {
  let down = false;
  let waiting: boolean | undefined;
  let timer: ReturnType<typeof setTimeout> | undefined;
  const stop = () => {
    clearTimeout(timer);
    waiting = undefined;
  };

  return {
    /** Whether the pointer is on the edge or on a bar now. */
    point(want: boolean) {
      if (want === down) return stop();
      if (want === waiting) return;
      stop();
      waiting = want;
      timer = setTimeout(
        () => {
          waiting = undefined;
          down = want;
          set(want);
        },
        want ? openMs : closeMs,
      );
    },
    reset() {
      stop();
      down = false;
      set(false);
    },
  };
}

const EDGE = 6;

/** Follows the pointer while the bars are hidden; what it returns shows them for good. */
export function peekAtEdge(set: (down: boolean) => void): () => void {
  const peek = createPeek({ set });
  const onMove = (event: PointerEvent) => {
    // The office tells its own figures again and again where the pointer rests, by way of the whole page.
    if (!(event.target instanceof Element)) return;
    const bar = event.target.closest(".window > header, .head-compact, .view-tabs");
    peek.point(event.clientY <= EDGE || bar !== null);
  };
  return together(listen(document, "pointermove", onMove), () => peek.reset());
}
