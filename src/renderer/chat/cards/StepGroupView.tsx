/*
 * Draws a group of an agent's steps as a section that folds. While the group is active, the head
 * counts the steps and the body holds the latest ones; afterwards `Account` words the head from
 * `groupLabel` and `groupSummary`. What the person clicked is kept in the view's state and goes
 * before what `active` would choose.
 */
import { memo, useMemo, useState } from "react";
import { spanLabel } from "../../../shared/times";
import type { ShowPicture } from "../../text/pictures/pictures";
import type { GroupRow } from "../row";
import { groupLabel, groupSummary } from "./foldedSteps";
import { ToolCard } from "./tools/ToolCard";
import "./steps.css";
import { counted } from "../../../shared/words";
import { Caret } from "../../ui/Icons";

export interface StepGroupViewProps {
  group: GroupRow;
  /** The agent works, and this is the newest thing it did. */
  active: boolean;
  onImage: ShowPicture;
}

/** So many steps stay in sight while the agent works. */
const LATEST = 3;

function Account({ steps }: { steps: GroupRow["steps"] }) {
  // Worked out again only when `steps` is another array, so a step changed in place would leave
  // the old label standing.
  const { text, tests } = useMemo(() => groupLabel(steps), [steps]);
  const { commands } = groupSummary(steps);
  return (
    <>
      {text || `Ran ${counted(commands, "command")}`}
      <Thought steps={steps} />
      {tests && <span className={tests.bad ? "bad" : "text-ok"}> · {tests.text}</span>}
    </>
  );
}

function Thought({ steps }: { steps: GroupRow["steps"] }) {
  // Tool steps, and thoughts whose length isn't known, count as 0. With a sum of 0 the component
  // returns false, which React draws as nothing.
  const sec = steps.reduce((sum, step) => sum + ((step.kind === "thinking" && step.took) || 0), 0);
  return sec > 0 && ` · thought ${spanLabel(sec)}`;
}

/** The steps an agent took between two replies: its latest while it works, one line of account after. */
export const StepGroupView = memo(function StepGroupView({
  group: { id, steps },
  active,
  onImage,
}: StepGroupViewProps) {
  // Undefined until the first click. Until then the group is open while active and folds by itself
  // when the work ends; after a click it stays as chosen.
  const [choice, setChoice] = useState<boolean>();
  const [all, setAll] = useState(false);
  const open = choice ?? active;
  // With five steps in an active group the last three show and `hidden` is 2, which the button
  // offers as earlier steps. Once the group is no longer active, opening it shows them all.
  const shown = active && !all ? steps.slice(-LATEST) : steps;
  const hidden = steps.length - shown.length;
  const { failed, denied, unfinished, sec } = groupSummary(steps);
  // Facts that don't apply become false and are filtered out before joining, so no stray
  // separators appear.
  const facts = [
    failed > 0 && `${failed} failed`,
    denied > 0 && `${denied} denied`,
    unfinished > 0 && `${unfinished} unfinished`,
    sec > 0 && spanLabel(sec),
  ];
  // Relies on a group having at least one step. It is also compared by identity below, so that
  // only the newest card is marked as working.
  const last = steps.at(-1)!;
  // The newest step is over when it is a thought or a call with a result. If the agent still works
  // then, the "Thinking…" line fills the gap until the next step.
  const between = active && (last.kind === "thinking" || last.run.result !== undefined);

  return (
    <section className={`steps ${active ? "active" : ""} ${open ? "open" : ""}`} data-row={id}>
      <button type="button" className="steps-head" aria-expanded={open} onClick={() => setChoice(!open)}>
        <Caret open={open} className="tc-caret" />
        <span className="grow cut">
          {active ? (
            <>
              Working · {steps.length} steps
              <Thought steps={steps} />
            </>
          ) : (
            <Account steps={steps} />
          )}
        </span>
        <span className={`act-fact ${failed ? "bad" : ""}`}>{facts.filter(Boolean).join(" · ")}</span>
      </button>
      {open && (
        <div className="steps-body">
          {hidden > 0 && (
            <button type="button" className="note tc-more" onClick={() => setAll(true)}>
              {counted(hidden, "earlier step")}
            </button>
          )}
          {shown.map((step) =>
            step.kind === "tool" ? (
              <ToolCard key={step.id} run={step.run} working={active && step === last} onImage={onImage} />
            ) : (
              <p key={step.id} className="across steps-thought">
                <span className="dot" />
                {step.took === undefined ? "Thought about it" : `Thought for ${spanLabel(step.took)}`}
              </p>
            ),
          )}
          {between && (
            <p className="across steps-thought live" role="status">
              <span className="dot" />
              Thinking…
            </p>
          )}
        </div>
      )}
      {active && <span className="act-bar" aria-hidden="true" />}
    </section>
  );
});
