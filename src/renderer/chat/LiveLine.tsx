import { useRef } from "react";
import type { AgentActivity } from "../../shared/agents";
import { spanLabel } from "../../shared/times";
import type { ChatViewProps } from "./props";
import { useClock } from "./useClock";

const VERB: Partial<Record<AgentActivity, string>> = {
  thinking: "is thinking",
  researching: "is reading",
  implementing: "is writing code",
  running: "is running a command",
  delegating: "is delegating",
  compacting: "is compacting the conversation",
};

/** While one of these lasts, the time counts the step and not the turn. */
const STEPS: ReadonlySet<AgentActivity> = new Set(["running", "implementing", "researching", "delegating"]);

interface LiveLineProps extends Pick<ChatViewProps, "agentName" | "activity" | "detail" | "visible"> {
  stopping: boolean;
  /** When the person began the turn; 0 when that isn't known yet. */
  since: number;
}

/** Says what the agent does, for as long as it stands. */
export function LiveLine({ agentName, activity, detail, stopping, since, visible }: LiveLineProps) {
  const now = useClock(visible);
  const began = useRef(now);
  const step = useRef({ key: "", at: 0 });
  const key = `${activity}|${detail ?? ""}`;
  if (step.current.key !== key) step.current = { key, at: Date.now() };
  const turn = since || began.current;
  const from = STEPS.has(activity) ? Math.max(step.current.at, turn) : turn;
  const sec = Math.max(0, Math.floor((now - from) / 1000));

  return (
    <div className="live">
      <span className="dots" aria-hidden="true">
        <i />
        <i />
        <i />
      </span>
      <span className="cut" role="status">
        {stopping ? `Stopping ${agentName}…` : `${agentName} ${VERB[activity] ?? VERB.thinking}`}
        {!stopping && detail && <span className="text-quiet detail"> · {detail}</span>}
      </span>
      {sec >= 1 && (
        <span className="text-quiet firm nums time" aria-hidden="true">
          {spanLabel(sec)}
        </span>
      )}
    </div>
  );
}
