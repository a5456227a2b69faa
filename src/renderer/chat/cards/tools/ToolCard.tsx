/*
 * Picks the card for one tool call and draws two kinds itself: a shell command that unfolds, and
 * the card for the other tools, known or not. ToolCard routes by registered claim first and then
 * by name. CommandCard and BuiltIn work out state and wording from the run and hand them to Frame,
 * which adds the class names and the result's pictures. The memos compare by identity, so a
 * changed run has to arrive as a new object.
 */
import { memo, type ReactNode, useContext, useMemo, useState } from "react";
import { parseMcpName } from "../../../../shared/mcp/tools";
import { spanLabel } from "../../../../shared/times";
import { showUnseen } from "../../../../shared/unseen";
import { Code } from "../../../text/code/Code";
import { Picture, type ShowPicture } from "../../../text/pictures/pictures";
import { AgentIdContext } from "../../../ui/links";
import type { ToolRun } from "../../row";
import { McpCard } from "../mcp/McpCard";
import { ToolLookupLine } from "../mcp/ToolLookupLine";
import { MonitorCard } from "../watch/MonitorCard";
import { ScheduleCard, UnscheduleLine } from "../watch/ScheduleCard";
import { type Look, output, tell } from "./builtIn";
import { type CallState, stateOf, textOf } from "./readCall";
import { toolCardFor } from "./registry";
import { testResult } from "./testResult";
import { bashTitle } from "./titles";
import { unmade } from "./verbs";
import "./tools.css";
import { Caret } from "../../../ui/Icons";

export interface ToolCardProps {
  run: ToolRun;
  /** The agent works: a call without a result is still going. */
  working: boolean;
  onImage: ShowPicture;
}

const joined = (...parts: (string | undefined | false)[]) => parts.filter(Boolean).join(" · ");
/**
 * A span of 0 seconds still gets a label; only a missing one gives false, which joined drops.
 */
const timeOf = ({ sec }: ToolRun) => sec !== undefined && spanLabel(sec);

/** How a call stands, at the right of its head. */
function stateText(run: ToolRun, state: CallState, denied = "denied"): string {
  // What unmade reports is told before the state. The default for denied yields to any string,
  // even an empty one, so a card can keep this place blank.
  const how = unmade(run);
  if (how === "denied") return denied;
  if (how) return how === "asks" ? "" : how;
  return state === "running" ? "running…" : joined(state === "failed" && "✗ failed", timeOf(run));
}

interface FrameProps {
  run: ToolRun;
  state: CallState;
  look?: Look;
  bad?: boolean;
  head: ReactNode;
  children?: ReactNode;
  onImage: ShowPicture;
}

/**
 * One class tells how the call stands: what unmade reports wins, then failure, then the state.
 * With bad set, a command counts as failed even if its own result is no error. A picture opens
 * alone, without a set.
 */
function Frame({ run, state, look, bad, head, children, onImage }: FrameProps) {
  return (
    <article
      className={`tc ${look ?? ""} ${unmade(run) ?? (bad || state === "failed" ? "failed" : state)}`}
      data-row={run.id}
    >
      {head}
      {children && <div className="tc-sec">{children}</div>}
      {run.images?.map((src, i) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a result's pictures never move
        <Picture key={i} src={src} label={`${run.name} result`} onOpen={(address) => onImage(address)} />
      ))}
    </article>
  );
}

/** The command without what only trims its output. */
const shortCommand = (command: string) =>
  command
    .split("\n", 1)[0]!
    .replace(/\s*2>&1/g, "")
    .replace(/\s*(?<!\|)\|\s*(?:tail|head)\b.*$/, "")
    .trim();

