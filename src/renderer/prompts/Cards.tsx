// The prompts that are answered with one press.

import { type FormEvent, useState } from "react";
import type { PermissionCard, PermissionDecision, TerminalMenu } from "../../shared/events";
import { chosen, isTicked, withoutTick } from "../../shared/prompts";
import { showUnseen } from "../../shared/unseen";
import { LateMarkdown } from "../text/markdown/LateMarkdown";
import { Button, Field, LinkButton, MainButton, Wrong } from "../ui/Controls";
import { mainOf } from "./answerDrafts";
import { fileAccess } from "./fileAccess";
import { Answers, Written } from "./Reading";
import { useHalfMade } from "./useHalfMade";

/** Why an answer didn't reach the program, with the way around. */
export function NotAnswered({ error, onTerminal }: { error: string; onTerminal?(): void }) {
  return (
    <Wrong>
      {error} {onTerminal && <LinkButton onClick={onTerminal}>Open terminal</LinkButton>}
    </Wrong>
  );
}

export function Trust({ path, onAnswer }: { path: string; onAnswer(yes: boolean): void }) {
  return (
    <>
      <p>Trust this workspace before the agent starts?</p>
      <pre className="detail fade-below">{showUnseen(path)}</pre>
      <Answers>
        <MainButton onClick={() => onAnswer(true)}>Trust folder</MainButton>
        <Button onClick={() => onAnswer(false)}>Exit</Button>
      </Answers>
    </>
  );
}

function FileRequest({ tool, detail }: PermissionCard) {
  const { kind, path, reason, summary, diff } = fileAccess(tool, detail);
  return (
    <>
      <div className="across wraps gap-s tags">
        <span className={`pill as-words ${kind === "NEW FILE" ? "ok" : "work"}`}>{kind}</span>
        {reason && <span className="pill ask">{reason}</span>}
        {summary && <span className="note">{summary}</span>}
      </div>
      <p className="mono path">{path}</p>
      {diff.length > 0 && (
        <pre className="detail diff fade-below" role="group" aria-label="The change">
          {diff.map(({ sign, n, text }) => (
            <span key={`${sign}${n}`} className={sign === "+" ? "line-added" : "line-removed"}>
              <i data-aside>{`${sign === "+" ? "+" : "\u2212"} ${n}  `}</i>
              {`${text}\n`}
            </span>
          ))}
        </pre>
      )}
    </>
  );
}

interface PermissionProps {
  req: PermissionCard;
  onDecide(id: string, decision: PermissionDecision): void;
}

/**
 * The decision is handed over with the request's id and nothing is waited for, so these buttons
 * have no busy state, unlike those of a plan or a menu.
 */
export function Permission({ req, onDecide }: PermissionProps) {
  // The program's own options are answered by position: ["Yes", "No"] becomes "Yes" with { option:
  // 0 } and "No" with { option: 1 }. A missing or empty list falls back to Allow and Deny, which
  // are sent as plain words.
  const answers: [string, PermissionDecision][] = req.options?.length
    ? req.options.map((text, option) => [text, { option }])
    : [
        ["Allow", "allow"],
        ["Deny", "deny"],
      ];
  // An index into `answers`, so the texts have to go in with the same order as the buttons.
  const main = mainOf(answers.map(([text]) => text));
  return (
    <>
      {req.kind === "file" ? (
        <FileRequest {...req} />
      ) : (
        <>
          <p>
            {req.title ?? (
              <>
                Wants to use <strong>{req.tool}</strong>
              </>
            )}
          </p>
          {req.detail && (
            <pre className="detail fade-below">
              <Written key={req.detail} text={req.detail} />
            </pre>
          )}
        </>
      )}
      <Answers>
        {answers.map(([text, decision], i) => (
          <button
            key={text}
            type="button"
            className={`btn ${i === main ? "primary" : ""}`}
            onClick={() => onDecide(req.id, decision)}
          >
            {text}
          </button>
        ))}
      </Answers>
    </>
  );
}

/** Runs one call at a time. */
export function useBusy(): [busy: boolean, during: (call: Promise<void>) => void] {
  const [busy, setBusy] = useState(false);
  // The call has already started when its promise gets here, so this can't hold a second one back.
  // The callers do that, by disabling their buttons or testing `busy`.
  const during = (call: Promise<void>) => {
    setBusy(true);
    // `finally` ends the busy state on failure too, but passes the failure on with nobody to catch
    // it. Callers therefore hand in promises that settle without failing, as `attempt` in
    // NeedPanel makes them.
    void call.finally(() => setBusy(false));
  };
  return [busy, during];
}

