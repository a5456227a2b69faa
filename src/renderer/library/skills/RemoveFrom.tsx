import { type MouseEvent, useEffect, useRef, useState } from "react";
import { Button, DangerButton, SmallButton, Wrong } from "../../ui/Controls";
import { OutlineIcon } from "../../ui/Icons";
import type { IconName } from "../../ui/icons";
import { useAttempt } from "../../ui/useAttempt";
import "./remove.css";

interface ActionRowProps {
  icon: IconName;
  label: string;
  /** One line on what it does. */
  hint?: string;
  /** It destroys something, or keeps it. */
  tone?: "danger" | "keep";
  disabled?: boolean;
  onClick(event: MouseEvent<HTMLButtonElement>): void;
}

export const ActionRow = ({ icon, label, hint, tone, disabled, onClick }: ActionRowProps) => (
  <button type="button" className={`across action-row ${tone ?? ""}`} disabled={disabled} onClick={onClick}>
    <span className="centred icon">
      <OutlineIcon name={icon} size={16} />
    </span>
    <span className="stack words">
      <strong className="medium">{label}</strong>
      {hint && <small>{hint}</small>}
    </span>
  </button>
);

export interface RemoveOption extends Pick<ActionRowProps, "label" | "hint" | "tone"> {
  key: string;
  icon?: IconName;
}

/** What one of the actions would change. */
export interface RemovalAsk {
  lines: { text: string; note?: string }[];
  /** Places that stay as they are. */
  left?: string[];
  /** Makes the change, if the places still ask for just that. */
  commit(): Promise<unknown>;
}

interface RemoveFromProps {
  /** What is taken out. */
  name: string;
  options: readonly RemoveOption[];
  /** Looks afresh at every press. It fails with a sentence, also where there is nothing to do. */
  plan(key: string): Promise<RemovalAsk>;
  onDone(): void;
  /** Small buttons in one line. */
  inline?: boolean;
}

/** Takes something out of several places at once; first the person sees what would change. */
export function RemoveFrom({ name, options, plan, onDone, inline }: RemoveFromProps) {
  const [question, setQuestion] = useState<RemovalAsk>();
  const { busy, error: failure, setError: setFailure, attempt } = useAttempt();
  const box = useRef<HTMLDivElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: each question is to be seen, and why it failed
  useEffect(() => void box.current?.scrollIntoView({ block: "nearest" }), [question, failure]);

  const close = () => {
    setQuestion(undefined);
    setFailure("");
  };
  const ask = (key: string) =>
    attempt(async () => {
      setQuestion(undefined);
      setQuestion(await plan(key));
    });
  const commit = () =>
    attempt(async () => {
      await question!.commit();
      close();
      onDone();
    });

  return (
    <div className={inline ? "wraps" : ""}>
      {options.map(({ key, icon = "trash", label, hint, tone }) =>
        inline ? (
          <SmallButton key={key} disabled={busy} onClick={() => ask(key)}>
            <OutlineIcon name={icon} size={14} /> {label}
          </SmallButton>
        ) : (
          <ActionRow key={key} {...{ icon, label, hint, tone }} disabled={busy} onClick={() => ask(key)} />
        ),
      )}
      {failure && !question && <Wrong>{failure}</Wrong>}
      {question && (
        <div ref={box} className="stack box removal" role="alertdialog" aria-label={`Remove ${name}?`}>
          <strong>Remove {name} from these?</strong>
          <ul className="lines">
            {question.lines.map(({ text, note }, at) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: one file may have several lines, and they stand as they are
              <li key={at}>
                <code>{text}</code> {note && <small>{note}</small>}
              </li>
            ))}
          </ul>
          {question.left && question.left.length > 0 && (
            <p className="note">
              Left as they are, because something else of that name is there: <code>{question.left.join(", ")}</code>
            </p>
          )}
          <Wrong>{failure}</Wrong>
          <div className="choices">
            <DangerButton disabled={busy} onClick={commit}>
              Remove
            </DangerButton>
            <Button disabled={busy} onClick={close}>
              Cancel
            </Button>
          </div>
        </div>
      )}
    </div>
  );
}
