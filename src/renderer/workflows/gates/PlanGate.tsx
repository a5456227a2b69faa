/*
 * Shows an agent's plan as a card and sends the person's decision on it. Picked options, typed
 * answers and the note live in one draft, from which each render works out which questions are
 * still open and what would be sent. Approval waits until none is open, sending back needs a note
 * or an answer, and releasing the agent needs neither. Folded, the card keeps the goal, the counts
 * and two buttons; the questions, the note field and the release button show only when it is
 * unfolded.
 */
import { Fragment, type ReactNode, useState } from "react";
import { counted } from "../../../shared/words";
import type { PlanQuestion } from "../../../shared/workflows/events";
import { answersOf, planCounts, unanswered } from "../../../shared/workflows/plan";
import type { Round, Run } from "../../../shared/workflows/run";
import { NOTE_MAX } from "../../../shared/workflows/texts";
import { CardKey } from "../../prompts/CardKey";
import { useCardKeys } from "../../prompts/useCardKeys";
import { checkText } from "../../state/runs/cost";
import { LateMarkdown } from "../../text/markdown/LateMarkdown";
import { Button, Field, MainButton, Segments, Wrong } from "../../ui/Controls";
import { openFileEvent } from "../../ui/links";
import { qm } from "../../ui/qm";
import { TaskNotices } from "../TaskNotices";
import { useDraft, useFold } from "./drafts";
import { EditsFreely, useEditsFreely } from "./EditsFreely";
import { FoldButton } from "./GateCard";
import { isTooLong, NoteField, NoteOpener, toField } from "./NoteField";
import { useAnswer } from "./useAnswer";

/**
 * One line of the plan's list: a term on the left and what was read back on the right.
 */
interface RowProps {
  label: string;
  /** It waits for an answer. */
  open?: boolean;
  /**
   * Goes on the right-hand cell only; the term gets its own class from `open`.
   */
  className?: string;
  title?: string;
  children: ReactNode;
}

/**
 * Returns a bare pair of `dt` and `dd` without a wrapper, so it has to stand directly inside a
 * `dl`.
 */
const Row = ({ label, open, className, title, children }: RowProps) => (
  <>
    <dt className={open ? "ask" : undefined} title={title}>
      {label}
    </dt>
    <dd className={className}>{children}</dd>
  </>
);

/**
 * The value is held by the caller: the control shows what it is given and reports each change.
 */
interface AnswerProps {
  question: PlanQuestion;
  value: string;
  onAnswer(answer: string): void;
}

/**
 * Picks the control by the question: a text field when it has no options, a row of choices when it
 * has some. The question's own text serves as the accessible name in both cases.
 */
function Answer({ question: { text, options }, value, onAnswer }: AnswerProps) {
  if (options.length === 0)
    return <Field aria-label={text} placeholder="Your answer" value={value} onChange={onAnswer} />;
  // An option is its own value, so two equal ones could not be told apart when chosen. The set
  // drops repeats and keeps the order: "Yes", "No", "Yes" becomes two choices, "Yes" and "No".
  const choices = [...new Set(options)].map((option) => ({ value: option, label: option }));
  return <Segments className="picks" label={text} value={value} choices={choices} onChange={onAnswer} />;
}

