// Small figures of how something was used.
import type { PointerEvent } from "react";
import { counted } from "../../../shared/words";
import { PixelSprite } from "../../pixel/PixelImage";
import { whole } from "../../ui/device";
import "../bits.css";

const nameOf = (days: readonly number[]): string =>
  `${counted(
    days.reduce((sum, uses) => sum + uses, 0),
    "use",
  )} in ${counted(days.length, "day")}`;

function dayHint(days: readonly number[], at: number): string {
  const before = days.length - 1 - at;
  return `${before === 0 ? "today" : `${before} days ago`}: ${days[at]}`;
}

const SQUARE = 4;
const LEVELS = [0, 1, 2, 3] as const;

/** A square for each day. One picture for all of them: a long list has hundreds. */
export function DayStrip({ days }: { days: readonly number[] }) {
  const tell = ({ currentTarget, clientX }: PointerEvent<HTMLElement>) => {
    const { left, width } = currentTarget.getBoundingClientRect();
    const at = Math.floor(((clientX - left) / width) * days.length);
    currentTarget.dataset.hint = dayHint(days, Math.min(days.length - 1, Math.max(0, at)));
  };
  return (
    <span className="day-strip" role="img" aria-label={nameOf(days)} onPointerMove={tell}>
      <svg width={days.length * SQUARE - 1} height={10} aria-hidden="true">
        {LEVELS.map((level) => {
          const lit = days.flatMap((uses, at) => (Math.min(3, uses) === level ? `M${at * SQUARE} 0h3v10h-3z` : []));
          return lit.length > 0 && <path key={level} className={`level-${level}`} d={lit.join("")} />;
        })}
      </svg>
    </span>
  );
}

/** A bar for each day, the busiest 40 pixels high. */
export function DayBars({ days }: { days: readonly number[] }) {
  const most = Math.max(1, ...days);
  return (
    <div className="day-bars" role="img" aria-label={nameOf(days)}>
      {days.map((uses, at) => (
        <i
          // biome-ignore lint/suspicious/noArrayIndexKey: a day has nothing but its place
          key={at}
          className={uses > 0 ? "lit" : undefined}
          data-hint={dayHint(days, at)}
          style={{ height: uses > 0 ? Math.max(5, Math.round((uses / most) * 40)) : 2 }}
        />
      ))}
    </div>
  );
}

/** The agents that used something. */
export function Heads({ who, max = 4 }: { who: readonly { id: string; name: string }[]; max?: number }) {
  if (who.length === 0) return null;
  return (
    <span className="inline heads" role="img" aria-label={`Used by ${who.map(({ name }) => name).join(", ")}`}>
      {who.slice(0, max).map(({ id, name }) => (
        <span key={id} className="head" data-hint={name}>
          {/* biome-ignore lint/a11y/useValidAriaRole: its place in the office */}
          <PixelSprite name={id} role="senior" scale={whole(1.7)} />
        </span>
      ))}
      {who.length > max && <small className="smaller">+{who.length - max}</small>}
    </span>
  );
}
