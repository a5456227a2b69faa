import type { LimitView } from "./allowance";

interface LightsProps {
  /** In percent. */
  left: number;
  level: LimitView["level"];
  count: number;
}

/** How much of an allowance is left, as a strip of lights. */
export function Lights({ left, level, count }: LightsProps) {
  // The least shows, and only what is untouched is full.
  const on = left === 100 ? count : Math.min(count - 1, Math.ceil((left / 100) * count));
  return (
    <span className={`lights ${level}`} aria-hidden="true">
      {Array.from({ length: count }, (_, i) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a light is its place
        <i key={i} className={i < on ? "on" : ""} />
      ))}
    </span>
  );
}
