// Each run of calls of the agents' browser tool is one card in the chat, with a line for every step.
import type { ComponentType } from "react";
import { textOf } from "../../chat/cards/tools/readCall";
import { toldAs, unmade } from "../../chat/cards/tools/verbs";
import type { CardProps, CardRow, ChatRow, ThinkingRow, ToolRow, ToolRun } from "../../chat/row";
import { browserCalls } from "./commandLine";
import { describeCall, type Refs, refNames, type StepSentence } from "./describe";

export interface BrowserStep {
  line: StepSentence;
  state: "ok" | "now" | "bad" | "asks" | "unfinished";
  /** Why the command failed, or wasn't finished. */
  note?: string;
  /** Whole seconds, at the last step of a command line. */
  sec?: number;
  /** Its command line is over: what it saved is there. */
  over: boolean;
}

const callsOf = (run: ToolRun) => browserCalls(textOf(run.input, "command"));

/** By the call's input, which stays the same object: every event has all rows folded anew. */
const namesRead = new WeakMap<object, { text: string; names: Refs }>();

function namesFrom({ input, result }: ToolRun): Refs {
  if (!result) return {};
  const known = namesRead.get(input);
  if (known?.text === result.text) return known.names;
  const names = refNames(result.text);
  namesRead.set(input, { text: result.text, names });
  return names;
}

/** Folds each run of browser calls into one row, with the pauses for thought between them. */
export function groupBrowser(rows: readonly ChatRow[], Card: ComponentType<CardProps>): ChatRow[] {
  const out: ChatRow[] = [];
  const known: Record<string, string> = {};
  let refs: Refs = {};
  let calls: ToolRow[] = [];
  let thoughts: ThinkingRow[] = [];
  const close = () => {
    if (calls.length) out.push({ kind: "card", id: calls[0]!.id, calls, refs, Card }, ...thoughts);
    calls = [];
    thoughts = [];
  };
  for (const row of rows) {
    if (row.kind === "tool" && row.run.name === "Bash" && callsOf(row.run).length) {
      if (!calls.length) refs = { ...known };
      thoughts = [];
      calls.push(row);
      Object.assign(known, namesFrom(row.run));
    } else if (row.kind === "thinking" && calls.length) thoughts.push(row);
    else {
      close();
      out.push(row);
    }
  }
  close();
  return out;
}

/** Stands before what the tool itself said. */
const PREAMBLE = /^(?:Exit code \d+$|npm (?:warn|notice)\b)/i;

function reasonOf(text: string): string {
  const lines = text.split("\n").flatMap((line) => line.trim() || []);
  const line = lines.find((one) => one.startsWith("✗")) ?? lines.find((one) => !PREAMBLE.test(one)) ?? lines[0] ?? "";
  const reason = /CDP error \([^)]*\):\s*(.*)/.exec(line)?.[1] ?? line.replace(/^✗\s*/, "");
  return reason.slice(0, 160);
}

/** The steps of a run. A control is called what the page called it when the agent last read it. */
export function stepsOf({ calls, refs }: Pick<CardRow, "calls" | "refs">, working: boolean): BrowserStep[] {
  const known: Record<string, string> = { ...refs };
  return calls.flatMap(({ run }) => {
    const { result, sec } = run;
    const how = unmade(run);
    const steps = callsOf(run).map((call, at, all): BrowserStep => {
      const isLast = at === all.length - 1;
      const done = describeCall(call, known, isLast ? result?.text : undefined);
      const line = { ...done, verb: toldAs(done.verb, how) };
      const step = { line, over: result !== undefined, ...(isLast && sec && { sec }) };
      if (how === "asks") return { ...step, state: "asks" };
      if (how === "denied") {
        const { text, denied } = result!;
        const note =
          at === 0 && (denied!.byPerson ? text : `Claude Code did not allow this command. ${reasonOf(text)}`);
        return { ...step, state: "bad", ...(note && { note }) };
      }
      const note = isLast && result?.isError ? reasonOf(result.text) : undefined;
      if (how) return { ...step, state: how, ...(note && { note }) };
      if (note !== undefined) return { ...step, state: "bad", note };
      return { ...step, state: isLast && !result && working ? "now" : "ok" };
    });
    Object.assign(known, namesFrom(run));
    return steps;
  });
}

/** The site that was opened last. */
export function hostOf(steps: readonly BrowserStep[]): string | undefined {
  const link = steps.findLast(({ line }) => line.link && URL.canParse(line.link))?.line.link;
  return link && new URL(link).host;
}