interface PlanProps {
  text: string;
  /** The program's own answers in their order; the last one keeps planning and takes words. */
  options: readonly string[];
  /**
   * The object that the half-written feedback belongs to; it is only passed on to `useHalfMade`.
   */
  sheet?: object;
  onAnswer(choice: number, feedback?: string): Promise<void>;
  onCancel(): Promise<void>;
}

export function Plan({ text, options, sheet, onAnswer, onCancel }: PlanProps) {
  // Tied to the options and not to the plan's text, just as NeedPanel tells one plan from the
  // next.
  const [feedback, setFeedback] = useHalfMade(sheet, options.join("\n"), "");
  const [busy, during] = useBusy();
  // With three options this is 2: options 0 and 1 become buttons, and option 2 names the submit
  // button of the feedback form. With no options it is -1, which is never sent because the form
  // isn't rendered then.
  const keepPlanning = options.length - 1;
  const onSubmit = (event: FormEvent) => {
    // Without this the browser would submit the form itself and load a page.
    event.preventDefault();
    // Feedback goes along even when it is empty. That string, as against the undefined of the
    // plain buttons, is how NeedPanel knows that the answer came from the form.
    if (!busy) during(onAnswer(keepPlanning, feedback));
  };
  return (
    <>
      <p>Ready to work. Review the plan:</p>
      {text ? (
        <div className="detail plan fade-below">
          <LateMarkdown text={text} />
        </div>
      ) : (
        <p className="note">The plan is shown in the terminal.</p>
      )}
      <Answers>
        {options.slice(0, -1).map((option, i) => (
          <button
            key={option}
            type="button"
            className={`btn ${i === 0 ? "primary" : ""}`}
            disabled={busy}
            onClick={() => during(onAnswer(i))}
          >
            {option}
          </button>
        ))}
        <Button title="Reject the plan, as Esc does in the terminal" disabled={busy} onClick={() => during(onCancel())}>
          Reject plan
        </Button>
      </Answers>
      {options.length > 0 && (
        <form className="wraps feedback" onSubmit={onSubmit}>
          <Field placeholder="What should change?" aria-label="Plan feedback" value={feedback} onChange={setFeedback} />
          <button type="submit" className="btn" disabled={busy}>
            {options[keepPlanning]}
          </button>
        </form>
      )}
    </>
  );
}

interface TerminalChoiceProps {
  menu: TerminalMenu;
  onPick(index: number): Promise<void>;
  onCancel(): Promise<void>;
  onTerminal?(): void;
}

export function TerminalChoice({ menu, onPick, onCancel, onTerminal }: TerminalChoiceProps) {
  const [busy, during] = useBusy();
  // The program takes a moment to draw what was chosen.
  const [picked, setPicked] = useState<{ at: number; text: string }>();
  const main = mainOf(menu.options);
  // A menu that only the terminal can answer offers the way there in place of Cancel, provided
  // there is a handler for it; otherwise Cancel stays. `cancellable` has to be exactly false to
  // take Cancel away, so leaving it out keeps the button.
  return (
    <>
      <p>{showUnseen(menu.title)}</p>
      {menu.context && (
        <pre className="detail fade-below">
          <Written key={menu.context} text={showUnseen(menu.context)} />
        </pre>
      )}
      <Answers many={menu.options.length > 3}>
        {menu.terminalOnly && onTerminal && <MainButton onClick={onTerminal}>Open terminal</MainButton>}
        {menu.options.map((option, i) => {
          // The option just pressed shows its expected new text, and the others what the program
          // last sent.
          const text = picked?.at === i ? picked.text : option;
          // Undefined means that the option has no tick at all and stays a plain button. True and
          // false both make it a checkbox, so the test below is against undefined and not for
          // truth.
          const ticked = isTicked(text);
          // Keyed by the text without its tick, so that ticking an option keeps the same button,
          // and the focus on it, instead of replacing it.
          return (
            <button
              key={withoutTick(option)}
              type="button"
              className={`btn ${i === main ? "primary" : ""}`}
              {...(ticked !== undefined && { role: "checkbox", "aria-checked": ticked })}
              disabled={busy}
              onClick={() => {
                setPicked({ at: i, text: chosen(option) });
                // The expected text is dropped when the call ends, whether it worked or not, and
                // the button again shows what `menu` says. After a failure the tick is thus back
                // where it was.
                during(onPick(i).finally(() => setPicked(undefined)));
              }}
            >
              {ticked !== undefined && <i className="tick-box" />}
              {showUnseen(withoutTick(text))}
            </button>
          );
        })}
        {!(menu.terminalOnly && onTerminal) && menu.cancellable !== false && (
          <Button title={menu.hint} disabled={busy} onClick={() => during(onCancel())}>
            Cancel
          </Button>
        )}
      </Answers>
    </>
  );
}
