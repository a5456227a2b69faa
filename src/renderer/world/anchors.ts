/** Tells tests and other views, by data attributes on the office's element, what is there to see. */
export function anchors(host: HTMLElement) {
  const written = new Map<string, string>();
  /** `compare` stands for the value where it changes more often than it matters. */
  return (key: string, value: unknown, compare?: string): void => {
    const text = JSON.stringify(value);
    if (written.get(key) === (compare ?? text)) return;
    written.set(key, compare ?? text);
    host.setAttribute(`data-${key}`, text);
  };
}
