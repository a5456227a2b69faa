import { type ReactNode, useState } from "react";
import type { SubagentInfo } from "../../../../shared/chat";
import { type SubagentState, workedFor } from "../../../../shared/subagents";
import { elapsedLabel } from "../../../../shared/times";
import { LateMarkdown } from "../../../text/markdown/LateMarkdown";
import { QuietButton } from "../../../ui/Controls";
import "./delegation.css";

export const StateDot = ({ state }: { state: SubagentState }) => <span className={`dot sub-dot ${state}`} />;

/** A piece for each, in its state's colour. */
export const StateBar = ({ states }: { states: readonly SubagentState[] }) => (
  <div className="sub-bar" aria-hidden="true">
    {states.map((state, i) => (
      // biome-ignore lint/suspicious/noArrayIndexKey: they keep their order
      <i key={i} className={state} />
    ))}
  </div>
);

interface Part {
  /** Absent while the program hasn't written anything of it, and once its record is gone. */
  info?: SubagentInfo;
  now: number;
}

/** When it called something, from its start to now or to its end. */
export function Timeline({ info, now }: Part) {
  if (!info) return <span className="ruled sub-time" aria-hidden="true" />;
  const { startedAt, updatedAt, calls } = info;
  const span = Math.max(1, workedFor(info, now) ?? updatedAt - startedAt);
  const places = new Set(calls.map(({ at }) => Math.min(99, Math.round(((at - startedAt) / span) * 100))));
  return (
    <span className="ruled sub-time" aria-hidden="true">
      {[...places].map((place) => (
        <i key={place} style={{ left: `${place}%` }} />
      ))}
    </span>
  );
}

interface TrailProps extends Part {
  state: SubagentState;
  /** What is known of its answer without a record. */
  said?: string;
  agentId: string;
}

/** What it called and what it answered. */
function Trail({ info, state, said, agentId }: TrailProps) {
  const answer = info?.result || said;
  return (
    <div className="spaced gap-s shrinks sub-trail">
      {!info && state === "waiting" && <p className="text-quiet">Not started yet.</p>}
      {info && info.calls.length === 0 && <p className="text-quiet">No calls yet.</p>}
      {info && info.calls.length > 0 && (
        <ol>
          {info.calls.map(({ at, name, detail }, i) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: calls are only added
            <li key={i}>
              <time className="note">{elapsedLabel(at - info.startedAt)}</time>
              <span className="cut">
                <b className="text-plain medium">{name}</b> {detail}
              </span>
            </li>
          ))}
        </ol>
      )}
      {answer && <LateMarkdown text={answer} agentId={agentId} />}
      {!answer && state === "stopped" && <p className="text-quiet">It stopped without giving an answer.</p>}
      {!answer && state === "working" && <p className="text-quiet">No answer yet.</p>}
    </div>
  );
}

interface SubagentRowProps extends TrailProps {
  type: string;
  description: string;
  /** How deep it stands below the others. */
  level?: number;
  /** What it waits for from the person, in a word. */
  ask?: string;
  /** Shown under the opened row. */
  actions?: ReactNode;
  /** What a click does instead of opening the row in place. */
  onOpen?(): void;
}

function nowLine({ info, state, ask }: SubagentRowProps): string {
  if (ask) return `needs you: ${ask}`;
  const last = state === "working" && info?.calls.at(-1);
  return last ? `${last.name} ${last.detail}`.trim() : state;
}

/** One subagent: what it does, how far it has got, and opened, its calls and its answer. */
export function SubagentRowView(props: SubagentRowProps) {
  const { info, state, now, level = 0, ask, actions, onOpen } = props;
  const [open, setOpen] = useState(false);
  const toggle = () => setOpen(!open);
  const worked = info && workedFor(info, now);
  return (
    <div className={`shrinks sub ${state}`} data-needs-you={ask && ""} style={{ marginLeft: level * 18 }}>
      <div className="across sub-line">
        <button
          type="button"
          className="grow lifts across sub-main"
          title={onOpen && "Open its conversation in the panel beside the chat"}
          aria-expanded={onOpen ? undefined : open}
          onClick={onOpen ?? toggle}
        >
          <StateDot state={state} />
          <span className="grow sub-what">
            <span className="cut">
              <b>{info?.type ?? props.type}</b> {props.description}
            </span>
            <span className="sub-now">
              <small className="cut">{nowLine(props)}</small>
              {info?.background && (
                <span className="tag" title="Runs in the background: the main agent carries on while it works">
                  background
                </span>
              )}
            </span>
          </span>
          <Timeline info={info} now={now} />
          <small className="sub-took">{worked === undefined ? "–" : elapsedLabel(worked)}</small>
        </button>
        {onOpen && (
          <QuietButton title="Show its calls and its answer here" aria-expanded={open} onClick={toggle}>
            {open ? "Less" : "Details"}
          </QuietButton>
        )}
      </div>
      {open && (
        <div className="spaced sub-more">
          <Trail {...props} />
          {actions && <div className="choices">{actions}</div>}
        </div>
      )}
    </div>
  );
}
