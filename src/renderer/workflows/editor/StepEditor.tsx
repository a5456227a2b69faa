/*
 * Lets a person edit the steps of a draft, as a chart with a settings panel when there is room and
 * as a plain list when there isn't. Both forms show the workflow held by `useDraftEdits` and hand
 * complete new workflows to its `change`; the step functions build those from the current one. The
 * chart also keeps which step is picked, by its index, so its edits say which index to pick
 * afterwards. Focus needs care there, since the settings panel and the cards can vanish while the
 * keyboard is in them.
 */
import { type ReactNode, useCallback, useEffect, useLayoutEffect, useMemo, useRef, useState } from "react";
import type { ListedItem } from "../../../shared/library/items";
import { counted } from "../../../shared/words";
import { STEPS_MAX, type WorkflowDef } from "../../../shared/workflows/definition";
import type { DraftView } from "../../../shared/workflows/drafts";
import { SmallButton, Wrong } from "../../ui/Controls";
import { IconButton } from "../../ui/Icons";
import { openAndFocus, takeOver } from "../../ui/keyboard";
import { useEsc } from "../../ui/popups";
import { qm } from "../../ui/qm";
import { onResize } from "../../ui/together";
import { AddStepMenu } from "../flow/AddStepMenu";
import { cardAt, FlowCanvas, type FlowEdits, leaveCard } from "../flow/FlowCanvas";
import { addStep, duplicateStep, insertStepAt, moveAfter, moveStep, moveStepTo, removeStep } from "../flow/stepEdit";
import { StepInspector } from "./StepInspector";
import { type DraftEdits, useDraftEdits } from "./useDraftEdits";

/** In less than that, dragging would fight with scrolling. */
const FLOW_MIN = 520;

interface StepEditorProps extends DraftEdits {
  marks: Readonly<Record<string, "new" | "changed">>;
}

/**
 * Loads the library's skills once on mount, sorted by id. The list is empty until they arrive and
 * stays empty if loading fails, so callers must do without it.
 */
function useSkills(): readonly ListedItem[] {
  const [skills, setSkills] = useState<readonly ListedItem[]>([]);
  useEffect(() => {
    const byId = (a: ListedItem, b: ListedItem) => (a.id < b.id ? -1 : 1);
    qm.library.list().then(
      ({ items }) => setSkills(items.filter(({ kind }) => kind === "skill").sort(byId)),
      () => {},
    );
  }, []);
  return skills;
}

/** The steps of the builder's draft, as a chart or as a list. */
export function StepEditor({ agentId, folder, view, marks, onWaits, onView }: StepEditorProps) {
  const { workflow, problem, change, undo } = useDraftEdits({ agentId, folder, view, onWaits, onView });
  const skills = useSkills();
  const frame = useRef<HTMLDivElement>(null);
  // Starts as the chart, until the first measurement comes in.
  const [wide, setWide] = useState(true);
  // A frame 519 pixels wide gets the list, one of 520 the chart. What `onResize` returns is passed
  // back to React as the effect's cleanup.
  useEffect(() => onResize(({ contentRect }) => setWide(contentRect.width >= FLOW_MIN), frame.current!), []);
  const { edited = 0, skills: states } = view;
  // Shown for a problem too, even with no edits counted, so the way back is there when a change
  // isn't accepted. When it is falsy, the chart shows its hint in this place.
  const undoing = (edited > 0 || problem) && (
    <p className="note">
      {edited > 0 && `You edited ${counted(edited, "thing")}.`}{" "}
      <button type="button" className="btn link small" onClick={() => void undo()}>
        Undo edits
      </button>
    </p>
  );
  const shared = { workflow, skills, states, change, undoing };
  return (
    <div ref={frame} className="tall stack step-editor">
      {wide ? <Chart {...shared} marks={marks} /> : <Steps {...shared} />}
      <Wrong className="problems">{problem}</Wrong>
    </div>
  );
}

interface StepsProps {
  workflow: WorkflowDef;
  skills: readonly ListedItem[];
  states: DraftView["skills"];
  change(next: WorkflowDef): void;
  /** What the person changed, with the way back. */
  undoing: ReactNode;
}

