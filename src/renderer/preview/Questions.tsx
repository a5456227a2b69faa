/*
 * Asks the person what the page or the browser needs to know, one question at a time, and passes
 * the answer on. `Questions` chooses the look by kind: a card for site permissions, certificates
 * and the page's own dialogs, a popup at the place of the field for lists, values and files. Each
 * look answers through the same callback, to which `Questions` adds the id; `false` means declined
 * or dismissed. The id is also the `key`, so a following question of the same kind starts with
 * fresh state. Dialogs and popups take the keyboard only from someone who was already working at
 * the page.
 */
import {
  type ComponentProps,
  type FormEvent,
  type KeyboardEvent,
  type ReactNode,
  useEffect,
  useRef,
  useState,
} from "react";
import type { PreviewAnswer, PreviewBox, PreviewQuestion } from "../../shared/preview";
import { type SiteQuestion, sitePrompt } from "../../shared/sitePrompt";
import { Guarded } from "../guard/Guarded";
import { useReadFirst } from "../prompts/useReadFirst";
import { Button, Field } from "../ui/Controls";
import { withKeyboard } from "../ui/keyboard";
import { Popup } from "../ui/Popup";
import { useDismiss } from "../ui/popups";
import { qm } from "../ui/qm";
import { run } from "../ui/toasts";

/**
 * Narrows the union to the questions of the given kinds, so that `Of<"files">` has `accept` and
 * `multiple` without a check.
 */
type Of<Kind extends PreviewQuestion["kind"]> = Extract<PreviewQuestion, { kind: Kind }>;
/**
 * Already bound to one question, unlike `onAnswer` in `QuestionsProps`, which wants the id too.
 */
type Answer = (answer: PreviewAnswer) => void;

/**
 * The three form props are for cards that handle the keyboard, as `Saying` does; `Site` leaves
 * them out.
 */
interface CardProps extends Pick<ComponentProps<"form">, "ref" | "tabIndex" | "onKeyDown"> {
  label: string;
  children: ReactNode;
  yes: string;
  /**
   * Without it the card has no declining button, as for an alert.
   */
  no?: string;
  danger?: boolean;
  onYes(): void;
  onNo?(): void;
}

/** By itself it never takes the keyboard: the person may be typing elsewhere. */
function Card({ label, children, yes, no, danger, onYes, onNo, ref, ...rest }: CardProps) {
  // Both the button and `requestSubmit` end up here. Without `preventDefault` the browser would
  // submit the form itself and navigate the window.
  const submit = (event: FormEvent) => {
    event.preventDefault();
    onYes();
  };
  // `rest` is spread last, so a caller's `tabIndex` or `onKeyDown` wins over one of the same name
  // from `useReadFirst`. The `ref` is handed to that hook instead of being set here.
  return (
    <form className="web-card" aria-label={label} onSubmit={submit} {...useReadFirst(label, ref)} {...rest}>
      <strong>{label}</strong>
      {children}
      <div className="choices answers">
        {no && <Button onClick={onNo}>{no}</Button>}
        <button type="submit" className={`btn ${danger ? "danger" : "primary"}`}>
          {yes}
        </button>
      </div>
    </form>
  );
}

/**
 * Gives the card no `ref`, so a permission never pulls the keyboard to itself, not even from
 * someone typing at the page.
 */
function Site({ question, agentName, onAnswer }: { question: SiteQuestion; agentName: string; onAnswer: Answer }) {
  const { title, means, about, yes, no } = sitePrompt(question, agentName);
  return (
    <Card
      label={title}
      yes={yes}
      no={no}
      danger={question.kind === "certificate"}
      onYes={() => onAnswer(true)}
      onNo={() => onAnswer(false)}
    >
      <p>{means}</p>
      <p className="web-address">{about}</p>
      {question.kind === "site" && <p className="note">You are asked once for each site.</p>}
    </Card>
  );
}

/**
 * The kinds that are left for the `default` branch of `Questions`.
 */
type Said = Of<"alert" | "confirm" | "prompt" | "leave">;

/**
 * Outside a `.web-place` the chain gives undefined, which the comparison turns into false.
 */
const isAtPage = (element: Element) => element.closest(".web-place")?.contains(document.activeElement) === true;

/** As a `ref`, of what the page opens: whoever was typing there goes on here, and whoever is elsewhere by then stays there. */
const withKeyboardOfPage = (element: HTMLElement | null) =>
  element && isAtPage(element) ? withKeyboard(element, element.closest(".web-place")) : undefined;

