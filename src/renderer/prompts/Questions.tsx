/*
 * Leads through an agent's questions page by page, with a last page to check all answers and send
 * them together. The drafts run parallel to the questions, and `page` and `cursor` say where the
 * person is; the value of `page` one past the last question means the review. Clicks and keys end
 * in the same `choose`, which changes the current draft and, for a single choice, turns the page.
 * An effect then brings the focus and the scroll position to the cursor's row. Nothing is sent
 * before every question is ready.
 */
import { type KeyboardEvent, type MouseEvent, useEffect, useRef, useState } from "react";
import type { AskQuestion, QuestionAnswer } from "../../shared/events";
import { questionsKey } from "../../shared/prompts";
import { showUnseen } from "../../shared/unseen";
import { Button, QuietButton } from "../ui/Controls";
import { focusedElement } from "../ui/focus";
import { OutlineIcon } from "../ui/Icons";
import { focusOn, offerCard } from "../ui/keyboard";
import { type AnswerDraft, answerOf, blank, ownWords, pick, ready, splitRecommended, wordsOf } from "./answerDrafts";
import { NotAnswered, useBusy } from "./Cards";
import { useHalfMade } from "./useHalfMade";
import { READ_MS } from "./useReadFirst";

interface QuestionsProps {
  questions: readonly AskQuestion[];
  sheet?: object;
  /** All pages stand in the card, and those that aren't in use are hidden. */
  whole?: boolean;
  /** Neither fails: what went wrong comes back as `error`. */
  onSend(answers: QuestionAnswer[]): Promise<void>;
  onCancel(): Promise<void>;
  error?: string;
  onFinishInTerminal?(): void;
  onProgress?(text: string): void;
}

interface PageProps {
  question: AskQuestion;
  draft: AnswerDraft;
  /**
   * The row that the keys are at, counted from 0. It is `options.length` for the person's own
   * words, and -1 on a page that isn't in use.
   */
  cursor: number;
  onChoose(row: number): void;
  /**
   * Called with the text when the field changes, and without one when the field is only clicked or
   * its words are confirmed.
   */
  onOther(text?: string): void;
  onNext(): void;
  /** Leaves the field for the last option. */
  onUp(): void;
}

/** The row that the keys are at, or what stands for all of them. A screen reader says what has the keyboard. */
export const rowAt = (questions: HTMLElement): HTMLElement =>
  questions.querySelector<HTMLElement>("button.row.at, .row.at input") ?? questions;

/** One question with its options, and a row for the person's own words. */
function QuestionPage({ question, draft, cursor, onChoose, onOther, onNext, onUp }: PageProps) {
  const { multiSelect, options, header } = question;
  const onFieldKey = (event: KeyboardEvent) => {
    // Enter counts only when the field holds more than spaces. Otherwise nothing is chosen and the
    // page stays.
    if (event.key === "Enter" && draft.other.trim()) {
      onOther();
      onNext();
    } else if (event.key === "ArrowUp") onUp();
    else return;
    // Handled keys stop here. If they went on, the handler around all pages would get the same
    // press a second time.
    event.preventDefault();
    event.stopPropagation();
  };
  return (
    <>
      <h3>{showUnseen(question.question)}</h3>
      <p className="across how">
        {header && <span className="pill">{header}</span>}
        <span className="note">{multiSelect ? "Pick any that apply" : "Pick one"}</span>
      </p>
      {/* biome-ignore lint/a11y/useAriaPropsSupportedByRole: both roles have a name */}
      <div
        className="stack options fade-below"
        role={multiSelect ? "group" : "radiogroup"}
        aria-label={question.question}
      >
        {options.map(({ label, description }, i) => {
          const { title, recommended } = splitRecommended(label);
          // Own words outrank the picks: as long as `useOther` is set no option shows as chosen,
          // even if the draft still lists some.
          const chosen = !draft.useOther && draft.picks.includes(i);
          // Only the cursor's row can be reached with Tab, so the list is a single stop and the
          // arrow keys move within it.
          return (
            // biome-ignore lint/a11y/useAriaPropsSupportedByRole: both roles are checked
            <button
              key={label}
              type="button"
              role={multiSelect ? "checkbox" : "radio"}
              aria-checked={chosen}
              className={`across row ${cursor === i ? "at" : ""} ${chosen ? "on" : ""}`}
              tabIndex={cursor === i ? 0 : -1}
              onClick={() => onChoose(i)}
            >
              <kbd>{i + 1}</kbd>
              <span className="stack grow words">
                <strong>{showUnseen(title)}</strong>
                {description && (
                  <span className="text-s text-muted" title={description}>
                    {showUnseen(description)}
                  </span>
                )}
              </span>
              {recommended && <span className="pill ok">Recommended</span>}
              <span className="tick">
                <OutlineIcon name="tick" size={14} />
              </span>
            </button>
          );
        })}
        {!multiSelect && (
          <div className={`across row own ${cursor === options.length ? "at" : ""} ${draft.useOther ? "on" : ""}`}>
            <kbd>{options.length + 1}</kbd>
            <input
              className="grow"
              aria-label="Your own answer"
              placeholder="Something else…"
              value={draft.other}
              onClick={() => onOther()}
              onChange={(event) => onOther(event.target.value)}
              onKeyDown={onFieldKey}
            />
          </div>
        )}
      </div>
    </>
  );
}

