import { listen, together } from "../ui/together";

const OPEN_MS = 150;
const CLOSE_MS = 350;

/** Lets hidden top bars slide down once the pointer has rested at the window's edge, and go back a while after it left. */
export function createPeek({ set }: { set(down: boolean): void }) {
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
        want ? OPEN_MS : CLOSE_MS,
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