function Chart({ workflow, skills, states, change, undoing, marks }: StepsProps & Pick<StepEditorProps, "marks">) {
  // An index, not an id: edits that move steps must set it anew, or it would point at a neighbour.
  const [picked, setPicked] = useState<number>();
  const { steps } = workflow;
  // Drops an index that the workflow has outgrown. With step 4 picked (index 3) and the steps cut
  // to 3, nothing is selected and the settings close.
  const place = picked !== undefined && picked < steps.length ? picked : undefined;
  // Lets the memoized handlers below read the workflow of the latest render without being rebuilt
  // for each change.
  const latest = useRef(workflow);
  latest.current = workflow;
  const chart = useRef<HTMLDivElement>(null);
  // A pick made by keyboard also moves focus to the first field of the settings, which exists only
  // after the pick is rendered; hence the opening is passed as a callback. A pick by mouse leaves
  // focus alone.
  const onSelect = useCallback((next?: number, byKey?: boolean) => {
    const pick = () => setPicked(next);
    if (byKey) openAndFocus(pick, () => chart.current?.querySelector<HTMLElement>(".step-settings .field"));
    else pick();
  }, []);

  /** Makes the change, if there is one, and picks what was changed. */
  const edit = useCallback(
    (next: WorkflowDef, pick: (next: WorkflowDef) => number | undefined) => {
      // Compares by identity, so a step function signals "nothing to do" by returning the workflow
      // it was given. Then neither a change is sent nor the selection moved.
      if (next === latest.current) return;
      change(next);
      setPicked(pick(next));
    },
    [change],
  );
  const edits = useMemo<FlowEdits>(() => {
    const now = () => latest.current;
    // Finds the step by id after the edit, wherever it ended up.
    const placeOf = (id: string) => (next: WorkflowDef) => next.steps.findIndex((step) => step.id === id);
    // Finds the step whose id the old workflow lacks: a, b turned into a, c, b gives 1. This works
    // because the ref still holds the old steps at that point; it moves on only when the chart
    // renders again.
    const fresh = (next: WorkflowDef) => next.steps.findIndex(({ id }) => !now().steps.some((step) => step.id === id));
    return {
      onMove: (from, to) => edit(moveStepTo(now(), from, to), () => to),
      onAdd: (kind) => edit(addStep(now(), kind), fresh),
      onInsert: (at, kind) => edit(insertStepAt(now(), at, kind), () => at),
      onConnect: (before, id) => edit(moveAfter(now(), before, id), placeOf(id)),
      // Each id is looked up again in the already shortened workflow, since indexes shift.
      // Deleting b and c from a, b, c removes index 1 twice. The whole set goes out as one change,
      // and nothing stays picked.
      onDelete: (ids) =>
        edit(
          ids.reduce((next, id) => removeStep(next, placeOf(id)(next)), now()),
          () => undefined,
        ),
    };
  }, [edit]);
  return (
    <div ref={chart} className="chart">
      <FlowCanvas steps={steps} selected={place} skillStates={states} marks={marks} edits={edits} onSelect={onSelect} />
      {undoing ||
        (place === undefined && (
          <p className="cut note">Click a step to change it · drag to move it · + on an arrow adds a step there</p>
        ))}
      {place !== undefined && (
        <Settings
          place={place}
          onClose={() => setPicked(undefined)}
          onLeave={() => requestAnimationFrame(() => takeOver(cardAt(chart.current, place), { preventScroll: true }))}
        >
          <StepInspector {...{ workflow, place, skills, states, change }} />
          <div className="choices">
            <SmallButton
              aria-label={`Move step ${place + 1} up`}
              disabled={place === 0}
              onClick={() => edit(moveStep(workflow, place, -1), () => place - 1)}
            >
              Move up
            </SmallButton>
            <SmallButton
              aria-label={`Move step ${place + 1} down`}
              disabled={place === steps.length - 1}
              onClick={() => edit(moveStep(workflow, place, 1), () => place + 1)}
            >
              Move down
            </SmallButton>
            <SmallButton
              aria-label={`Duplicate step ${place + 1}`}
              disabled={steps.length === STEPS_MAX}
              onClick={() => edit(duplicateStep(workflow, place), () => place + 1)}
            >
              Duplicate
            </SmallButton>
            <button
              type="button"
              className="btn small danger soft"
              aria-label={`Remove step ${place + 1}`}
              disabled={steps.length === 1}
              onClick={() => {
                // Must come before the edit, while the card is still in the chart and
                // `steps.length` is still the old count.
                leaveCard(chart.current, place, steps.length);
                edit(removeStep(workflow, place), () => undefined);
              }}
            >
              Remove
            </button>
          </div>
        </Settings>
      )}
    </div>
  );
}

