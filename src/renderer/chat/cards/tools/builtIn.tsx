// How each known tool tells what it did.
import type { ReactNode } from "react";
import { baseName } from "../../../../shared/paths";
import { type LineDelta, lineDelta } from "../../../text/diff";
import { Markdown } from "../../../text/markdown/Markdown";
import type { ToolRun } from "../../row";
import { Diff, File, Output } from "./pieces";
import { listOf, textOf } from "./readCall";
import { toldAs, unmade } from "./verbs";

/** Which instrument a card is drawn as. */
export type Look = "terminal" | "sheet" | "index" | "web";

/**
 * What BuiltIn needs to draw a call. Without a look the card gets no extra class; with a sheet the
 * line counts stand in place of the state, unless the call failed or was left unfinished.
 */
interface Telling {
  head: ReactNode;
  body?: ReactNode;
  look?: Look;
  /** A sheet's file and how much of it changed. */
  sheet?: { name: string; delta: LineDelta };
  /** Stands at its end when the person denied it. */
  denied?: string;
}

const Quiet = ({ children }: { children: ReactNode }) => <span className="tc-quiet">{children}</span>;

/** What it did, or wants to do. */
const did = (done: string, run: ToolRun) => toldAs(done, unmade(run));

/** Of a call that the person denied, only what they said with it. */
export function output({ result }: ToolRun) {
  if (!result?.text) return undefined;
  const { text, isError, denied } = result;
  // A denial by the person shows their words or nothing; any other denial keeps its text.
  return denied?.byPerson ? denied.words && <Output text={denied.words} /> : <Output text={text} error={isError} />;
}
/**
 * Falsy for a call that went well, and Frame then draws no section.
 */
const failure = (run: ToolRun) => run.result?.isError && output(run);

interface Change {
  from: string;
  to: string;
}

const changeOf = (edit: Record<string, unknown>): Change => ({
  from: textOf(edit, "old_string"),
  to: textOf(edit, "new_string"),
});

const SHOWN_EDITS = 4;

/**
 * The delta adds up over all changes: six edits of +2 −1 each tell +12 −6, though only four diffs
 * are drawn. The result's text joins them only for a call that unmade reports; for a failure,
 * BuiltIn puts the start of that text in the tooltip of the state.
 */
function sheet(done: string, run: ToolRun, changes: readonly Change[], count?: ReactNode): Telling {
  const { input } = run;
  const path = textOf(input, "file_path");
  const deltas = changes.map(({ from, to }) => lineDelta(from, to));
  const sum = (side: keyof LineDelta) => deltas.reduce((all, delta) => all + delta[side], 0);
  return {
    look: "sheet",
    sheet: { name: baseName(path), delta: { added: sum("added"), removed: sum("removed") } },
    head: (
      <>
        {did(done, run)} <File path={path} />
        {count}
      </>
    ),
    body: (
      <>
        {changes.slice(0, SHOWN_EDITS).map((change, i) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: a call's edits never move
          <Diff key={i} {...change} />
        ))}
        {unmade(run) && output(run)}
      </>
    ),
  };
}

function found(done: string, run: ToolRun): Telling {
  const path = textOf(run.input, "path");
  return {
    look: "index",
    head: (
      <>
        {did(done, run)} <code>{textOf(run.input, "pattern")}</code>
        {path && <Quiet> in {path}</Quiet>}
      </>
    ),
    body: output(run),
  };
}

function delegated(run: ToolRun): Telling {
  const { input } = run;
  // Falls back on the empty string, which is what textOf gives for a missing argument; a check for
  // undefined would never get to the second name.
  const what = textOf(input, "description") || textOf(input, "subagent_type");
  return {
    head: (
      <>
        {did("Delegated", run)} <Quiet>{what}</Quiet>
      </>
    ),
    body: output(run),
  };
}

function todos({ input }: ToolRun): Telling {
  return {
    head: "Updated the to-do list",
    body: (
      <ul className="tc-todos">
        {listOf(input, "todos").map((todo, i) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: the list as it was then
          <li key={i} data-status={textOf(todo, "status")}>
            {textOf(todo, "content")}
          </li>
        ))}
      </ul>
    ),
  };
}

