/** Ends what was begun together, each by what it gave for that. */
export const together =
  (...ends: (() => void)[]): (() => void) =>
  () => {
    for (const end of ends) end();
  };

type Events = WindowEventMap & DocumentEventMap & HTMLElementEventMap;

/** Hears an event until what it gives is called. */
export function listen<Name extends string>(
  target: EventTarget,
  name: Name,
  listener: (event: Name extends keyof Events ? Events[Name] : Event) => unknown,
  options?: AddEventListenerOptions | boolean,
): () => void {
  target.addEventListener(name, listener as EventListener, options);
  return () => target.removeEventListener(name, listener as EventListener, options);
}

/** Hears each size that one of the elements gets, its first one too, until what it gives is called. */
export function onResize(listener: (entry: ResizeObserverEntry) => unknown, ...elements: Element[]): () => void {
  const observer = new ResizeObserver(([entry]) => listener(entry!));
  for (const element of elements) observer.observe(element);
  return () => observer.disconnect();
}