interface SettingsProps {
  place: number;
  onClose(): void;
  /** It went from under the keyboard. */
  onLeave(): void;
  children: ReactNode;
}

/** Stands beside the chart, so that the picked card and its neighbours stay in sight. */
function Settings({ place, onClose, onLeave, children }: SettingsProps) {
  const panel = useRef<HTMLElement>(null);
  useEsc(panel, onClose);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another step begins at its top
  useEffect(() => void panel.current!.scrollTo(0, 0), [place]);
  // The effect below subscribes once per mount; through this ref it calls the callbacks of the
  // latest render, and so acts on the current `place`.
  const latest = useRef({ onClose, onLeave });
  latest.current = { onClose, onLeave };
  // A layout effect, because its cleanup runs while the panel is still in the document. An
  // ordinary effect's cleanup could come after the removal, when the focused element is gone and
  // the check on it fails.
  useLayoutEffect(() => {
    const own = panel.current!;
    const onPress = ({ target }: MouseEvent) => {
      const at = target as Element;
      // A press in another dialog or in a popover, such as a menu opened from a field, doesn't
      // count as outside.
      const isOver = at.closest("dialog") !== own.closest("dialog") || at.closest("[popover]");
      // The parent is the whole chart, so pressing another card doesn't close the panel here; the
      // chart handles that as a new pick.
      if (!isOver && !own.parentElement!.contains(at)) latest.current.onClose();
    };
    document.addEventListener("mousedown", onPress);
    return () => {
      document.removeEventListener("mousedown", onPress);
      // If focus was inside when the panel goes, the chart is told, and a frame later it moves
      // focus to the card of that step.
      if (own.contains(document.activeElement)) latest.current.onLeave();
    };
  }, []);
  return (
    <aside ref={panel} className="step-settings fade-below" role="dialog" aria-label={`Settings of step ${place + 1}`}>
      <header>
        <strong>Step {place + 1}</strong>
        <IconButton icon="cross" className="small" label="Close the settings" tip="Esc" onClick={onClose} />
      </header>
      {children}
    </aside>
  );
}

/**
 * Has no picked step: each row holds its full inspector, and edits go straight to `change`. Rows
 * are keyed by step id, so a moved step keeps its own fields. The last remaining step can't be
 * removed, and the menu to add one goes away once STEPS_MAX is reached.
 */
function Steps({ workflow, skills, states, change, undoing }: StepsProps) {
  const { steps } = workflow;
  return (
    <div className="plain-steps fade-below">
      {undoing}
      <ol aria-label="Steps">
        {steps.map(({ id }, place) => (
          <li key={id}>
            <StepInspector {...{ workflow, place, skills, states, change }} />
            <span className="stack moves">
              <IconButton
                icon="chevron"
                className="small up"
                label={`Move step ${place + 1} up`}
                tip="Move up"
                disabled={place === 0}
                onClick={() => change(moveStep(workflow, place, -1))}
              />
              <IconButton
                icon="chevron"
                className="small"
                label={`Move step ${place + 1} down`}
                tip="Move down"
                disabled={place === steps.length - 1}
                onClick={() => change(moveStep(workflow, place, 1))}
              />
              <IconButton
                icon="trash"
                className="small"
                label={`Remove step ${place + 1}`}
                tip="Remove"
                disabled={steps.length === 1}
                onClick={() => change(removeStep(workflow, place))}
              />
            </span>
          </li>
        ))}
      </ol>
      {steps.length < STEPS_MAX && <AddStepMenu onAdd={(kind) => change(addStep(workflow, kind))} />}
    </div>
  );
}
