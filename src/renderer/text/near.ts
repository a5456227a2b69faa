// Work on a row that can wait until the row is close to being seen.

interface Waiting {
  run(): void;
  lot?: Lot;
}

/** Rows that are drawn together. The browser looks at each watched element in every frame, so far ones are left to their lot. */
interface Lot {
  near: boolean;
  inside: Set<Element>;
}

const waiting = new WeakMap<Element, Waiting>();
const lots = new WeakMap<Element, Lot>();
let observer: IntersectionObserver | undefined;

const look = (entries: IntersectionObserverEntry[]) => {
  for (const { isIntersecting, target } of entries) {
    const lot = lots.get(target);
    if (lot) {
      lot.near = isIntersecting;
      for (const element of lot.inside) {
        if (isIntersecting) observer!.observe(element);
        else observer!.unobserve(element);
      }
    } else if (isIntersecting) {
      const { run } = waiting.get(target) ?? {};
      forget(target);
      run?.();
    }
  }
};

function forget(element: Element): void {
  observer!.unobserve(element);
  waiting.get(element)?.lot?.inside.delete(element);
  waiting.delete(element);
}

function lotOf(element: Element): Lot | undefined {
  const holder = element.closest("[data-lot]");
  if (!holder) return undefined;
  let lot = lots.get(holder);
  if (!lot) {
    lot = { near: false, inside: new Set() };
    lots.set(holder, lot);
    observer!.observe(holder);
  }
  return lot;
}

/** Calls `run` once the element is at most a screen away; returns what calls it off. */
export function whenNear(element: Element, run: () => void): () => void {
  // The rows scroll in a box of their own, so the margin has to be the box's.
  observer ??= new IntersectionObserver(look, { scrollMargin: "800px" } as IntersectionObserverInit);
  const lot = lotOf(element);
  waiting.set(element, { run, lot });
  lot?.inside.add(element);
  if (!lot || lot.near) observer.observe(element);
  return () => forget(element);
}
