import { memo, useMemo, useState } from "react";
import { isCallOf, type OfficeToolName } from "../../shared/mcp/office";
import { counted } from "../../shared/words";
import { ToolCard } from "../chat/cards";
import { unmade } from "../chat/cards/tools/verbs";
import type { CardProps, ToolRow, ToolRun } from "../chat/row";
import { openTodo, todoPath, useTodoBrief, useTodos } from "../state/todos";
import type { ShowPicture } from "../text/pictures/pictures";
import { UmbrellaLink } from "../text/todos/TodoLink";
import { CodeWords } from "../ui/CodeWords";
import { Caret, OutlineIcon } from "../ui/Icons";
import type { IconName } from "../ui/icons";
import { type AreaRow, areasOf } from "./areas";
import { toolOf } from "./calls";
import { outcomeOf, todoOf, whisperOf } from "./callWords";
import { type Area, areaOf } from "./tools";
import "./office-line.css";

/**
 * The record is typed over Area, so a new area doesn't compile until it has an icon here.
 */
const AREA_ICON: Readonly<Record<Area, IconName>> = {
  Workflow: "workflow",
  Todos: "todo",
  Library: "library",
  Notes: "file",
  Appearance: "pen",
  Other: "flag",
};

const PLANS: readonly OfficeToolName[] = ["workflow_propose", "plan_submit"];

/** Only what makes a plan has the workflow's sign; its other steps are marks on the way. */
function iconOf(run: ToolRun): IconName {
  // This has to come before the area is looked up: both tools belong to Workflow and would get the
  // flag there. So plan_submit gives "workflow", while step_done gives "flag".
  if (PLANS.some((tool) => isCallOf(tool, run.name))) return "workflow";
  const area = areaOf(toolOf(run));
  return area === "Workflow" ? "flag" : AREA_ICON[area];
}

/**
 * Begins with the short text from outcomeOf and swaps the button for the full card on a click.
 * Nothing sets it back, but closing the call unmounts this, so it begins short again.
 */
function Outcome({ run, onImage }: { run: ToolRun; onImage: ShowPicture }) {
  const [whole, setWhole] = useState(false);
  const outcome = useMemo(() => outcomeOf(run), [run]);
  const card = <ToolCard run={run} working={false} onImage={onImage} />;
  // There is no short text for a call that has no result yet, that failed, or that brought back
  // blank lines alone. The card then stands at once, without a button.
  if (!outcome) return card;
  return (
    <>
      <pre className="printed office-outcome">
        {outcome.text}
        {outcome.more > 0 && <span className="why"> … {counted(outcome.more, "more line")}</span>}
      </pre>
      {whole ? (
        card
      ) : (
        <button type="button" className="note brightens office-more" onClick={() => setWhole(true)}>
          Call details
        </button>
      )}
    </>
  );
}

/** Leads from a call to the task that it touched. */
function TaskButton({ id }: { id: string }) {
  // Tells a board that isn't loaded yet from one that lacks the task. In the first case nothing is
  // drawn, as "removed" would be a guess; in the second the number stays as plain text, since
  // there is nothing to open.
  const known = useTodos(({ board }) => board !== undefined);
  const brief = useTodoBrief(id);
  if (!brief)
    return known && <small title={`todo#${id} is not on this project's board any more`}>todo#{id} removed</small>;
  return (
    <button
      type="button"
      className="firm note brightens office-todo"
      title={`Open todo#${id} on the Todos board`}
      onClick={() => openTodo(id)}
    >
      todo#{id} ↗
    </button>
  );
}

function CallItem({ call: { run }, onImage }: { call: ToolRow; onImage: ShowPicture }) {
  const [open, setOpen] = useState(false);
  const { bold, rest, why } = useMemo(() => whisperOf(run), [run]);
  // Undefined for a failed call, which therefore has neither a task button nor an umbrella.
  const task = todoOf(run);
  // The hook runs even without a task, because React needs the same hooks in the same order at
  // each render.
  const umbrella = useTodoBrief(task)?.parent;
  // An error on a call that unmade() recognises, such as one that was denied, isn't marked as bad.
  // Failure is asked first, so a library_skip that failed looks bad and not skipped.
  const look = run.result?.isError && !unmade(run) ? "bad" : isCallOf("library_skip", run.name) ? "skip" : "";
  return (
    <li className={`of-item ${look}`} data-row={run.id}>
      <div className="baseline of-row">
        <button type="button" className="steps-head" aria-expanded={open} onClick={() => setOpen(!open)}>
          <OutlineIcon name={iconOf(run)} size={14} />
          <span className="grow of-txt">
            {umbrella && (
              <>
                <UmbrellaLink id={umbrella} />
                <span className="why"> › </span>
              </>
            )}
            <b className="text-plain medium">{bold}</b> <CodeWords text={rest} />
            {why && (
              <span className="why">
                {" "}
                · <CodeWords text={why} />
              </span>
            )}
          </span>
        </button>
        {task && <TaskButton id={task} />}
      </div>
      {open && (
        <div className="of-card">
          <Outcome run={run} onImage={onImage} />
        </div>
      )}
    </li>
  );
}

function AreaView({ row, onImage }: { row: AreaRow; onImage: ShowPicture }) {
  const [open, setOpen] = useState(false);
  const { area, text, calls, bad, running } = row;
  // False when nothing failed, otherwise words such as "2 failed". They go into the label too,
  // because aria-label replaces the button's content for a screen reader.
  const failed = bad > 0 && `${bad} failed`;
  return (
    <section className={`steps of-area ${failed ? "bad" : ""}`} data-area={area}>
      <button
        type="button"
        className="steps-head of-head"
        aria-expanded={open}
        aria-label={`${area}: ${text}${failed ? `, ${failed}` : ""}`}
        onClick={() => setOpen(!open)}
      >
        <Caret open={open} className="of-caret" />
        <OutlineIcon name={AREA_ICON[area]} size={14} />
        <b className="firm medium of-nm">{area}</b>
        <span className={`grow of-sum ${open ? "" : "cut"}`}>
          <CodeWords text={text} />
        </span>
        {failed && <span className="failed">{failed}</span>}
      </button>
      {running && <span className="spinner" role="status" aria-label="Working" />}
      {open && (
        <ul className="breaks steps-body of-list">
          {calls.map((call) => (
            <CallItem key={call.id} call={call} onImage={onImage} />
          ))}
        </ul>
      )}
    </section>
  );
}

/** A run of calls of the office's tools: a line for each area says what was done there. */
export const OfficeLine = memo(function OfficeLine({ calls, live, onImage }: CardProps) {
  // A task is named with the one that it is part of, which may change.
  const tasks = useMemo(() => calls.flatMap(({ run }) => todoOf(run) ?? []), [calls]);
  // The paths are joined into one string so that equal paths compare as equal; a fresh array would
  // differ each time. The string is used for nothing but to have the rows below worked out again.
  const paths = useTodos(() => tasks.map((id) => todoPath(id)).join());
  // biome-ignore lint/correctness/useExhaustiveDependencies: the words name the tasks by their paths
  const areas = useMemo(() => areasOf(calls, live), [calls, live, paths]);
  // An area occurs once in the rows, so its name can be the key. An area that is open stays open
  // while more calls join it.
  return (
    <div className="of">
      {areas.map((row) => (
        <AreaView key={row.area} row={row} onImage={onImage} />
      ))}
    </div>
  );
});
