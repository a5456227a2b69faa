/*
 * Draws the strip that asks about unsaved edits, either before they are thrown away or when the
 * file on disk no longer matches. It keeps no state: every button only calls a handler from the
 * props, so whoever renders it must act and take the question away. Saving over is offered for a
 * changed file and a vanished one alike, loading the other text only when there is one that is not
 * damaged.
 */
import { baseName } from "../../../shared/paths";
import { QuietButton, SmallButton, SmallDangerButton } from "../../ui/Controls";
import { isDamaged } from "./text";

/** What must be decided about a file with unsaved edits. */
export type Question =
  | { kind: "discard"; path: string }
  /** Someone else changed the file; without a text on disk it is gone. */
  | { kind: "moved"; path: string; onDisk?: string };

interface QuestionsProps {
  question: Question;
  onDiscard(): void;
  onSaveOver(): void;
  onTake(text: string): void;
  onKeep(): void;
}

/** Asks above the editor, which stays in sight. */
export function Questions({ question, onDiscard, onSaveOver, onTake, onKeep }: QuestionsProps) {
  const name = <b>{baseName(question.path)}</b>;
  // Compared with undefined further down, never by truthiness: a file that was emptied has the
  // text "" and counts as changed, not as gone.
  const onDisk = question.kind === "moved" ? question.onDisk : undefined;
  return (
    <div className="ruled across file-question" role="alert">
      {question.kind === "discard" && (
        <>
          <p>Discard unsaved changes to {name}?</p>
          <SmallDangerButton onClick={onDiscard}>Discard</SmallDangerButton>
        </>
      )}
      {question.kind === "moved" && (
        <>
          <p>
            {name} {onDisk === undefined ? "is not there any more" : "changed on disk"} since you opened it. Save over
            it?
          </p>
          <SmallDangerButton onClick={onSaveOver}>Save mine</SmallDangerButton>
          {onDisk !== undefined && !isDamaged(onDisk) && (
            <SmallButton title="Replaces your edits; undo brings them back" onClick={() => onTake(onDisk)}>
              Load the other
            </SmallButton>
          )}
        </>
      )}
      <QuietButton onClick={onKeep}>Keep editing</QuietButton>
    </div>
  );
}
