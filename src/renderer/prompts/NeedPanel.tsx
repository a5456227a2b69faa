/*
 * Shows the right card for what an agent waits on and sends the answer through the actions it is
 * given. The words of the need serve as its identity: they key the card, the key handling and the
 * error, so the same prompt sent again changes nothing while a new one starts over. Most answers
 * run through `attempt`, which turns a failure into a message on the card and gives half-written
 * input back. Questions take a path of their own, as they handle their keys and errors themselves.
 */
import { useState } from "react";
import { errText } from "../../bridge/errors";
import { listKey, questionsKey } from "../../shared/prompts";
import { isInTerminal, type Need, type NeedActions, needTitle } from "../state/needs";
import { QuietButton } from "../ui/Controls";
import { NotAnswered, Permission, Plan, TerminalChoice, Trust } from "./Cards";
import { Questions } from "./Questions";
import { useCardKeys } from "./useCardKeys";
import { sendHalfMade } from "./useHalfMade";
import { useReadFirst } from "./useReadFirst";
import "./prompts.css";

interface NeedPanelProps {
  need: Need;
  actions: NeedActions;
  /** It has to be known whether all pages of its questions have room. */
  whole?: boolean;
  onFinishInTerminal?(): void;
  hint?: string;
  /** How far several questions are answered. */
  onProgress?(text: string): void;
}

/** What the prompt says: the same one sent again reads the same. */
function wordsOfNeed(need: Need): string {
  // Questions and menus have their own key functions, which their cards can share. Trust and
  // permission needs fall through to the last line and are compared by their whole content.
  if (need.kind === "question") return questionsKey(need.questions);
  // A plan may come a moment after its menu.
  if (need.kind === "plan") return (need.options ?? []).join("\n");
  return need.kind === "menu" ? listKey(need) : JSON.stringify(need);
}

/** What an agent waits on, with the ways to answer it. */
export function NeedPanel({ need, actions, whole, onFinishInTerminal, hint, onProgress }: NeedPanelProps) {
  const words = wordsOfNeed(need);
  const [failed, setFailed] = useState<{ words: string; error: string }>();
  // What went wrong with one prompt says nothing of the next.
  const error = failed?.words === words ? failed.error : undefined;
  const cardKeys = useCardKeys(words);
  // Questions handle their own keys, so their section gets neither the card keys nor, here, the
  // ref that belongs to them.
  const readFirst = useReadFirst(words, need.kind === "question" ? undefined : cardKeys.ref);

  /** Never fails: a view's busy state always ends. What was written on `sheet` goes along. */
  const attempt = async (call: Promise<void>, sheet?: object) => {
    // The last error goes as soon as a new try begins, not only when that succeeds.
    setFailed(undefined);
    const { putBack } = sendHalfMade(sheet, call);
    await call.catch((failure) => {
      // Runs on failure only: what was written on the sheet comes back, so that it needn't be
      // typed again.
      putBack();
      // `words` are those of the render in which the answer was given. If another prompt has come
      // up by the time the call fails, the error is kept under the old words and isn't shown on
      // the new card.
      setFailed({ words, error: errText(failure) });
    });
  };

  if (need.kind === "question")
    return (
      <section className="stack need-panel" aria-label={needTitle(need)} tabIndex={-1} {...readFirst}>
        <Questions
          key={words}
          questions={need.questions}
          sheet={need.sheet}
          whole={whole}
          onSend={(answers) => attempt(actions.answer(answers), need.sheet)}
          onCancel={() => attempt(actions.cancelNeed())}
          error={error}
          onFinishInTerminal={onFinishInTerminal}
          onProgress={onProgress}
        />
      </section>
    );

  const card = () => {
    switch (need.kind) {
      case "trust":
        return <Trust path={need.path} onAnswer={(yes) => void attempt(actions.trust(yes))} />;
      case "permission":
        return <Permission req={need.request} onDecide={actions.decide} />;
      case "plan":
        // A string from the feedback form sends the sheet along, even an empty string. A plain
        // choice has no feedback, so words half written in the form are not treated as sent with
        // it.
        return (
          <Plan
            text={need.text}
            options={need.options ?? []}
            sheet={need.sheet}
            onAnswer={(choice, feedback) =>
              attempt(actions.plan(choice, feedback), feedback === undefined ? undefined : need.sheet)
            }
            onCancel={() => attempt(actions.cancelNeed())}
          />
        );
      case "menu":
        return (
          <TerminalChoice
            key={words}
            menu={need}
            onPick={(index) => attempt(actions.menu(index))}
            onCancel={() => attempt(actions.cancelMenu())}
            onTerminal={onFinishInTerminal}
          />
        );
      default:
        // Never reached with the kinds above and the questions returned earlier. It makes the type
        // check fail when a new kind of need is added without a card.
        return need satisfies never;
    }
  };

  return (
    <section className="stack need-panel" aria-label={needTitle(need)} {...cardKeys} {...readFirst}>
      {card()}
      {error && <NotAnswered error={error} onTerminal={onFinishInTerminal} />}
      <footer>
        {onFinishInTerminal && isInTerminal(need) && (
          <QuietButton onClick={onFinishInTerminal}>
            <span className="mono" aria-hidden="true">
              {">_"}
            </span>
            Answer in terminal
          </QuietButton>
        )}
        {hint && <span className="at-end note">{hint}</span>}
      </footer>
    </section>
  );
}
