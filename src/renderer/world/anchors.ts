/**
 * Tells tests and other views, by data attributes on the office's element, what is there to see. Several can tell of one
 * thing, each its own part of it: "ambience.cat".
 */
export function anchors(host: HTMLElement) {
  const written = new Map<string, unknown>();
  const records = new Map<string, Record<string, unknown>>();
  /** `compare` stands for the value where it changes more often than it matters. */
  return (name: string, value: unknown, compare = typeof value === "object" ? JSON.stringify(value) : value): void => {
    if (written.get(name) === compare) return;
    written.set(name, compare);
    const [key = name, part] = name.split(".");
    if (part) records.set(key, { ...records.get(key), [part]: value });
    host.setAttribute(`data-${key}`, JSON.stringify(records.get(key) ?? value));
  };
}
