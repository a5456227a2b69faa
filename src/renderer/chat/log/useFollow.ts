import { type RefObject, useCallback, useEffect, useLayoutEffect, useMemo, useRef, useState } from "react";
import { listen, onResize, together } from "../../ui/together";
import { followsEnd, NEAR_PX } from "./follow";
import { JUMPED, SETTLED } from "./userJump";

/** A scroll this soon after the reader's wheel, touch, press or key is theirs. */
const READER_MS = 250;
/** A reader who comes this near to the top sees what was before. */
const TOP_PX = 160;

export interface Follow {
  /** The conversation doesn't follow, and its end is out of sight. */
  away: boolean;
  follows(): boolean;
  toLatest(): void;
  /** Something other than the reader's scrolling leads away from the end. */
  leave(): void;
  /** A key that scrolls was pressed. */
  reader(): void;
  /** Notes what is being read; call `keepPlace` once rows came in above it. */
  holdPlace(): void;
  keepPlace(): void;
}

/** Something in the conversation has a scroll of its own, and takes the turn up. */
const turnsInside = (event: WheelEvent, log: Element) =>
  event
    .composedPath()
    .slice(0, event.composedPath().indexOf(log))
    .some((one) => one instanceof Element && one.scrollTop > 0);

/**
 * Keeps the end of the conversation in sight until the reader scrolls away from it.
 * `flow` holds all rows: when its size changes, something grew. `begun`: there are rows.
 */
export function useFollow(
  log: RefObject<HTMLElement | null>,
  flow: RefObject<HTMLElement | null>,
  visible: boolean,
  begun: boolean,
  onTop: () => void,
): Follow {
  const [away, setAway] = useState(false);
  const stick = useRef(true);
  const readerAt = useRef(Number.NEGATIVE_INFINITY);
  /** Where it was scrolled to last to keep the end in sight. */
  const pinned = useRef(-1);
  const reading = useRef<{ element: Element; top: number }>(undefined);
  /** The wheel was turned up just now: a scroll to the end that was under way must not take the turn back. */
  const leaving = useRef(false);
  const top = useRef(onTop);
  top.current = onTop;

  const pin = useCallback(() => {
    const element = log.current;
    if (!element) return;
    if (!stick.current) {
      // What grew may have taken the end out of sight.
      const { scrollTop, scrollHeight, clientHeight } = element;
      setAway((before) => before || (clientHeight > 0 && scrollHeight - scrollTop - clientHeight >= NEAR_PX));
      return;
    }
    element.scrollTop = element.scrollHeight;
    pinned.current = element.scrollTop;
  }, [log]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: its first rows are led to their end before the browser looks which of them are in sight, or it would draw the beginning first
  useLayoutEffect(() => {
    if (!visible) return;
    pin();
    return onResize(pin, flow.current!, log.current!);
  }, [visible, begun, log, flow, pin]);

  useEffect(() => {
    const element = log.current!;
    let lastTop = element.scrollTop;
    let held = false;
    let jumping = false;
    const reader = () => {
      readerAt.current = performance.now();
    };
    let leave: ReturnType<typeof setTimeout> | undefined;
    const onWheel = (event: WheelEvent) => {
      // A swipe over a wide table goes up and down a little, too.
      if (Math.abs(event.deltaX) > Math.abs(event.deltaY)) return;
      reader();
      clearTimeout(leave);
      leaving.current = event.deltaY < 0 && !event.ctrlKey && element.scrollTop > 0 && !turnsInside(event, element);
      if (!leaving.current) return;
      stick.current = false;
      leave = setTimeout(() => {
        leaving.current = false;
      }, READER_MS);
    };
    const onPress = () => {
      held = true;
      reader();
    };
    const onRelease = () => {
      if (held) reader();
      held = false;
    };
    const onScroll = () => {
      const { scrollTop, scrollHeight, clientHeight } = element;
      // A hidden conversation has no size, and nobody scrolls it.
      if (!clientHeight) return;
      const up = scrollTop < lastTop;
      lastTop = scrollTop;
      if (leaving.current && !up) return;
      const gap = scrollHeight - scrollTop - clientHeight;
      // More may have grown since it was brought to the end: that is not the reader leaving it.
      const own = stick.current && scrollTop === pinned.current;
      const byReader = !own && (held || performance.now() - readerAt.current < READER_MS);
      stick.current = jumping && !byReader ? false : followsEnd({ gap, byReader, was: stick.current, up });
      if (byReader && up && scrollTop < TOP_PX) top.current();
      setAway(!stick.current && gap >= NEAR_PX);
    };
    const onJump = () => {
      jumping = true;
      stick.current = false;
      setAway(true);
    };
    const onSettled = () => {
      jumping = false;
      // In a short conversation the end never went out of sight.
      setAway(!stick.current && element.scrollHeight - element.scrollTop - element.clientHeight >= NEAR_PX);
    };
    return together(
      listen(element, "scroll", onScroll, { passive: true }),
      listen(element, "wheel", onWheel, { passive: true }),
      listen(element, "touchmove", reader, { passive: true }),
      listen(element, "pointerdown", onPress),
      listen(window, "pointerup", onRelease),
      listen(window, "pointercancel", onRelease),
      listen(element, JUMPED, onJump),
      listen(element, SETTLED, onSettled),
      () => {
        clearTimeout(leave);
        leaving.current = false;
      },
    );
  }, [log]);

  return useMemo(
    () => ({
      away,
      follows: () => stick.current,
      toLatest() {
        stick.current = true;
        setAway(false);
        pin();
      },
      leave() {
        stick.current = false;
      },
      reader() {
        readerAt.current = performance.now();
      },
      holdPlace() {
        const edge = log.current!.getBoundingClientRect().top;
        const below = (element: Element) => element.getBoundingClientRect().bottom > edge;
        const chunk = [...flow.current!.querySelectorAll(".rows")].find(below);
        const element = chunk && [...chunk.children].find(below);
        reading.current = element && { element, top: element.getBoundingClientRect().top - edge };
      },
      keepPlace() {
        const held = reading.current;
        reading.current = undefined;
        if (!held?.element.isConnected) return;
        const edge = log.current!.getBoundingClientRect().top;
        log.current!.scrollTop += held.element.getBoundingClientRect().top - edge - held.top;
      },
    }),
    [away, log, flow, pin],
  );
}
