/*
 * Shows which tasks a note would become before any is made. The plan is worked out at each render
 * from the text and the board's lists, so it follows what the person writes. The footer gets only
 * the plan's length, keeps the choice of agent and hands that to onMake. The plan itself isn't
 * passed on: the making is the caller's.
 */
import { useRef, useState } from "react";
import type { NoteAgent } from "../../shared/notes/notes";
import { notePlan } from "../../shared/notes/plan";
import { INBOX } from "../../shared/todos/lists";
import { counted } from "../../shared/words";
import { CodeWords } from "../ui/CodeWords";
import { Button, MainButton } from "../ui/Controls";
import { useEsc } from "../ui/popups";
import { useAttempt } from "../ui/useAttempt";
import { AgentChoice } from "./AgentChoice";

const TITLE = "Make tasks from this note";

/**
 * The count is left out because the panel takes it from its own plan.
 */
interface MakePanelProps extends Omit<MakeFooterProps, "count"> {
  text: string;
  /** The lists of the project's board. */
  lists: readonly string[];
}

/** Which tasks the note would make. */
export function MakePanel({ text, lists, ...footer }: MakePanelProps) {
  const plan = notePlan(text, lists);
  const panel = useRef<HTMLDivElement>(null);
  useEsc(panel, footer.onCancel);
  return (
    <div ref={panel} className="stack notes-side" role="dialog" aria-label={TITLE}>
      <h2>{TITLE}</h2>
      {plan.length === 0 ? (
        <p className="notes-none">
          Nothing to make: write a checklist (<code>- [ ] a thing</code>), and indent a line to make it a subtask. Lines
          that are tasks already are left out.
        </p>
      ) : (
        <ul className="notes-plan">
          {plan.map(({ line, title, parent, parentTodo, list = INBOX }) => {
            // Either kind of parent makes it a subtask. The test is against undefined, so that a
            // parent of 0 counts as well. A subtask's tag names no list; for the others a missing
            // list reads as the inbox.
            const isPart = parent !== undefined || parentTodo !== undefined;
            return (
              <li key={line} className={isPart ? "part" : ""}>
                <span className="grow">
                  <CodeWords text={title} />
                </span>
                <span className="tag">{isPart ? "subtask" : list}</span>
              </li>
            );
          })}
        </ul>
      )}
      <MakeFooter {...footer} count={plan.length} />
    </div>
  );
}

interface MakeFooterProps {
  agents: readonly NoteAgent[];
  /** How many tasks there are to make. */
  count: number;
  onCancel(): void;
  /** With the agent that gets them; empty for nobody. */
  onMake(agentId: string): Promise<void>;
}

/**
 * The choice of agent appears only when there is both somebody to choose and something to give.
 * With a count of 0 the button is off too, so onMake isn't called for an empty plan.
 */
function MakeFooter({ agents, count, onCancel, onMake }: MakeFooterProps) {
  // Starts with nobody, so the tasks are given to an agent only if the person picks one.
  const [agent, setAgent] = useState("");
  const { busy, attempt } = useAttempt();
  return (
    <div className="stack notes-side-foot">
      {agents.length > 0 && count > 0 && (
        <div className="labelled">
          <span className="name">Then give the tasks to</span>
          <AgentChoice label="Give to" nobody="Nobody yet" agents={agents} value={agent} onChange={setAgent} />
        </div>
      )}
      <div className="choices">
        <Button onClick={onCancel}>Cancel</Button>
        <MainButton disabled={busy || count === 0} onClick={() => void attempt(() => onMake(agent))}>
          Make {counted(count, "task")}
        </MainButton>
      </div>
    </div>
  );
}
