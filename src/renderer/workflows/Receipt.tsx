import { type OfficeNoteCard, parseWorkflowMessage } from "../../shared/workflows/workflowMessage";
import { addToChat } from "../chat/ownItems";
import type { UserRow } from "../chat/row";
import { clockLabel } from "../ui/days";
import { OutlineIcon } from "../ui/Icons";
import type { IconName } from "../ui/icons";
import { qm } from "../ui/qm";
import "./receipt.css";

const ICON: Record<OfficeNoteCard["icon"], IconName> = {
  tick: "tick",
  run: "run",
  skip: "forward",
  cross: "cross",
  push: "arrow",
  back: "back",
};

/** Begins the ids of those that the agent was not told. */
const LOCAL = "receipt:";

const Tile = ({ tone, icon }: Pick<OfficeNoteCard, "tone" | "icon">) => (
  <span className={`centred tile ${tone}`}>
    <OutlineIcon name={ICON[icon]} size={12} />
  </span>
);

/** What the person decided of a task, with what the office told the agent for them: no message of their own. */
export function Receipt({ row: { id, text, at, pending } }: { row: UserRow }) {
  const card = parseWorkflowMessage(text);
  if (!card) return null;
  const { tone, icon, title, sub, told, next, nextWaits } = card;
  const local = id.startsWith(LOCAL);
  const name = [
    `${title}${sub ? `: ${sub}` : ""}`,
    ...(next ? [`Next: ${next}`] : []),
    local ? "The agent was not told" : "What the agent was told",
  ].join(". ");
  return (
    <div className={`receipt ${pending ? "pending" : ""}`} data-row={id}>
      <details>
        <summary className="lifts" aria-label={name}>
          <span className="across gap-s shrinks">
            <Tile tone={tone} icon={icon} />
            <b>{title}</b>
            {sub && <span className="text-muted cut">· {sub}</span>}
            {at !== undefined && <time className="text-muted firm nums">· {clockLabel(at)}</time>}
          </span>
          {next && (
            <span className="across gap-s shrinks">
              <Tile tone="go" icon="run" />
              <b>{next}</b>
              <span className="text-muted">· {nextWaits ? "starts when you press Run" : "starts now"}</span>
            </span>
          )}
        </summary>
        <div className="receipt-told">
          <b>{local ? "Not told to the agent" : "Told to the agent"}</b>
          <p>{local ? "Nothing was left of the workflow, so the agent was not woken." : told}</p>
        </div>
      </details>
    </div>
  );
}

export const isReceipt = (text: string): boolean => parseWorkflowMessage(text) !== undefined;

/** A task that ended with nothing left to do: the agent isn't woken to hear of it. */
export const hearReceipts = (): (() => void) =>
  qm.onReceipt((agentId, text, at) => addToChat(agentId, { kind: "user", id: `${LOCAL}${at}`, at, text }));