/** A shell command: folded, since its one line tells most of it. */
function CommandCard({ run, working, onImage }: ToolCardProps) {
  const [open, setOpen] = useState(false);
  const { input, result } = run;
  const state = stateOf(run, working);
  // The head shows this through shortCommand, which turns "npm test 2>&1 | tail -20" into "npm
  // test" but leaves a double bar alone. The tooltip and the unfolded code have it whole.
  const command = textOf(input, "command");
  const description = textOf(input, "description").trim();
  const tests = useMemo(() => result && testResult(command, result.text), [command, result]);
  // A recognised test run is told in place of the plain state. A call that asks gets its words
  // here, since stateText leaves that case blank.
  const told = tests
    ? joined(`${tests.bad ? "✗" : "✓"} ${tests.text.replace(/^tests /, "")}`, timeOf(run))
    : run.asks
      ? "wants to run"
      : stateText(run, state);
  return (
    <Frame
      run={run}
      state={state}
      look="terminal"
      bad={tests?.bad}
      onImage={onImage}
      head={
        <button
          type="button"
          className="baseline tc-head"
          aria-expanded={open}
          title={open ? "Fold" : "Show the command and its output"}
          onClick={() => setOpen(!open)}
        >
          <Caret open={open} className="tc-caret" />
          <span className="fill cut tc-line" title={showUnseen(command)}>
            <code>
              <span aria-hidden="true">$ </span>
              {showUnseen(shortCommand(command) || bashTitle(input))}
            </code>
            <span className="tc-quiet"> {showUnseen(description)}</span>
          </span>
          <span className={`act-fact tc-state ${tests && !tests.bad ? "passed" : ""}`}>{told}</span>
        </button>
      }
    >
      {open && (
        <>
          <Code text={command} language="shell" className="tc-cmd" prompt="$ " />
          {output(run)}
        </>
      )}
    </Frame>
  );
}

function BuiltIn({ run, working, onImage }: ToolCardProps) {
  const state = stateOf(run, working);
  const { head, body, look, sheet, denied } = useMemo(() => tell(run), [run]);
  // Needed apart from stateText because a file change shows its line counts there instead and adds
  // the time itself. A failed or unfinished change goes back to stateText.
  const time = timeOf(run);
  return (
    <Frame
      run={run}
      state={state}
      look={look}
      onImage={onImage}
      head={
        <div className="baseline tc-head">
          {sheet && <span className="cut tc-name">{sheet.name}</span>}
          <span className="fill cut tc-line">{head}</span>
          {sheet && state !== "failed" && unmade(run) !== "unfinished" ? (
            <span className="act-fact tc-state">
              <ins className="text-ok">+{sheet.delta.added}</ins> <del className="text-bad">−{sheet.delta.removed}</del>
              {time && ` · ${time}`}
            </span>
          ) : (
            <span className="act-fact tc-state" title={state === "failed" ? run.result?.text.slice(0, 400) : undefined}>
              {stateText(run, state, denied)}
            </span>
          )}
        </div>
      }
    >
      {body}
    </Frame>
  );
}

/** One tool call: what it did in words, how it stands, and what a reader may want to look at. */
export const ToolCard = memo(function ToolCard(props: ToolCardProps) {
  // Read before the returns below, as a hook must run on each render.
  const agentId = useContext(AgentIdContext);
  const { run, working, onImage } = props;
  // Registered cards are asked first and so can take over any name, Bash and MCP tools included.
  const claimed = toolCardFor(run);
  if (claimed) return <claimed.Card run={run} agentId={agentId} working={working} />;
  if (run.name === "Monitor") return <MonitorCard run={run} />;
  if (run.name === "Schedule") return <ScheduleCard run={run} />;
  if (run.name === "Unschedule") return <UnscheduleLine run={run} />;
  // The name mcp__docs__search gives the server docs and the tool search, both spread into the
  // card. A name of another form gives undefined and goes on.
  const ofServer = parseMcpName(run.name);
  if (ofServer) return <McpCard {...ofServer} run={run} state={stateOf(run, working)} onImage={onImage} />;
  if (run.name === "ToolSearch") return <ToolLookupLine run={run} state={stateOf(run, working)} />;
  return run.name === "Bash" ? <CommandCard {...props} /> : <BuiltIn {...props} />;
});
