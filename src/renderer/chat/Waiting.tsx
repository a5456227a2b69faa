/*
 * Shows what an agent waits for from the person, and a side question with its answer.
 * `useClosedNeed` remembers which need was closed, and its pair fits the `closed` and `onClose`
 * props of `NeedBox`. `NeedBox` draws either one line with a Show button or the full panel, whose
 * progress text comes back up into the header. `SideQuestion` stands apart and keeps no state.
 */
import { useEffect, useState } from "react";
import type { BtwOverlay } from "../../shared/events";
import { CardKey } from "../prompts/CardKey";
import { NeedPanel } from "../prompts/NeedPanel";
import { type Need, type NeedActions, needKey, needTitle, needWord } from "../state/needs";
import { SmallButton } from "../ui/Controls";
import { IconButton } from "../ui/Icons";
import { Markdown } from "./cards";

/** Whether the person closed what the agent waits for, and the way to close and show it. */
export function useClosedNeed(need: Need | undefined): [closed: boolean, close: (closed: boolean) => void] {
  // Keeps the closed need's JSON text and not a flag, so a need with any other content shows open
  // at once.
  const [closed, setClosed] = useState("");
  const text = need ? JSON.stringify(need) : "";
  // The same question asked once more is another one.
  useEffect(() => {
    // Empty text means nothing waits. Forgetting the closed text in that gap is what lets an
    // identical need open again.
    if (!text) setClosed("");
  }, [text]);
  // With no need and nothing closed both sides are "", so this also says closed when nothing
  // waits. Storing "" reopens, since no need's JSON is empty.
  return [text === closed, (close) => setClosed(close ? text : "")];
}

interface NeedBoxProps {
  agentName: string;
  need: Need;
  more: number;
  actions: NeedActions;
  closed: boolean;
  /** It has to be known whether all of it has room. */
  whole: boolean;
  onClose(closed: boolean): void;
  onTerminal?(): void;
}

/** What the agent waits for: a panel, or once closed a line that brings it back. */
export function NeedBox({ agentName, need, more, actions, closed, whole, onClose, onTerminal }: NeedBoxProps) {
  // Stands before the early return because hooks must run in the same order on every render.
  // Closing unmounts `NeedPanel`, but this text stays.
  const [progress, setProgress] = useState("");
  if (closed) {
    return (
      <div className="across chat-banner ask" role="status">
        <span className="grow">
          {agentName} is waiting for you · {needWord(need)}
        </span>
        <SmallButton onClick={() => onClose(false)}>Show</SmallButton>
      </div>
    );
  }
  // The key on `NeedPanel` gives a need with another key a fresh panel, without the state of the
  // one before.
  return (
    <section className={`stack inline-need dialog kind-${need.kind}`} aria-label={`${agentName} is waiting for you`}>
      <header>
        <span className="dot" />
        <b>{agentName}</b>
        <span className="pill as-words ask">{needTitle(need)}</span>
        {need.kind === "question" && progress && <span className="note as-words">{progress}</span>}
        <span className="grow" />
        <CardKey />
        {more > 0 && <span className="pill ask">+{more} waiting</span>}
        <IconButton
          icon="cross"
          className="small"
          label="Close (Esc)"
          tip="the agent keeps waiting"
          onClick={() => onClose(true)}
        />
      </header>
      <NeedPanel
        key={needKey(need)}
        need={need}
        actions={actions}
        whole={whole}
        onFinishInTerminal={onTerminal}
        onProgress={setProgress}
      />
    </section>
  );
}

interface SideQuestionProps {
  agentId: string;
  btw: BtwOverlay;
  onDismiss(): void;
}

/**
 * Only a null answer counts as pending; an empty string is shown as an answer.
 */
export function SideQuestion({ agentId, btw: { question, answer }, onDismiss }: SideQuestionProps) {
  return (
    <section className="btw" aria-label="Side question">
      <p>
        <b>/btw</b> {question}
      </p>
      {answer === null ? (
        <p className="note" role="status">
          Answering…
        </p>
      ) : (
        <div className="answer">
          <Markdown text={answer} agentId={agentId} />
        </div>
      )}
      <SmallButton onClick={onDismiss}>Dismiss</SmallButton>
    </section>
  );
}
