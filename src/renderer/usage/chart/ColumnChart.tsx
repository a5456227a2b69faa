/*
 * Draws stacked columns in an SVG at the exact pixel size of its box, with a tip for one chosen
 * column. useSize measures the box; from that size, the axis lines and the column sums come the
 * scale `y` and the column width `step`, on which drawing, pointer and tip all rest. The pointer
 * and the keys both set `at`, the index of the chosen column, and Figures words it. The SVG is
 * hidden from screen readers, which get the group's label and the tip instead.
 */
import { type KeyboardEvent, type PointerEvent, useLayoutEffect, useRef, useState } from "react";
import { onResize } from "../../ui/together";
import { type Column, linesFor } from "./scale";
import "./chart.css";

export interface Series {
  /**
   * Tells series apart in lists, as names may repeat.
   */
  key: string;
  /** Two may have the same. */
  name: string;
  hue: string;
  /** One for each column. */
  values: readonly (number | null)[];
}

interface ColumnChartProps {
  /** Tells its result. */
  label: string;
  /**
   * Matched to the values of each series by index, so both must have the same length and order.
   */
  columns: readonly Column[];
  /** Stand on each other, the first at the bottom. */
  series: readonly Series[];
  /** As in the tip; on the axis a shorter one may do. */
  format(value: number): string;
  /**
   * Falls back to `format` when absent.
   */
  axis?(value: number): string;
  /** The least that the axis tells apart. */
  finest?: number;
  /** The axis ends there, whatever the values are. */
  top?: number;
}

/**
 * Pixels below the ground line, kept for the words under the columns.
 */
const LABELS = 24;
/**
 * Pixels above the highest line, which leave room for half of its text.
 */
const ABOVE = 8;
/**
 * The width the tip is taken to have when it is kept within the chart.
 */
const TIP = 180;
/**
 * In columns narrower than this, the last word ends at the right edge instead of being centred.
 */
const WORD = 40;

function useSize<E extends HTMLElement>() {
  const element = useRef<E>(null);
  const [size, setSize] = useState({ width: 0, height: 0 });
  // A layout effect runs before the browser paints, so the size of 0 from the first render isn't
  // seen.
  useLayoutEffect(() => {
    const measure = () => {
      const { width, height } = element.current!.getBoundingClientRect();
      // Rounded down, so the SVG is never wider than its box.
      setSize({ width: Math.floor(width), height: Math.round(height) });
    };
    measure();
    // What onResize gives back serves as the effect's cleanup.
    return onResize(measure, element.current!);
  }, []);
  return [element, size] as const;
}

interface TipProps extends Pick<ColumnChartProps, "series" | "format"> {
  column: Column;
  n: number;
}

function Figures({ column, n, series, format }: TipProps) {
  // Leaves out null and 0 alike: the tip lists what has a part in the column.
  const own = series.filter(({ values }) => values[n]);
  const sum = own.reduce((all, { values }) => all + values[n]!, 0);
  // Tells a true 0 from no value. With null and 0 in two series the tip says format(0); with null
  // in both it says "no reading".
  const known = series.some(({ values }) => values[n] !== null);
  return (
    <>
      <strong>
        {column.title} · {known ? format(sum) : "no reading"}
      </strong>
      {series.length > 1 &&
        own.map(({ key, name, hue, values }) => (
          <span key={key}>
            <i className="swatch" style={{ background: hue }} />
            <span className="cut">{name}</span>
            <span className="num">{format(values[n]!)}</span>
          </span>
        ))}
    </>
  );
}

