// How the pages about use are built: groups of lines, the most used first.

import type { ReactNode } from "react";
import { grouped } from "../../../shared/amounts";
import { MainButton } from "../../ui/Controls";
import "./usage.css";

interface UsageGroupProps {
  label: string;
  title?: string;
  children: ReactNode;
}

export const UsageGroup = ({ label, title = label, children }: UsageGroupProps) => (
  <section role="group" aria-label={label}>
    <h4>{title}</h4>
    {children}
  </section>
);

const SHORTEST = 4;

interface UsageLineProps {
  name: string;
  /** Under the pointer, in place of the name. */
  hint?: string;
  /** Small words under the name. */
  about: ReactNode;
  /** Its place among the others, from 1; null for none. */
  rank?: number | null;
  /** Of the spine before the name. */
  colour?: string;
  /** A figure before the name. */
  head?: ReactNode;
  /** How often, of the most there is. */
  bar?: { n: number; most: number };
  /** Buttons, or a number. */
  end: ReactNode;
}

/** One used, or unused, thing; or who used it. */
export const UsageLine = ({ name, hint = name, about, rank, colour, head, bar, end }: UsageLineProps) => (
  <div className="across usage-line">
    {rank !== undefined && (
      <span className={`rank num ${rank === 1 ? "first" : ""}`}>{rank === null ? "—" : `#${rank}`}</span>
    )}
    {colour && <span className="spine" style={{ background: colour }} />}
    {head}
    <span className="grow stack words">
      <strong className="cut" title={hint}>
        {name}
      </strong>
      <small>{typeof about === "string" ? <span className="cut">{about}</span> : about}</small>
    </span>
    {bar && (
      <span className="track">
        <i style={{ width: `${Math.max(SHORTEST, Math.round((bar.n / bar.most) * 100))}%` }} />
      </span>
    )}
    {end}
  </div>
);

/** A count as every list of the library writes it: "1,234×". */
export const times = (n: number): string => `${grouped(n)}×`;

/** How often; `of` names what was used, for who hears the number alone. */
export const Times = ({ n, of }: { n: number; of: string }) => (
  <span className="times num" role="img" aria-label={`${of} ${n} times`}>
    {times(n)}
  </span>
);

interface DustProps {
  count: number;
  /** What that brings. */
  gain: string;
  busy: boolean;
  onClear(): void;
}

/** Turns off for Claude, at one press, all that nobody used. */
export const Dust = ({ count, gain, busy, onClear }: DustProps) => (
  <div className="across box dust">
    <p>
      Turn off {count === 1 ? "it" : `all ${count}`} for Claude{gain} Each can be turned back on.
    </p>
    <MainButton disabled={busy} onClick={onClear}>
      Clear the dust
    </MainButton>
  </div>
);

interface BarsProps {
  /** The largest first. */
  rows: readonly { name: string; n: number; hint?: string }[];
}

/** Where it was used how often, side by side. */
export function Bars({ rows }: BarsProps) {
  if (rows.length === 0) return <p className="faint">Not used in the last 30 days.</p>;
  return (
    <ul className="used-in">
      {rows.map(({ name, n, hint = name }) => (
        <li key={hint}>
          <span className="cut" title={hint}>
            {name}
          </span>
          <span className="track">
            <i style={{ width: `${Math.max(6, Math.round((n / rows[0]!.n) * 100))}%` }} />
          </span>
          <span className="num">{times(n)}</span>
        </li>
      ))}
    </ul>
  );
}
