import { useContext } from "react";
import { type FormAnswer, parseFormAnswer } from "../../shared/formAnswer";
import { pendingWords } from "../chat/pending";
import type { UserRow } from "../chat/row";
import { JumpButtons } from "../chat/rows/JumpButtons";
import { OutlineIcon } from "../ui/Icons";
import { AgentIdContext } from "../ui/links";
import { type AnswerWords, describeAnswer, textOf, withoutSecrets } from "./answer";
import { useForms } from "./forms";
import "./forms.css";

const byKeys = ({ context }: FormAnswer): AnswerWords => ({
  rows: Object.entries(context).map(([label, value]) => ({ label, value: textOf(value) })),
});

interface FormAnswerCardProps extends AnswerWords {
  /** As the agent got it. */
  raw?: string;
}

export function FormAnswerCard({ title = "Form", rows, raw }: FormAnswerCardProps) {
  return (
    <article className="form-answer" aria-label="Your answer to the form">
      <header>
        <OutlineIcon name="tick" size={12} />
        <b>{title}</b>
        <span className="tag">Answered</span>
      </header>
      {rows.length > 0 && (
        <dl>
          {rows.map(({ label, value }, i) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: two fields may have one name
            <div key={i}>
              <dt>{label}</dt>
              <dd>{value}</dd>
            </div>
          ))}
        </dl>
      )}
      {raw !== undefined && (
        <details>
          <summary>What the agent got</summary>
          <pre>{raw}</pre>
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
  const answer = parseFormAnswer(row.text);
  if (!answer) return null;
  const shown = surface ? withoutSecrets(surface, answer) : answer;
  const { title, rows } = surface
    ? describeAnswer(surface, answer.sourceComponentId, shown.context)
    : whole
      ? byKeys(answer)
      : { title: undefined, rows: [] };
  return (
    <div className={`msg user ${row.pending ? "pending" : ""}`} data-user-msg="" data-row={row.id}>
      <JumpButtons />
      {/* Only the form says what was hidden while it was typed, and it may stand further up. */}
      <FormAnswerCard title={title} rows={rows} raw={surface || whole ? shown.raw : undefined} />
      {row.pending && <p className="pending-line">{pendingWords(row)}</p>}
    </div>
  );
}