/** Columns by day or week, as high as the style sheet says. The pointer and the arrow keys show the exact figures of each. */
export function ColumnChart(props: ColumnChartProps) {
  const { label, columns, series, format, axis = format } = props;
  const [box, { width, height }] = useSize<HTMLDivElement>();
  const [at, setAt] = useState<number>();

  // The full height of each column, with null as 0. The axis and the tip's place come from it.
  const sums = columns.map((_, n) => series.reduce((all, { values }) => all + (values[n] ?? 0), 0));
  // A fixed top of 100 gives lines at 0, 50 and 100. Otherwise linesFor rounds up from the highest
  // sum, and the added 0 keeps Math.max from giving -Infinity without columns.
  const lines = props.top === undefined ? linesFor(Math.max(...sums, 0), props.finest) : [0, props.top / 2, props.top];
  // Without any value the only line is 0, and `y` would divide by it.
  const top = lines.at(-1) || 1;
  // Room for the longest axis text, at a rough 6.5 pixels a character: "$1,000" has six, so the
  // columns begin at 49.
  const left = 10 + 6.5 * Math.max(...lines.map((line) => axis(line).length));
  const floor = height - LABELS;
  // SVG counts downwards, so larger values give smaller results. At a height of 232 the floor is
  // 208: value 0 lies at 208, half of top at 108, top itself at 8.
  const y = (value: number) => floor - (value / top) * (floor - ABOVE);
  // Held at 0 while the width isn't measured yet, since rects can't have negative widths.
  const step = Math.max(0, width - left) / columns.length;
  // A fifth of narrow columns, 2 pixels at a step of 10, and 4 pixels from a step of 20 on.
  const gap = Math.min(4, step * 0.2);
  /** A narrow column's word would stand out at the right. */
  const endsThere = (n: number) => n === columns.length - 1 && step < WORD;
  const middle = (n: number) => left + (n + 0.5) * step;

  const onPointerMove = (event: PointerEvent) => {
    const x = event.clientX - box.current!.getBoundingClientRect().left;
    // With left 40 and step 20, a pointer at x 95 is in column 2. Over the axis texts n is
    // negative, which clears the choice.
    const n = Math.floor((x - left) / step);
    setAt(n >= 0 && n < columns.length ? n : undefined);
  };
  const onKeyDown = (event: KeyboardEvent) => {
    const last = columns.length - 1;
    // With nothing chosen the keys start from the last column, so ArrowLeft goes to the one before
    // it.
    const from = at ?? last;
    const to = { ArrowLeft: Math.max(0, from - 1), ArrowRight: Math.min(last, from + 1), Home: 0, End: last }[
      event.key
    ];
    // Other keys, such as Tab, keep what they do in the browser.
    if (to === undefined) return;
    event.preventDefault();
    setAt(to);
  };
  // Also undefined when `at` points past columns that have become fewer, which hides the tip.
  const shown = at === undefined ? undefined : columns[at];
  /** One stop of the keyboard; the arrows go from column to column. */
  const byHand = {
    tabIndex: 0,
    onKeyDown,
    // Focus that comes from a click doesn't count as :focus-visible here, so the column under the
    // pointer stays chosen.
    onFocus: () => box.current!.matches(":focus-visible") && setAt(columns.length - 1),
    onBlur: () => setAt(undefined),
    onPointerMove,
    onPointerLeave: () => setAt(undefined),
  };

  return (
    <div ref={box} className="exact-chart" role="group" aria-label={label} {...byHand}>
      <svg width={width} height={height} aria-hidden="true">
        {lines.map((line) => (
          <g key={line}>
            <line x1={left} x2={width} y1={y(line)} y2={y(line)} />
            <text x={0} y={y(line) + 4}>
              {axis(line)}
            </text>
          </g>
        ))}
        {columns.map((column, n) => {
          // The running sum of what is already stacked in this column. It must grow in the order
          // of the series, as each rect starts where the one before ended.
          let below = 0;
          return (
            <g key={column.at} className={n === at ? "at" : undefined}>
              {series.map(({ key, hue, values }) => {
                const value = values[n] ?? 0;
                // Takes no room in the stack and draws no rect, so the least height of 1 pixel is
                // for real values.
                if (value <= 0) return null;
                const [from, to] = [y(below), y(below + value)];
                below += value;
                // A thin line of the ground parts what stands on each other; the least shows, too.
                const tall = Math.max(1, from - to - (series.length > 1 ? 1 : 0));
                return (
                  <rect
                    key={key}
                    x={left + n * step + gap / 2}
                    y={from - tall}
                    width={Math.max(1, step - gap)}
                    height={tall}
                    fill={hue}
                  />
                );
              })}
              {column.label && (
                <text x={endsThere(n) ? width : middle(n)} y={height - 6} textAnchor={endsThere(n) ? "end" : "middle"}>
                  {column.label}
                </text>
              )}
            </g>
          );
        })}
      </svg>
      <div
        className="chart-tip"
        role="status"
        hidden={!shown}
        style={
          shown && {
            left: Math.max(TIP / 2, Math.min(width - TIP / 2, middle(at!))),
            bottom: height - y(sums[at!]!) + 6,
          }
        }
      >
        {shown && <Figures column={shown} n={at!} series={series} format={format} />}
      </div>
    </div>
  );
}

/** What the hues of a chart stand for. */
export const ChartKey = ({ series }: { series: readonly Omit<Series, "values">[] }) => (
  <span className="wraps chart-key">
    {series.map(({ key, name, hue }) => (
      <span className="inline" key={key}>
        <i className="swatch" style={{ background: hue }} />
        <span className="cut">{name}</span>
      </span>
    ))}
  </span>
);