function Saying({ question, onAnswer }: { question: Said; onAnswer: Answer }) {
  const { kind, text } = question;
  // Only the starting text; the `key` set by `Questions` keeps it from leaking into the next
  // prompt.
  const [value, setValue] = useState(question.value);
  const leaves = kind === "leave";
  const onKeyDown = (event: KeyboardEvent<HTMLFormElement>) => {
    const onButton = event.target instanceof HTMLButtonElement;
    // Enter on a button is left to the browser: on "Stay" it has to press that button, not submit
    // the form and leave.
    if (event.key !== "Escape" && (event.key !== "Enter" || onButton)) return;
    event.preventDefault();
    event.stopPropagation();
    // Escape declines even an alert, which shows no button for it. Enter has to submit by hand,
    // because the focus may be on the form itself, where the browser wouldn't do it.
    if (event.key === "Escape") onAnswer(false);
    else event.currentTarget.requestSubmit();
  };
  // A prompt has a field to take the keyboard. The other kinds have none, so `tabIndex` -1 makes
  // the form itself focusable from code without adding a stop for Tab.
  return (
    <Card
      label={leaves ? "Leave this page?" : "The page says"}
      yes={leaves ? "Leave" : "OK"}
      no={kind === "alert" ? undefined : leaves ? "Stay" : "Cancel"}
      onYes={() => onAnswer(kind === "prompt" ? value : true)}
      onNo={() => onAnswer(false)}
      ref={withKeyboardOfPage}
      tabIndex={kind === "prompt" ? undefined : -1}
      onKeyDown={onKeyDown}
    >
      {leaves ? <p>What you entered there may be lost.</p> : <p className="said">{text}</p>}
      {kind === "prompt" && (
        <Field aria-label="Your answer" value={value} onFocus={({ target }) => target.select()} onChange={setValue} />
      )}
    </Card>
  );
}

/**
 * `box` is in pixels of the page, `fit` is how large the page is drawn, with 1 as full size.
 */
interface HangingProps {
  box: PreviewBox;
  fit: number;
  onAnswer: Answer;
  children: ReactNode;
}

/** Hangs on the place of the page where the browser would have opened it. */
function Hanging({ box, fit, onAnswer, children }: HangingProps) {
  const anchor = useRef<HTMLDivElement>(null);
  // Closing the popup without a choice is an answer too, so the question doesn't stay open.
  useDismiss(anchor, true, () => onAnswer(false));
  // With `fit` 0.5, a field at x 200 that is 120 wide gets its anchor at 100, 60 wide.
  const style = { left: box.x * fit, top: box.y * fit, width: box.width * fit, height: box.height * fit };
  return (
    <div ref={anchor} className="web-anchor pop-anchor" style={style}>
      <Popup label="Choose" className="web-pop">
        {children}
      </Popup>
    </div>
  );
}

/**
 * The most rows that a list shows at once; longer ones scroll.
 */
const ROWS = 12;

/**
 * The answer is the entry's index in `entries`, so nothing here may reorder or drop entries.
 */
function List({ question, onAnswer }: { question: Of<"list">; onAnswer: Answer }) {
  const { entries } = question;
  // Runs of neighbours with the same group, `from` included and `to` not. Groups A, A, "", B
  // become A 0–2, "" 2–3 and B 3–4. A name that comes back later starts a new run, which keeps the
  // order.
  const groups: { name: string; from: number; to: number }[] = [];
  entries.forEach(({ group }, i) => {
    const last = groups.at(-1);
    if (last?.name === group) last.to = i + 1;
    else groups.push({ name: group, from: i, to: i + 1 });
  });
  const option = ({ label, disabled }: (typeof entries)[number], i: number) => (
    <option key={i} value={i} disabled={disabled}>
      {label}
    </option>
  );
  // Each named group takes a row for its heading: 5 entries in 2 named groups ask for 7 rows, 40
  // entries for the full 12. The lower bound of 2 matters because a `select` of size 1 would be
  // drawn as a closed dropdown.
  const named = groups.filter(({ name }) => name).length;
  return (
    <select
      ref={withKeyboardOfPage}
      className="web-list"
      aria-label="Choose"
      size={Math.max(2, Math.min(ROWS, entries.length + named))}
      defaultValue={entries.findIndex(({ selected }) => selected)}
      // The arrow keys only go through it.
      onClick={({ target }) =>
        target instanceof HTMLOptionElement && !target.disabled && onAnswer(Number(target.value))
      }
      onKeyDown={(event) => {
        if (event.key !== "Enter" && event.key !== "Tab") return;
        event.preventDefault();
        // `selectedIndex` doesn't count headings, so it equals the index in `entries`. The first
        // entry answers 0, which must stay distinct from `false`.
        onAnswer(event.currentTarget.selectedIndex < 0 ? false : event.currentTarget.selectedIndex);
      }}
    >
      {groups.map(({ name, from, to }) => {
        // `i` starts at 0 in each run, so `from` is added: the first option of a run that begins
        // at 2 gets the value 2.
        const options = entries.slice(from, to).map((entry, i) => option(entry, from + i));
        return name ? (
          <optgroup className="note" key={from} label={name}>
            {options}
          </optgroup>
        ) : (
          options
        );
      })}
    </select>
  );
}

