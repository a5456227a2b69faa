import type { MouseEvent, ReactNode } from "react";
import { COMMENT_MAX } from "../../../shared/workflows/texts";
import { CardKey } from "../../prompts/CardKey";
import { useCardKeys } from "../../prompts/useCardKeys";
import { useReadFirst } from "../../prompts/useReadFirst";
import { Wrong } from "../../ui/Controls";
import { IconButton } from "../../ui/Icons";
import { commentOn, useDraft, useFold } from "./drafts";
import { isTooLong, NoteField, NoteOpener } from "./NoteField";
import { useAnswer } from "./useAnswer";

/** The words of a text without its marks, for one line; names like `cart_total` stay whole. */
export const gistOf = (text = ""): string =>
  text
    .replace(/[`*#>]|(?<![a-z\d])_+|_+(?![a-z\d])/gi, "")
    .replace(/\s+/g, " ")
    .trim();

interface FoldButtonProps {
  folded: boolean;
  open: string;
  close: string;
  closeTip: string;
  onFold(folded: boolean): void;
}

export const FoldButton = ({ folded, open, close, closeTip, onFold }: FoldButtonProps) => (
  <IconButton
    icon="chevron"
    className={`small fold ${folded ? "" : "up"}`}
    label={folded ? open : close}
    tip={folded ? open : closeTip}
    expanded={!folded}
    onClick={() => onFold(!folded)}
  />
);

export interface GateAnswer {
  words: string;
  tip?: string;
  /** Something has to be filled in before. */
  off?: boolean;
  /** What the engine is asked for. */
  send?(): Promise<unknown>;
  /** What the button does on the card instead. */
  turn?(event: MouseEvent): void;
}

/** What every card is given: it is about a task of that agent. */
export interface GateProps {
  /** What was written and folded is kept under it. */
  id: string;
  /** Changes when the same card asks anew. */
  about: string;
  agentName: string;
}

interface GateCardProps extends Pick<GateProps, "id" | "about"> {
  label: string;
  tag: string;
  /** Something went wrong or changed. */
  warning?: boolean;
  title: string;
  /** Its one line when it is folded. */
  gist: string;
  /** The first is the main one; each takes the comment along, when there is one. */
  answers(comment: string | undefined): (GateAnswer | false)[];
  children: ReactNode;
  /** A field that is being written in: the card can't fold, and takes no comment. */
  note?: ReactNode;
  /** What went wrong before anything was answered. */
  failure?: string;
  commentable?: boolean;
  /** What came after the card stood already, and has to be read before an answer. */
  late?: string;
}

/** The frame of the cards that ask about a step. The text scrolls, the answers stay in sight. */
export function GateCard(props: GateCardProps) {
  const { id, about, label, tag, warning, title, gist, answers, children, note, commentable } = props;
  const cardKeys = useCardKeys(`${about} ${props.late}`);
  const readFirst = useReadFirst(props.late ?? "", cardKeys.ref);
  const [folded, fold] = useFold(id);
  const [{ comment, commenting }, change] = useDraft(commentOn(id), about);
  const words = comment.trim();
  const isLine = folded && !note && !words;
  const { busy, error = props.failure, send } = useAnswer(id);
  const takesComment = !isLine && commentable && !note;
  const buttons = (
    <div className="answers">
      {answers(words || undefined)
        .filter((answer) => answer !== false)
        .map((answer, at) => (
          <button
            key={answer.words}
            type="button"
            className={at === 0 ? "btn primary" : "btn"}
            title={answer.tip}
            disabled={busy || answer.off || (answer.send && isTooLong(words, COMMENT_MAX))}
            onClick={(event) => (answer.send ? send(answer.send) : answer.turn?.(event))}
          >
            {answer.words}
          </button>
        ))}
      {takesComment && !commenting && <NoteOpener words="Add a comment" onOpen={() => change({ commenting: true })} />}
    </div>
  );
  return (
    <section className={`stack gate ${isLine ? "folded" : ""}`} aria-label={label} {...cardKeys} {...readFirst}>
      <header>
        <span className={`pill ${warning ? "bad" : "ask"}`}>{tag}</span>
        <strong className={isLine ? "cut" : "grow"}>{title}</strong>
        {isLine && (
          <span className="grow text-s text-muted gist" title={gist}>
            <span className="cut">{gist}</span>
          </span>
        )}
        {isLine && buttons}
        <CardKey />
        <FoldButton
          folded={isLine}
          open="Open the card"
          close="Fold the card to one line"
          closeTip="Fold to one line, keep the buttons"
          onFold={() => fold(!folded)}
        />
      </header>
      {!isLine && <div className="read fade-below">{children}</div>}
      {note}
      {takesComment && commenting && (
        <NoteField
          label="Comment for the agent (optional)"
          rows={2}
          max={COMMENT_MAX}
          placeholder="Anything you want it to know with your answer"
          value={comment}
          onChange={(text) => change({ comment: text })}
        />
      )}
      <Wrong>{error}</Wrong>
      {!isLine && buttons}
    </section>
  );
}
