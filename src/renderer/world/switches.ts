import { WEATHERS, type Weather } from "./ambience/weather";

/** Each is asked for in every frame, and reading the storage takes a good part of one. */
const FRESH_MS = 1000;
const read = new Map<string, string | null>();

/** Switches of the page's local storage, for demonstrations and tests. */
function stored(key: string): string | null {
  const known = read.get(key);
  if (known !== undefined) return known;
  let value: string | null = null;
  try {
    value = localStorage.getItem(key);
  } catch {
    // A page without a storage has none of them.
  }
  read.set(key, value);
  setTimeout(() => read.delete(key), FRESH_MS);
  return value;
}

/** The office's time: "13" or "13:20" when one is set, else the computer's. */
export function clockNow(now = new Date()): { hour: number; minute: number } {
  const [hour, minute] = (stored("qm.clockHour") ?? "").split(":").map((part) => Number.parseInt(part, 10));
  if (hour === undefined || Number.isNaN(hour)) return { hour: now.getHours(), minute: now.getMinutes() };
  return { hour, minute: minute || 0 };
}

/** The order that somebody left for the office; it is served once. */
export function takeCall(): string | null {
  const call = stored("qm.officeCall");
  if (call !== null) {
    localStorage.removeItem("qm.officeCall");
    read.delete("qm.officeCall");
  }
  return call;
}

/** How many times faster than real time the staff and all that waits go. */
export function staffSpeed(key = "qm.staffFast", fallback = 1): number {
  return Number(stored(key)) || fallback;
}

/** The weather that is set, else the one given. */
export function weatherNow(made: Weather): Weather {
  const set = stored("qm.weather");
  return WEATHERS.find((weather) => weather === set) ?? made;
}

/** Whether the system asks for reduced motion, now and later. */
export function motionSetting(): () => boolean {
  const reduced = matchMedia("(prefers-reduced-motion: reduce)");
  let asked = reduced.matches;
  // Asked in every frame, the page would work out its styles each time.
  reduced.addEventListener("change", ({ matches }) => {
    asked = matches;
  });
  return () => asked;
}
