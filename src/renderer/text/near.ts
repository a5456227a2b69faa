// Work on a row that can wait until the row is close to being seen.

const waiting = new WeakMap<Element, () => void>();
let observer: IntersectionObserver | undefined;

const look = (entries: IntersectionObserverEntry[]) => {
  for (const { isIntersecting, target } of entries) {
    if (!isIntersecting) continue;
    observer?.unobserve(target);
    waiting.get(target)?.();
    waiting.delete(target);
  }
};

/** Calls `run` once the element is at most a screen away; returns what calls it off. */
export function whenNear(element: Element, run: () => void): () => void {
  // The rows scroll in a box of their own, so the margin has to be the box's.
  observer ??= new IntersectionObserver(look, { scrollMargin: "800px" } as IntersectionObserverInit);
  waiting.set(element, run);
  observer.observe(element);
  return () => {
    observer?.unobserve(element);
    waiting.delete(element);
  };
}
