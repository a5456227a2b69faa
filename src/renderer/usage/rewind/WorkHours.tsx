/*
 * Draws a grid of days by hours whose cells are coloured by the time worked in them, and tells the
 * exact time of one chosen cell. That cell is the single piece of state: the pointer and the arrow
 * keys both write it, the highlight and the tip read it. Shades are relative to the fullest cell
 * shown, so the same time may look different among other days.
 */
import { type KeyboardEvent, type PointerEvent, useState } from "react";
import { durationLabel, HOUR } from "../../../shared/times";
import { dayTitle } from "../chart/scale";

/**
 * A label sits in grid column `hour + 2`: columns count from 1 and the first holds the day's name,
 * so hour 6 goes to column 8.
 */
const LABELS = [0, 6, 12, 18];

/**
 * The two lists run in parallel: `hours[n]` belongs to `days[n]`, so a day without work still
 * needs its row.
 */
interface WorkHoursProps {
  /** Each day's midnight. */
  days: readonly number[];
  /** Time at work, by day and hour. */
  hours: readonly (readonly number[])[];
}

/** The least shows, too. */
const shade = (share: number) => `color-mix(in srgb, var(--data) ${Math.round(25 + 75 * share)}%, var(--panel-2))`;
/** "6 AM": a full hour, on a day when no clock changes. */
const clock = (hour: number) => new Date(2000, 0, 1, hour).toLocaleTimeString(undefined, { hour: "numeric" });

/** When agents worked: a row for each day, brighter where more was done. */
export function WorkHours({ days, hours }: WorkHoursProps) {
  const [at, setAt] = useState<{ day: number; hour: number }>();
  // A quarter of an hour is the least that counts as full. If 5 minutes are all there is, the
  // share is 5/15 and the shade 50%, not 100%. It also keeps the division from being by zero.
  const most = Math.max(HOUR / 4, ...hours.flat());
  const busiest = Array.from({ length: 24 }, (_, hour) => hours.reduce((sum, day) => sum + (day[hour] ?? 0), 0));
  // On a tie the earliest hour wins, and without any work this is 0.
  const top = busiest.indexOf(Math.max(...busiest));

  // One handler on the group serves all cells, as pointer events bubble. Dataset values are
  // strings, so "0" counts as present; over a day's name or a label both are missing and the
  // choice is cleared.
  const onPointerMove = ({ target }: PointerEvent) => {
    const { day, hour } = (target as HTMLElement).dataset;
    setAt(day && hour ? { day: Number(day), hour: Number(hour) } : undefined);
  };
  const onKeyDown = (event: KeyboardEvent) => {
    const [down, right] =
      { ArrowDown: [1, 0], ArrowUp: [-1, 0], ArrowRight: [0, 1], ArrowLeft: [0, -1] }[event.key] ?? [];
    // Other keys, such as Tab, keep what they do in the browser.
    if (down === undefined || right === undefined) return;
    event.preventDefault();
    // The first arrow key starts from the busiest hour of the first day and moves from there: with
    // 9 as the busiest, ArrowRight chooses 10.
    const { day, hour } = at ?? { day: 0, hour: top };
    setAt({
      day: Math.max(0, Math.min(days.length - 1, day + down)),
      hour: Math.max(0, Math.min(23, hour + right)),
    });
  };
  const byHand = {
    tabIndex: 0,
    onKeyDown,
    onPointerMove,
    onPointerLeave: () => setAt(undefined),
    onBlur: () => setAt(undefined),
  };
  return (
    <div
      className="work-hours exact-chart"
      role="group"
      aria-label={`When agents worked: mostly between ${clock(top)} and ${clock(top + 1)}`}
      {...byHand}
    >
      {days.map((day, n) => (
        <div key={day} className="note work-day">
          <span>{new Date(day).toLocaleDateString(undefined, { weekday: "short" })}</span>
          {hours[n]!.map((ms, hour) => (
            <i
              // biome-ignore lint/suspicious/noArrayIndexKey: an hour is its place
              key={hour}
              className={at?.day === n && at.hour === hour ? "at" : undefined}
              data-day={n}
              data-hour={hour}
              style={ms > 0 ? { background: shade(ms / most) } : undefined}
            />
          ))}
        </div>
      ))}
      <div className="note work-day labels" aria-hidden="true">
        <span />
        {LABELS.map((hour) => (
          <small key={hour} style={{ gridColumn: hour + 2 }}>
            {clock(hour)}
          </small>
        ))}
      </div>
      <div
        className="chart-tip"
        role="status"
        hidden={!at}
        style={at && { left: `${18 + (at.hour / 24) * 70}%`, bottom: `${100 - (at.day / 8) * 100 + 2}%` }}
      >
        {at && (
          <>
            <strong>
              {dayTitle(days[at.day]!)}, {clock(at.hour)} to {clock(at.hour + 1)}
            </strong>
            <span>
              {hours[at.day]![at.hour] ? `${durationLabel(hours[at.day]![at.hour]!)} at work` : "Nobody worked"}
            </span>
          </>
        )}
      </div>
    </div>
  );
}