/** An agent's plan, read back: the person confirms what it understood before it edits anything. */
export function PlanGate({ id, agentName, run, round }: { id: string; agentName: string; run: Run; round: Round }) {
  // The caller must pass a round that has a plan; without one the next line throws.
  const plan = round.plan!;
  // `submittedAt` goes back with the decision, so the decision names the hand-in that this card
  // was showing.
  const { readback, submittedAt } = plan;
  // A plan that is handed in again while it waits leaves the card as it is; after a decision it comes on a new one.
  const [foldKey] = useState(`${run.id}:${submittedAt}`);
  // The key was fixed when the card was mounted, so a later `submittedAt` does not change which
  // fold state is read.
  const [folded, fold] = useFold(foldKey);
  // The second argument tells one asking of the plan from the next. Round 2 with nothing sent back
  // and no wait gives "2 0 0"; once it has been sent back it reads "2 1 0". A missing count is
  // taken as 0, so the text never holds "undefined".
  const [draft, change] = useDraft(id, `${round.n} ${plan.sentBack ?? 0} ${plan.waitedMs ?? 0}`);
  const { note, noting, asking } = draft;
  // Both records are keyed by the question's text, and a typed answer wins over a pick under the
  // same key. Two questions with identical text therefore share one answer.
  const answers = { ...draft.picks, ...draft.answers };
  // Only adds a notice to the card; the buttons and what they send stay the same.
  const editsFreely = useEditsFreely(run.agent);
  // One `busy` serves the whole card: while an answer is on its way, no other decision can be
  // pressed.
  const { busy, error, send } = useAnswer(id);
  const cardKeys = useCardKeys(String(submittedAt));

  // Holds the texts of the questions that still lack an answer. It blocks approval, marks their
  // rows and gives the count beside the buttons, so these three agree.
  const open = unanswered(readback, answers);
  // What is sent with a decision. One entry here is enough to send the plan back without a note.
  const given = answersOf(readback, answers);
  // Trimmed, so a note of spaces alone counts as none: it is left out of the decision and does not
  // keep the field open.
  const words = note.trim();
  // A note that was written goes along with an approval, too: it stays in sight.
  const noted = asking || noting || words !== "";
  // Holds back approving, sending back and releasing alike, since each takes the note along.
  // Requesting changes and cancelling look at `busy` only, so a note that is too long can still be
  // reached and shortened.
  const off = busy || isTooLong(words, NOTE_MAX);
  const title = `Check what ${agentName} understood before the build starts`;
  // Whatever was written and chosen goes along, whichever way the person decides.
  const decide = (state: "approved" | "changes" | "released") =>
    send(() => qm.workflows.decide(run.id, state, { ...(words && { note: words }), answers: given, submittedAt }));

  // The agent's id goes along with the text for each piece of markdown on the card.
  const text = (markdown: string) => <LateMarkdown text={markdown} agentId={run.agent} />;
  // Built once and placed in either the folded or the unfolded layout, so both follow the same
  // conditions. The tip sits on a wrapper around the button and shows only while a question is
  // open.
  const approve = (
    <span title={open.length > 0 ? "Answer the open question first" : undefined}>
      <MainButton disabled={off || open.length > 0} onClick={() => decide("approved")}>
        Approve plan
      </MainButton>
    </span>
  );
  // Sends nothing yet: it opens the note field, and "Send back" then makes the decision.
  const askForChanges = (
    <Button
      disabled={busy}
      onClick={(event) =>
        toField(event, () => {
          // The note field is drawn only on an unfolded card. Without this, a press on the folded
          // card would leave no field for the keyboard to go to.
          fold(false);
          change({ asking: true });
        })
      }
    >
      Request changes
    </Button>
  );
  return (
    <section
      className={`stack gate plan ${folded ? "folded" : ""}`}
      aria-label={`Plan from ${agentName}`}
      {...cardKeys}
    >
      <header>
        <span className="pill ask">Plan gate</span>
        <strong className="grow cut" title={title}>
          {title}
        </strong>
        <CardKey />
        <FoldButton
          folded={folded}
          open="Open the plan"
          close="Collapse the plan"
          closeTip="Collapse the plan, keep the buttons"
          onFold={fold}
        />
      </header>
      {!folded && (
        <p className="baseline about">
          <strong className="cut">{run.title}</strong>
          {plan.path ? (
            <button
              type="button"
              className="btn link small"
              title={`Read the whole plan: ${plan.path}`}
              onClick={() => openFileEvent(run.agent, plan.path)}
            >
              <code className="note cut">
                <bdi>{plan.path}</bdi>
              </code>
            </button>
          ) : (
            <code className="note">plan.md</code>
          )}
        </p>
      )}
      {editsFreely && <EditsFreely name={agentName} />}
      {folded ? (
        <div className="across summary">
          <div className="grow">
            <span className="note">Goal</span>
            {text(readback.goal)}
            <span className="note counts">{planCounts(readback, answers)}</span>
          </div>
          <div className="firm answers">
            {approve}
            {askForChanges}
          </div>
        </div>
      ) : (
        <dl className="read fade-below">
          <dd className="whole">
            <TaskNotices run={run} />
          </dd>
          {readback.questions.map((question, i) => {
            // A question from the check gets another label and a tip, but is answered and counted
            // like the agent's own.
            const added = question.source === "check";
            return (
              <Row
                // biome-ignore lint/suspicious/noArrayIndexKey: the list is never sorted
                key={i}
                label={added ? "From check" : "Open"}
                open={open.includes(question.text)}
                className="across wraps question"
                title={added ? "Found by the intent check, comparing your request with the plan" : undefined}
              >
                {text(question.text)}
                <Answer
                  question={question}
                  value={answers[question.text] ?? ""}
                  onAnswer={(answer) => {
                    // Choices and typed text are kept apart in the draft, by whether the question
                    // has options. The merged `answers` above brings them together again.
                    const kind = question.options.length ? "picks" : "answers";
                    // The record of that kind is handed over whole, so the earlier entries are
                    // copied in first. With "A" answered and "B" being typed, leaving out the
                    // spread would pass on "B" alone.
                    change({ [kind]: { ...draft[kind], [question.text]: answer } });
                  }}
                />
              </Row>
            );
          })}
          <Row label="Goal">{text(readback.goal)}</Row>
          {readback.assumptions.map((assumption, i) => (
            <Row
              // biome-ignore lint/suspicious/noArrayIndexKey: the list is never sorted
              key={i}
              label={assumption.kind === "given" ? "Given" : "Guessed"}
              className={assumption.kind === "given" ? "known" : undefined}
            >
              {text(assumption.text)}
            </Row>
          ))}
          {readback.outOfScope.length > 0 && (
            <Row label="Out of scope" className="known">
              {readback.outOfScope.map((item, i) => (
                // biome-ignore lint/suspicious/noArrayIndexKey: the list is never sorted
                <Fragment key={i}>{text(item)}</Fragment>
              ))}
            </Row>
          )}
          {readback.questions.length === 0 && (
            <Row label="Open" className="known">
              {agentName} asked no questions.
            </Row>
          )}
          {plan.check && <dd className="whole note">{checkText(plan.check)}</dd>}
        </dl>
      )}
      {!folded && noted && (
        <NoteField
          label={asking ? "What should change?" : `A note for ${agentName}`}
          rows={3}
          max={NOTE_MAX}
          placeholder={`Anything ${agentName} should know before it builds`}
          value={note}
          onChange={(next) => change({ note: next, noting: true })}
        />
      )}
      <Wrong>{error}</Wrong>
      {!folded && (
        <div className="answers">
          {asking ? (
            <>
              <MainButton disabled={off || (!words && given.length === 0)} onClick={() => decide("changes")}>
                Send back
              </MainButton>
              <Button disabled={busy} onClick={() => change({ asking: false })}>
                Cancel
              </Button>
            </>
          ) : (
            <>
              {approve}
              {askForChanges}
            </>
          )}
          {open.length > 0 && (
            <span className="note">
              {counted(open.length, "open question")} {open.length === 1 ? "blocks" : "block"} approval
            </span>
          )}
        </div>
      )}
      {!folded && (
        <div className="answers more">
          {!noted && <NoteOpener words={`Add a note for ${agentName}`} onOpen={() => change({ noting: true })} />}
          <button
            type="button"
            className="btn small quiet last"
            title="Let the agent edit without approving this plan"
            disabled={off}
            onClick={() => decide("released")}
          >
            Let {agentName} edit without approval
          </button>
        </div>
      )}
    </section>
  );
}