/** It takes all keys, which whoever writes elsewhere would lose: for them a click on the field opens it. */
function openPicker(input: HTMLInputElement): void {
  if (!isAtPage(input)) return;
  try {
    input.showPicker();
  } catch {
    // The press that asked for it is too long ago: a click on the field opens it.
  }
}

function Value({ question, onAnswer }: { question: Of<"field">; onAnswer: Answer }) {
  const { type, value, min, max, step } = question;
  const input = useRef<HTMLInputElement>(null);
  // The form's `ref` has run by now and may have moved the keyboard into the form. That still lies
  // in the page's place, so the check in `openPicker` holds.
  useEffect(() => openPicker(input.current!), []);
  const submit = (event: FormEvent) => {
    event.preventDefault();
    // Read from the element, since React doesn't control it. An emptied field answers "", which is
    // not the same as `false`.
    onAnswer(input.current!.value);
  };
  // Empty limits are left off the input altogether. Because of `noValidate`, the limits never stop
  // the form from being submitted.
  const limits = { min: min || undefined, max: max || undefined, step: step || undefined };
  return (
    <form ref={withKeyboardOfPage} className="across web-field" noValidate onSubmit={submit}>
      <input ref={input} className="field" aria-label="New value" type={type} defaultValue={value} {...limits} />
      <button type="submit" className="btn small primary">
        Set
      </button>
    </form>
  );
}

function Files({ question, onAnswer }: { question: Of<"files">; onAnswer: Answer }) {
  const { accept, multiple } = question;
  const input = useRef<HTMLInputElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: once
  useEffect(() => {
    const field = input.current!;
    // The browser fires this when the file dialog is closed without a choice. The listener goes
    // away together with the input.
    field.addEventListener("cancel", () => onAnswer(false));
    openPicker(field);
    // What comes back serves as the cleanup of the effect, or is undefined if the person is
    // elsewhere.
    return withKeyboardOfPage(field);
  }, []);
  // All paths are gathered before the answer goes out. If one of three files has an empty path,
  // none is passed on and the question stays open.
  const give = (files: File[]) =>
    run(async () => {
      const paths = await Promise.all(files.map(qm.pathOf));
      if (paths.includes("")) throw new Error("This file has no place on this computer, so the page can't read it.");
      onAnswer(paths);
    });
  return (
    <input
      ref={input}
      className="web-files"
      type="file"
      aria-label="Files for the page"
      accept={accept}
      multiple={multiple}
      onChange={(event) => give([...event.target.files!])}
    />
  );
}

interface QuestionsProps {
  questions: readonly PreviewQuestion[];
  agentName: string;
  fit: number;
  onAnswer(question: string, answer: PreviewAnswer): void;
}

/** What waits for the person on the page: the first one shows, and the next when that is answered. */
export function Questions({ questions, agentName, fit, onAnswer }: QuestionsProps) {
  const question = questions[0];
  if (!question) return null;
  const answer = (given: PreviewAnswer) => onAnswer(question.id, given);
  const props = { onAnswer: answer };
  // TypeScript checks the last branch: a new kind of question without a case of its own wouldn't
  // fit what `Saying` accepts.
  switch (question.kind) {
    case "site":
    case "certificate":
      return (
        <Guarded>
          <Site key={question.id} question={question} agentName={agentName} {...props} />
        </Guarded>
      );
    case "list":
    case "field":
    case "files":
      return (
        <Hanging key={question.id} box={question.box} fit={fit} {...props}>
          {question.kind === "list" ? (
            <List question={question} {...props} />
          ) : question.kind === "field" ? (
            <Value question={question} {...props} />
          ) : (
            <Files question={question} {...props} />
          )}
        </Hanging>
      );
    default:
      return <Saying key={question.id} question={question} {...props} />;
  }
}