function asked(run: ToolRun): Telling {
  const questions = listOf(run.input, "questions");
  return {
    head: questions.length === 1 ? "Asked a question" : `Asked ${questions.length} questions`,
    denied: "no answer",
    body: (
      <>
        <ul className="tc-questions">
          {questions.map((question, i) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: a call's questions never move
            <li key={i}>{textOf(question, "question")}</li>
          ))}
        </ul>
        {output(run)}
      </>
    ),
  };
}

/** What the person answered to a plan. */
function planAnswer({ text, isError, denied }: NonNullable<ToolRun["result"]>): string {
  // Only an error can be a refusal, and an error that is not the person's own denial shows its
  // text unchanged.
  if (!isError) return "You approved the plan.";
  if (!denied?.byPerson) return text;
  return denied.words ? `You sent the plan back: ${denied.words}` : "You rejected the plan.";
}

/**
 * Keyed by the exact tool name; a name without an entry is told by unknown.
 */
const TOOLS: Readonly<Record<string, (run: ToolRun) => Telling>> = {
  Read: (run) => ({
    head: (
      <>
        {did("Read", run)} <File path={textOf(run.input, "file_path")} />
      </>
    ),
    body: failure(run),
  }),
  // The call carries no earlier content, so a write is told as a change from empty text.
  Write: (run) => sheet("Wrote", run, [{ from: "", to: textOf(run.input, "content") }]),
  Edit: (run) => sheet("Edited", run, [changeOf(run.input)]),
  MultiEdit: (run) => {
    // listOf has dropped entries that are not objects, so the number in the head leaves them out.
    const changes = listOf(run.input, "edits").map(changeOf);
    return sheet("Edited", run, changes, <Quiet> ({changes.length} changes)</Quiet>);
  },
  Grep: (run) => found("Searched for", run),
  Glob: (run) => found("Found files", run),
  WebFetch: (run) => ({
    look: "web",
    head: (
      <>
        {did("Fetched", run)} <code>{textOf(run.input, "url")}</code>
      </>
    ),
    body: failure(run),
  }),
  // Has no body, so what the search answered is not drawn, and the text of an error is seen only
  // in the tooltip of the state.
  WebSearch: (run) => ({
    look: "web",
    head: (
      <>
        {did("Searched the web for", run)} <code>{textOf(run.input, "query")}</code>
      </>
    ),
  }),
  Task: delegated,
  Agent: delegated,
  TodoWrite: todos,
  TaskCreate: ({ input }) => ({
    head: (
      <>
        Added task <Quiet>{textOf(input, "subject")}</Quiet>
      </>
    ),
  }),
  // Without a status, a call for task 3 reads "Task 3 → updated".
  TaskUpdate: ({ input }) => ({
    head: (
      <>
        Task {textOf(input, "taskId")} → <b>{textOf(input, "status") || "updated"}</b>
      </>
    ),
  }),
  // The empty denied leaves the state blank, as planAnswer tells the refusal in the body. With
  // neither a plan nor an error, the answer is left out.
  ExitPlanMode: ({ input, result }) => ({
    head: "Proposed a plan",
    denied: "",
    body: (
      <>
        {textOf(input, "plan") && (
          <div className="box tc-plan">
            <Markdown text={textOf(input, "plan")} />
          </div>
        )}
        {result && (textOf(input, "plan") || result.isError) && <p>{planAnswer(result)}</p>}
      </>
    ),
  }),
  AskUserQuestion: asked,
};

/**
 * The cut is made after the input is turned into text, so it may fall in the middle of a value.
 */
const SHOWN_JSON = 600;

/** A tool that no card knows: its name and what it was given. */
const unknown = (run: ToolRun): Telling => ({
  head: <b>{run.name}</b>,
  body: (
    <>
      <pre className="tc-json">{JSON.stringify(run.input, null, 1).slice(0, SHOWN_JSON)}</pre>
      {output(run)}
    </>
  ),
});

/**
 * Looks at own keys only: a tool named constructor would otherwise find an inherited function
 * instead of going to unknown.
 */
export const tell = (run: ToolRun): Telling => (Object.hasOwn(TOOLS, run.name) ? TOOLS[run.name]! : unknown)(run);
