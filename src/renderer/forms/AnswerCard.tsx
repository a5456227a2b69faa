/*
 * Shows the message with which a person answered a form as a card of labels and values, with the
 * raw answer folded away below. Both the card and the copied text go through readAnswer, which
 * parses the message and, given the form's surface, hides secrets and looks up labels. AnswerCard
 * gets the surface from the forms store by agent and row.
 */
import { useContext } from "react";
import { parseFormAnswer } from "../../shared/formAnswer";
import { showUnseen } from "../../shared/unseen";
import { pendingWords } from "../chat/pending";
import type { UserRow } from "../chat/row";
import { JumpButtons } from "../chat/rows/JumpButtons";
import { OutlineIcon } from "../ui/Icons";
import { AgentIdContext } from "../ui/links";
import { type AnswerWords, describeAnswer, textOf, withoutSecrets } from "./answer";
import { useForms } from "./forms";
import type { A2uiSurface } from "./surface";
import "./forms.css";

interface FormAnswerCardProps extends AnswerWords {
  /** As the agent got it. */
  raw?: string;
}

/** Only the form says what was hidden while it was typed. While it may stand further up, nothing is shown. */
function readAnswer({ text }: UserRow, surface: A2uiSurface | undefined, whole: boolean): FormAnswerCardProps {
  const answer = parseFormAnswer(text);
  // The empty rows still make a card, with the title "Form" and neither values nor raw text.
  if (!answer || !(surface || whole)) return { rows: [] };
  const { sourceComponentId, context, raw } = surface ? withoutSecrets(surface, answer) : answer;
  if (surface) return { ...describeAnswer(surface, sourceComponentId, context), raw };
  // With the whole conversation read and no form found, the keys of the answer have to serve as
  // labels.
  return { rows: Object.entries(context).map(([label, value]) => ({ label, value: textOf(value) })), raw };
}

/** The answer for a copy of the conversation. */
export function copiedAnswer(row: UserRow): string {
  // There is no agent id at hand here, so the chats of all agents are searched for the row.
  const chat = Object.values(useForms.getState().chats).find(({ answered }) => answered.has(row.id));
  // Passing false for whole means that without a known form only the title is copied, even where
  // the card would show the keys and values.
  const { title = "Form", rows } = readAnswer(row, chat?.answered.get(row.id), false);
  return [title, ...rows.map(({ label, value }) => `- ${label}: ${value}`)].join("\n");
}

function FormAnswerCard({ title = "Form", rows, raw }: FormAnswerCardProps) {
  return (
    <article className="form-answer" aria-label="Your answer to the form">
      <header>
        <OutlineIcon name="tick" size={12} />
        <b>{showUnseen(title)}</b>
        <span className="tag">Answered</span>
      </header>
      {rows.length > 0 && (
        <dl>
          {rows.map(({ label, value }, i) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: two fields may have one name
            <div key={i}>
              <dt>{showUnseen(label)}</dt>
              <dd>{showUnseen(value)}</dd>
            </div>
          ))}
        </dl>
      )}
      {raw !== undefined && (
        <details>
          <summary>What the agent got</summary>
          <pre>{showUnseen(raw)}</pre>
        </details>
      )}
    </article>
  );
}

/** The person's message that answers a form. */
export function AnswerCard({ row }: { row: UserRow }) {
  const agentId = useContext(AgentIdContext);
  const surface = useForms(({ chats }) => chats[agentId]?.answered.get(row.id));
  const whole = useForms(({ chats }) => chats[agentId]?.whole) ?? false;
  return (
    <div className={`msg user ${row.pending ? "pending" : ""}`} data-user-msg="" data-row={row.id}>
      <JumpButtons />
      <FormAnswerCard {...readAnswer(row, surface, whole)} />
      {row.pending && <p className="wraps note pending-line">{pendingWords(row)}</p>}
    </div>
  );
}
