/*
 * Shows how often and by whom a skill was used, above what it costs in tokens and on disk. The use
 * part needs a count above zero, while the token costs show for an unused skill too, and the disk
 * entry only once there is a size.
 */
import { sizeText } from "../../../shared/amounts";
import type { ListedItem } from "../../../shared/library/items";
import type { ItemUsage } from "../../../shared/library/uses";
import { ago } from "../../../shared/times";
import { counted } from "../../../shared/words";
import { times } from "../usage/UsageBits";
import { DayBars, Heads } from "./SkillBits";

/** How agents used a skill of late, and what it costs. */
export function SkillUseBox({ item, use }: { item: ListedItem; use?: ItemUsage }) {
  // A missing `use` and a count of 0 both read as not used. A `last` of 0 leaves the time out,
  // which would otherwise be reckoned from 1970.
  const { name, tokens, size } = item;
  // The 30 days are wording only: the counts arrive ready made, and nothing here cuts them to that
  // span.
  return (
    <section className="use-box" aria-label={`${name} in the last 30 days`}>
      <h4>Use, last 30 days</h4>
      {use && use.used > 0 ? (
        <div className="used">
          <div className="figures">
            <div>
              <strong>{times(use.used)}</strong>
              {use.last > 0 && <small>last {ago(use.last, Date.now())}</small>}
            </div>
          </div>
          <DayBars days={use.days} />
          <Heads who={use.who} max={7} />
          <span className="faint">
            {counted(use.who.length, "agent")} · {counted(use.projects.length, "project")}
          </span>
        </div>
      ) : (
        <p className="faint">Not used in the last 30 days.</p>
      )}
      <dl className="trio">
        <div title="What its name and description add to every Claude session">
          <dt>Every Claude session</dt>
          <dd>{tokens.description} tok</dd>
        </div>
        <div>
          <dt>When read</dt>
          <dd>{tokens.body} tok</dd>
        </div>
        {size && (
          <div>
            <dt>On disk</dt>
            <dd>{sizeText(size.bytes)}</dd>
          </div>
        )}
      </dl>
    </section>
  );
}
