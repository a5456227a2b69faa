/*
 * Heads the board of allowances with a title and the age of the last reading; as long as no window
 * is known, a note stands in for the board and no age is told.
 */
import { ago } from "../../shared/times";
import { useLimits } from "../state/limits";
import { LimitBoard } from "./LimitBoard";

/** What is left now, and how old that is. */
export function LimitsNow({ title }: { title: string }) {
  const known = useLimits(({ windows }) => windows.length > 0);
  const readAt = useLimits((limits) => limits.readAt);
  return (
    <>
      <h3>
        {title} {known && readAt && <span className="faint">· read {ago(readAt, Date.now())}</span>}
      </h3>
      {known ? <LimitBoard /> : <p className="note">No program has told yet what is left.</p>}
    </>
  );
}