interface ReviewProps {
  questions: readonly AskQuestion[];
  drafts: readonly AnswerDraft[];
  onEdit(page: number): void;
}

function Review({ questions, drafts, onEdit }: ReviewProps) {
  return (
    <>
      <h3>Check your answers</h3>
      <ul className="stack review">
        {questions.map((question, i) => {
          // Drafts are matched to questions by position. An empty result marks the question as
          // still unanswered, and Edit leads back to its page.
          const words = wordsOf(question, drafts[i]!);
          return (
            <li key={question.question}>
              <span className="text-muted">{showUnseen(question.question)}</span>
              <span className="across wraps gap-s tags">
                {words.map((word) => (
                  <span key={word} className="pill work">
                    {showUnseen(word)}
                  </span>
                ))}
                {!words.length && <span className="pill ask">not answered yet</span>}
              </span>
              <QuietButton aria-label={`Change the answer to: ${question.question}`} onClick={() => onEdit(i)}>
                Edit
              </QuietButton>
            </li>
          );
        })}
      </ul>
    </>
  );
}

/** One page a question, then all answers to check and send at once. */
export function Questions(props: QuestionsProps) {
  const { questions, sheet, whole, onSend, onCancel, error, onFinishInTerminal, onProgress } = props;
  // Also the number of the review page: three questions have the pages 0 to 2, and the review is
  // 3.
  const last = questions.length;
  // Kept on the sheet and tied to the words of the questions, with one blank draft for each
  // question to begin with. `drafts` must stay as long as `questions`, since the code below reads
  // both by the same index.
  const [drafts, setDrafts] = useHalfMade<readonly AnswerDraft[]>(
    sheet,
    questionsKey(questions),
    questions.map(() => blank),
  );
  const [page, setPage] = useState(0);
  const [cursor, setCursor] = useState(0);
  const [busy, during] = useBusy();
  const box = useRef<HTMLDivElement>(null);
  // When the page last turned. A ref will do, because only the click handler reads it and nothing
  // has to be drawn again.
  const turnedAt = useRef(0);

  // Undefined on the review page, and so is the draft. The code below takes a missing question to
  // mean the review.
  const question = questions[page];
  const draft = drafts[page];
  // A single choice has one row more, for own words: four options make 5 rows, or 4 when several
  // can be picked. The review has 0, so no digit chooses anything there.
  const rows = question ? question.options.length + (question.multiSelect ? 0 : 1) : 0;
  const allReady = questions.every((one, i) => ready(one, drafts[i]!));

  // biome-ignore lint/correctness/useExhaustiveDependencies: told once a page
  useEffect(() => onProgress?.(page === last ? "REVIEW" : `${page + 1} OF ${last}`), [page]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: every page asks anew, and the keyboard goes with the cursor
  useEffect(() => {
    // What happens depends on where the keyboard is. Outside the card, the row is only offered. On
    // the box itself or in a row, the focus follows the cursor. On any other button, such as Back,
    // it stays put.
    const focused = focusedElement();
    const row = rowAt(box.current!);
    if (!box.current!.contains(focused)) offerCard(row);
    else if (focused === box.current || focused!.closest(".row")) focusOn(row, { preventScroll: true });
    // Scrolls no further than it must. The focus above is moved without scrolling, so this alone
    // decides the position.
    row.scrollIntoView({ block: "nearest" });
  }, [page, cursor]);

  // Keeps the page in range: with three questions, going on from the review asks for 4 and gets 3,
  // and going back from the first asks for -1 and gets 0. The cursor starts at the top again, also
  // when one returns to an answered page.
  const turn = (to: number) => {
    setPage(Math.max(0, Math.min(last, to)));
    setCursor(0);
    turnedAt.current = performance.now();
    // The field of a page that goes would take the keyboard with it.
    if (box.current?.contains(focusedElement())) focusOn(box.current, { preventScroll: true });
  };
  // Replaces the draft of the current page only, so callers must belong to that page.
  const change = (next: AnswerDraft) => setDrafts(drafts.map((one, i) => (i === page ? next : one)));
  const choose = (row: number) => {
    // On the review page there is nothing to choose from.
    if (!question || !draft) return;
    setCursor(row);
    if (row === question.options.length) {
      // What is typed next are the words.
      focusOn(box.current?.querySelector("input"));
      // Leaves without turning the page, since the words are still to be typed. Enter in the field
      // goes on from there.
      return change(ownWords(draft));
    }
    change(pick(question, draft, row));
    // One pick settles a single choice, so the next page comes at once, and its cursor of 0
    // replaces the row set above. With several picks allowed the page stays until the person moves
    // on.
    if (!question.multiSelect) turn(page + 1);
  };
  const send = () => during(onSend(questions.map((one, i) => answerOf(one, drafts[i]!))));

  /** The second half of a double click was meant for the page before. */
  const onClick = (event: MouseEvent) => {
    // Only rows and the send button are guarded, as they give an answer. Quick presses on Next,
    // Back or the steps all count.
    const answers = (event.target as Element).closest(".row, .send") !== null;
    // This runs in the capture phase, so stopping the event here keeps it from the button's own
    // handler. `detail` is the number of clicks in a row: the second click of a double click has 2
    // and is dropped if it comes within READ_MS of the turn.
    if (answers && event.detail > 1 && performance.now() - turnedAt.current < READ_MS) event.stopPropagation();
  };
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.metaKey || event.ctrlKey || event.altKey) return;
    // In an empty field the arrows have no letter to pass, and turn the page as elsewhere.
    const turns = event.key === "ArrowLeft" || event.key === "ArrowRight";
    // A field with text keeps all its keys. An empty one lets only left and right through, so a
    // digit typed there begins the answer and doesn't choose a row.
    if (event.target instanceof HTMLInputElement && (event.target.value || !turns)) return;
    // A pressed row keeps the focus while the cursor moves on.
    const onButton = event.target instanceof HTMLButtonElement && !event.target.matches(".row");
    // 0 stands for no digit. Where there are four options and a field, "5" goes to the field; on a
    // question with fewer rows the key is left alone.
    const digit = /^[1-9]$/.test(event.key) ? Number(event.key) : 0;
    // The order of the cases matters. Arrows and digits work from any button, but Enter and Space
    // on one like Back have to reach that button, so `onButton` leaves before they are taken as a
    // choice. Space is no choice on the row for own words, and on the review Enter sends only when
    // all is ready and nothing is under way.
    if (event.key === "ArrowDown") setCursor(Math.min(rows - 1, cursor + 1));
    else if (event.key === "ArrowUp") setCursor(Math.max(0, cursor - 1));
    else if (event.key === "ArrowRight") turn(page + 1);
    else if (event.key === "ArrowLeft") turn(page - 1);
    else if (digit && digit <= rows) choose(digit - 1);
    else if (onButton) return;
    else if (question && (event.key === "Enter" || (event.key === " " && cursor < question.options.length)))
      choose(cursor);
    else if (event.key === "Enter" && page === last && allReady && !busy) send();
    else return;
    // Reached only by keys that were used. It keeps Enter from also clicking the focused row and
    // the arrows from scrolling.
    event.preventDefault();
  };

  // All page numbers with the review at the end: [0, 1, 2, 3] for three questions.
  const steps = [...questions.keys(), last];
  const pageAt = (at: number) => {
    // The number after the last question finds neither a question nor a draft, and that selects
    // the review.
    const [one, its] = [questions[at], drafts[at]];
    if (!one || !its) return <Review questions={questions} drafts={drafts} onEdit={turn} />;
    // The callbacks work on the current page, whatever `at` is: `change` writes to the draft at
    // `page`. That holds because pages not in use are inert and can't be clicked or typed in.
    // Their cursor of -1 also keeps `rowAt` from finding a row on them.
    return (
      <QuestionPage
        key={at}
        question={one}
        draft={its}
        cursor={at === page ? cursor : -1}
        onChoose={choose}
        onOther={(text) => {
          // Clicking or typing in the field moves the cursor to its row too, so that the arrow
          // keys go on from there.
          setCursor(one.options.length);
          change(ownWords(its, text));
        }}
        onNext={() => turn(page + 1)}
        onUp={() => {
          // The keyboard leaves the field for the box first, so further keys aren't typed into the
          // answer. The effect for the new cursor then takes it to the last option, row 2 of
          // three.
          focusOn(box.current);
          setCursor(one.options.length - 1);
        }}
      />
    );
  };

  // The extra undefined among the steps stands for the review, so a step's index is its page
  // number. Any step can be opened at any time, answered or not; it is the send button that waits
  // until all are ready. When all pages are rendered, those not in use are inert, and their keys
  // by number let React move them without building them anew.
  return (
    <div ref={box} className="stack questions" tabIndex={-1} onKeyDown={onKeyDown} onClickCapture={onClick}>
      <nav className="steps" aria-label="Questions">
        {[...questions, undefined].map((one, i) => (
          <button
            key={one?.question ?? "send"}
            type="button"
            className={one && ready(one, drafts[i]!) ? "ready" : ""}
            aria-current={i === page ? "step" : undefined}
            onClick={() => turn(i)}
          >
            <span className="centred n">{i + 1}</span>
            <span className="cut">{one ? one.header || `Q${i + 1}` : "Send"}</span>
          </button>
        ))}
      </nav>
      {whole ? (
        <div className="pages">
          {/* The one in use first: that is where its field is looked for. */}
          {[page, ...steps.filter((at) => at !== page)].map((at) => (
            <div key={at} className="stack" inert={at !== page}>
              {pageAt(at)}
            </div>
          ))}
        </div>
      ) : (
        pageAt(page)
      )}
      {error && <NotAnswered error={error} onTerminal={onFinishInTerminal} />}
      <footer>
        <QuietButton
          title="Decline the question, as Esc does in the terminal"
          disabled={busy}
          onClick={() => during(onCancel())}
        >
          Cancel question
        </QuietButton>
        {onFinishInTerminal && (
          <QuietButton title="Answer this in the agent's terminal instead" onClick={onFinishInTerminal}>
            <span className="mono" aria-hidden="true">
              {">_"}
            </span>
            Answer in terminal
          </QuietButton>
        )}
        {question && (
          <span className="at-end keys note">
            <kbd>1–{rows}</kbd> choose <kbd>↑↓</kbd> move <kbd>←→</kbd> pages
          </span>
        )}
        <span className="across at-end">
          <Button disabled={page === 0} onClick={() => turn(page - 1)}>
            Back
          </Button>
          {question && draft ? (
            <button
              type="button"
              className={`btn ${ready(question, draft) ? "primary" : ""}`}
              onClick={() => turn(page + 1)}
            >
              {page === last - 1 ? "Review" : "Next"}
            </button>
          ) : (
            <button type="button" className="btn primary send" disabled={busy || !allReady} onClick={send}>
              {busy ? "Sending…" : "Send answers"}
            </button>
          )}
        </span>
      </footer>
    </div>
  );
}
