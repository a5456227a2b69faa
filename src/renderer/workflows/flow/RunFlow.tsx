// One run as a chart of its steps. Nothing in it can be edited; what a step needs from the person can be done on its card.
import {
  Background,
  type BuiltInEdge,
  Controls,
  type Edge,
  Handle,
  type Node,
  type NodeProps,
  Position,
  ReactFlow,
  type ReactFlowInstance,
} from "@xyflow/react";
import { SmallButton, SmallMainButton, TextField, Wrong } from "../../ui/Controls";
import { onResize } from "../../ui/together";
import { useAttempt } from "../../ui/useAttempt";
import "@xyflow/react/dist/style.css";
import { type RefObject, useEffect, useMemo, useRef, useState } from "react";
import { clipped } from "../../../shared/words";
import { alongWith } from "../../../shared/workflows/along";
import type { RunStep, StepKind } from "../../../shared/workflows/definition";
import { planOf } from "../../../shared/workflows/landing";
import { laneStepIds, lanesOf } from "../../../shared/workflows/lanes";
import { unanswered } from "../../../shared/workflows/plan";
import { latestRound, type Run } from "../../../shared/workflows/run";
import type { StepCtx, StepView } from "../../../shared/workflows/steps";
import { NOTE_MAX } from "../../../shared/workflows/texts";
import { isHeld, whyFailed } from "../../../shared/workflows/trouble";
import { PixelIcon, type PixelIconName } from "../../pixel/PixelIcon";
import { useReadFirst } from "../../prompts/useReadFirst";
import { troubleWords } from "../../state/runs/track";
import { statesOf, useCtxFor, useRunsOf } from "../../state/workflows";
import { comesBack, withKeyboard } from "../../ui/keyboard";
import { qm } from "../../ui/qm";
import { gistOf } from "../gates/GateCard";
import { isTooLong, TooLong } from "../gates/NoteField";
import { DoerIcon } from "./DoerIcon";
import {
  actionOf,
  frameOf,
  layoutRun,
  leftOf,
  type RunAction,
  skipOf,
  topOf,
  withRoom,
  wordOf,
  zoomFor,
} from "./runCard";
import { whoOf } from "./stepEdit";
import { chainEdges, chipsOf, loopEdges } from "./stepWords";
import { useCards } from "./useCards";
import "./flow.css";

/**
 * Colour of the dashed arrows that come from the layout, as against those of the chain and the
 * loops.
 */
const LANE = "#6ad0e0";
const TROUBLE_MAX = 90;

/**
 * A state without an entry gets no icon. Its word is then shown in its place, except for pending,
 * which is classed like the marked ones.
 */
const MARK: Partial<Record<StepView["state"], PixelIconName>> = { passed: "check", failed: "x", skipped: "dash" };

/** What the person knew of the task as they answered. */
interface Read {
  run: string;
  agent: string;
  /**
   * Sent along with a decision on the plan, so that the answer names the submission the person had
   * before them. Undefined while the latest round has no plan.
   */
  submittedAt?: number;
  /** The plan has questions that nobody answered. */
  asks: boolean;
  /**
   * The cards of a stopped run offer no answers.
   */
  stopped: boolean;
}

interface CardData extends Record<string, unknown> {
  step: RunStep;
  view: StepView;
  /** Its number on the card. */
  label: string;
  name: string;
  /**
   * Where it is set, the card shows the item's number and offers no skip.
   */
  item?: number;
  about?: string;
  trouble?: string;
  read: Read;
  /** What the person lets go with that step. */
  along: ReturnType<typeof alongWith>;
}

type Card = Node<CardData, "run">;

/**
 * Makes the one request that belongs to the card's action. For an approval the note decides:
 * without one the word is "approved", with one it is "changes". The other actions go by their call
 * and ignore the note.
 */
function send(action: RunAction, { step: { id: step }, read, along }: CardData, note?: string) {
  const { run, agent, submittedAt } = read;
  if (action.kind === "approve") {
    const word = note === undefined ? "approved" : "changes";
    // Only an undefined note means approval. An empty one would go out as "changes" without any
    // words, which the disabled button in CardAnswers prevents.
    if (action.plan) return qm.workflows.decide(run, word, { ...(note && { note }), submittedAt });
    // What goes along is handed over with an approval only; a step that is sent back takes nothing
    // with it.
    return qm.workflows.approveStep(run, step, word, note, note === undefined ? along.read : undefined);
  }
  switch (action.call) {
    case "audit":
      return qm.finishAudit(agent);
    case "push":
      return qm.workflows.nudgePush(run);
    case "again":
      return qm.workflows.askAgain(run, step);
    case "start":
      return qm.workflows.startStep(run, step);
    case "check":
      return qm.workflows.runCheck(run, step);
  }
}

/**
 * An audit is put aside by its agent, so the step's id plays no part there; the other two need
 * both run and step.
 */
function skip(way: "step" | "check" | "audit", { run, agent }: Read, step: string) {
  if (way === "audit") return qm.finishAside(agent);
  return way === "check" ? qm.workflows.skipCheck(run, step) : qm.workflows.skipStep(run, step);
}

function RunNode({ data }: NodeProps<Card>) {
  const { step, view, label, name, item, about, trouble, read } = data;
  const mark = MARK[view.state];
  // Used twice: as the status line, and in the key of CardAnswers.
  const words = wordOf(view);
  const text = step.kind === "check" ? step.run : gistOf(step.brief);
  return (
    <section className={`box flow-card ${view.state} ${view.toRun ? "to-run" : ""}`} aria-label={name}>
      <Handle id="top" type="target" position={Position.Top} isConnectable={false} />
      <Handle id="bottom" type="source" position={Position.Bottom} isConnectable={false} />
      <Handle id="loop-out" type="source" position={Position.Right} isConnectable={false} style={{ top: "35%" }} />
      <Handle id="loop-in" type="target" position={Position.Right} isConnectable={false} style={{ top: "65%" }} />
      <header className="gap-s">
        <DoerIcon doer={whoOf(step.kind)} />
        <strong className="grow cut">{step.name}</strong>
        {mark && (
          <span className="mark">
            <PixelIcon name={mark} scale={1.5} />
          </span>
        )}
        {item !== undefined && <small title={`Added to the run: item ${item}`}>item {item}</small>}
        <small>{label}</small>
      </header>
      {about && (
        <small className="cut" title={about}>
          {about}
        </small>
      )}
      <span role="status" className={mark || view.state === "pending" ? "sr" : "words"}>
        {words}
      </span>
      {text && <p className={step.kind === "check" ? "cut-lines brief code" : "cut-lines brief"}>{text}</p>}
      <div className="wraps step-facts">
        {chipsOf(step).map((chip) => (
          <span key={chip.text} className={`to-fit cut tag ${chip.tone}`}>
            {chip.text}
          </span>
        ))}
      </div>
      {!read.stopped && <CardAnswers key={`${words} ${read.submittedAt}`} data={data} />}
      {trouble && <p className="wrong">{trouble}</p>}
    </section>
  );
}

/**
 * RunNode keys this by the card's word and the time of the plan's submission. When either changes
 * it is mounted anew, so a half-written note, the open field and an old error don't carry over to
 * something the person hasn't answered yet.
 */
function CardAnswers({ data }: { data: CardData }) {
  const { step, view, item, read, along } = data;
  const [note, setNote] = useState("");
  const [isWriting, setWriting] = useState(false);
  const { busy, error, attempt } = useAttempt();
  const action = actionOf(view, step);
  const way = item === undefined ? skipOf(view, step) : undefined;
  // The text takes in what the buttons would act on: another action, way to skip, submission or
  // thing that goes along gives the hook another value.
  const readFirst = useReadFirst(`${action?.label} ${way} ${read.submittedAt} ${along.read}`);
  // Stands below the hooks, since React needs them to run in the same order on each render.
  if (!action && !way) return null;

  // The field closes after the request has gone through. If that fails, setWriting isn't reached,
  // and the note is still there for another try.
  const act = (request: () => Promise<unknown>) =>
    attempt(async () => {
      await request();
      setWriting(false);
    });
  // Open questions hold up the approval of a plan, not its way back: "Send back" is disabled only
  // while a request is busy.
  const blocked = action?.kind === "approve" && !!action.plan && read.asks;
  return (
    // What is done here doesn't move the chart.
    <div className="card-answers nodrag nopan nowheel" {...readFirst}>
      {action?.kind === "approve" && along.said && <p className="warning">{along.said}</p>}
      {action && isWriting ? (
        <>
          <TextField
            ref={withKeyboard}
            rows={2}
            aria-label={`What should change in ${step.name}?`}
            placeholder="What should change?"
            value={note}
            onChange={setNote}
            onKeyDown={(event) => {
              // Escape closes the field but leaves the text in the state, so "Send back" opens it
              // with the same words.
              if (event.key !== "Escape") return;
              event.preventDefault();
              setWriting(false);
            }}
          />
          <TooLong text={note} max={NOTE_MAX} />
          <div className="answers">
            <SmallMainButton
              disabled={busy || !note.trim() || isTooLong(note, NOTE_MAX)}
              onClick={() => act(() => send(action, data, note.trim()))}
            >
              Send back
            </SmallMainButton>
            <SmallButton disabled={busy} onClick={() => setWriting(false)}>
              Cancel
            </SmallButton>
          </div>
        </>
      ) : (
        <div className="answers">
          {action && (
            <span title={blocked ? "Answer the open question first" : undefined}>
              <SmallMainButton disabled={busy || blocked} onClick={() => act(() => send(action, data))}>
                {action.label}
              </SmallMainButton>
            </span>
          )}
          {action?.kind === "approve" && (
            <SmallButton ref={comesBack} disabled={busy} onClick={() => setWriting(true)}>
              Send back
            </SmallButton>
          )}
          {way && (
            <SmallButton
              title={`${step.optional ? "It is optional" : "You can skip it"}: the run goes on without it.`}
              disabled={busy}
              onClick={() => act(() => skip(way, read, step.id))}
            >
              Skip
            </SmallButton>
          )}
        </div>
      )}
      <Wrong>{error}</Wrong>
    </div>
  );
}

/**
 * Words for the last trouble at a step, or undefined when there was none. The count takes in all
 * troubles at that step, held ones too: with three, the last not held, it reads "Failed 3 times:
 * ...". The limit applies to the text before that prefix is added.
 */
function troubleAt({ troubles }: Run, step: string): string | undefined {
  const here = troubles.filter((trouble) => trouble.step === step);
  const last = here.at(-1);
  if (!last) return undefined;
  if (isHeld(last)) return troubleWords(last);
  // Where whyFailed has no reason to give, the command stands in for it.
  const text = clipped(`${last.label}: ${whyFailed(last.error) ?? last.command}`, TROUBLE_MAX);
  return here.length > 1 ? `Failed ${here.length} times: ${text}` : `Failed: ${text}`;
}

/**
 * Builds the chart as plain data: layoutRun gives places and views, and each node gets all that
 * its card shows. RunFlow turns the result into JSON and back, so only what survives that may go
 * in: a function would be lost.
 */
function chartOf(
  run: Run,
  ctx: StepCtx,
  alongOf: (kind: StepKind) => CardData["along"],
): { nodes: Card[]; edges: Edge[] } {
  // RunFlow calls this before it looks whether there is a workflow, so a run without one has to
  // get through with no steps.
  const steps = run.workflow?.steps ?? [];
  const lanes = lanesOf(run, ctx);
  const layout = layoutRun(statesOf(run, ctx), lanes);
  const shared = lanes.length > 0 ? laneStepIds({ steps }) : [];
  const goal = planOf(run)?.goal;
  const { plan } = latestRound(run);
  const read: Read = {
    run: run.id,
    agent: run.agent,
    submittedAt: plan?.submittedAt,
    asks: !!plan && unanswered(plan.readback, {}).length > 0,
    stopped: run.status === "stopped",
  };
  const nodes = layout.nodes.map(({ id, step: stepId, x, y, item, view }): Card => {
    // The layout must name steps of this workflow only. For another id this is -1, and reading the
    // step's name below would throw.
    const at = steps.findIndex((one) => one.id === stepId);
    const step = steps[at]!;
    const lane = lanes.find((one) => one.item === item);
    // In a lane the count starts afresh: the second step of item 3 is labelled 3.2, the second of
    // the workflow just 2. indexOf compares by identity, so the layout has to hand on the very
    // view that the lane holds; a copy would be numbered 0.
    const place = lane ? lane.steps.indexOf(view) + 1 : at + 1;
    // The first that is there wins: the lane's title, the goal for a plan step, then the run's
    // title for a step that lanes have as well. An empty string leaves the line out.
    const whose =
      lane?.title ?? (step.kind === "plan" ? goal : undefined) ?? (shared.includes(stepId) ? run.title : "");
    const start = lane ? `Item ${item}, ${step.name}` : `Step ${place}: ${step.name}`;
    // Troubles are looked up by step id, which can't tell one item's card from another's, so cards
    // in lanes show none.
    const trouble = lane ? undefined : troubleAt(run, stepId);
    return {
      id,
      type: "run",
      position: { x, y },
      draggable: false,
      selectable: false,
      data: {
        step,
        view,
        label: lane ? `${item}.${place}` : String(place),
        name: `${start}, ${wordOf(view)}`,
        ...(item !== undefined && { item }),
        ...(whose && { about: `for: ${whose}` }),
        ...(trouble && { trouble }),
        read,
        along: alongOf(step.kind),
      },
    };
  });
  const edges = layout.edges.map(
    (edge): BuiltInEdge => ({
      ...edge,
      sourceHandle: "bottom",
      targetHandle: "top",
      type: "smoothstep",
      // Under a high card there is no room for a way straight down first: the line would break.
      pathOptions: { offset: 0 },
      style: { stroke: LANE, strokeWidth: 2, strokeDasharray: "6 4" },
    }),
  );
  // These two go by step ids, as in FlowCanvas, so the cards of the workflow's own steps need
  // those ids as node ids for the arrows to find them.
  return { nodes, edges: [...chainEdges(steps.map(({ id }) => id)), ...loopEdges(steps), ...edges] };
}

/**
 * Made once, outside the component: React Flow takes a new object on a render for new node types.
 */
const NODES = { run: RunNode };

/** The whole chart where it can be read then, else as much of it as there is room for around the step that is next. */
async function show(chart: ReactFlowInstance<Card>, pane: HTMLElement): Promise<void> {
  let cards: Card[];
  // A busy computer measures them later than the next frame; in a hidden pane they have no size.
  do {
    await new Promise(requestAnimationFrame);
    cards = chart.getNodes();
  } while (pane.clientWidth > 0 && cards.some(({ measured }) => !measured?.width));
  // It may have gone meanwhile.
  if (!cards[0]) return;
  const whole = chart.getNodesBounds(cards);
  const running = cards.filter(({ data }) => data.view.state === "running");
  // A waiting step comes first, then the last running one outside the items, then the last running
  // one of all. With step 2 and a step of item 1 both running, the chart goes to step 2. Failing
  // all these, it is the first card.
  const next =
    cards.find(({ data }) => data.view.state === "waiting") ??
    running.findLast(({ data }) => data.item === undefined) ??
    running.at(-1);
  const at = chart.getNodesBounds([next ?? cards[0]]);
  const zoom = zoomFor(pane.clientWidth, pane.clientHeight, whole);
  // topOf gets lengths in pixels, already multiplied by the zoom, while leftOf gets the zoom and
  // plain chart lengths. A card at y 200 with height 100 has its middle at 250, which at zoom 0.5
  // is 125.
  await chart.setViewport({
    x: leftOf(pane.clientWidth, whole.width, zoom, at.x),
    y: topOf(pane.clientHeight, whole.y * zoom, whole.height * zoom, (at.y + at.height / 2) * zoom),
    zoom,
  });
}

/** Shows the chart as it comes, and again while its pane takes another width, until the person moves it. */
function useShown(pane: RefObject<HTMLDivElement | null>, run: string) {
  // Unset until onInit, and again once the person has moved the chart; a resize then leaves the
  // view alone.
  const chart = useRef<ReactFlowInstance<Card>>(undefined);
  // biome-ignore lint/correctness/useExhaustiveDependencies: each run has a chart of its own
  useEffect(() => {
    if (!pane.current) return;
    // The width that the chart was last shown for. A change of height alone doesn't place it anew.
    let width = pane.current.clientWidth;
    return onResize(() => {
      if (pane.current!.clientWidth === width) return;
      width = pane.current!.clientWidth;
      if (chart.current) void show(chart.current, pane.current!);
    }, pane.current);
  }, [pane, run]);
  return {
    onInit: (made: ReactFlowInstance<Card>) => {
      chart.current = made;
      void show(made, pane.current!);
    },
    // The chart's own moves have no event.
    onMoveStart: (event: MouseEvent | TouchEvent | null) => {
      // Dropping the chart ends the placing for this run. Another run has another key, so its
      // chart is mounted anew and onInit sets this again.
      if (event) chart.current = undefined;
    },
  };
}

export function RunFlow({ run, ctx }: { run: Run; ctx: StepCtx }) {
  // Agents report all the time: the cards are made anew only when they say something else.
  const runs = useRunsOf(run.agent);
  // What goes along with an approval can depend on the agent's other runs, so both are inputs of
  // the text below.
  const ctxFor = useCtxFor();
  const said = useMemo(
    () => JSON.stringify(chartOf(run, ctx, (kind) => alongWith(run, kind, runs, ctxFor))),
    [run, ctx, runs, ctxFor],
  );
  // Depends on the text alone: as long as it is equal, the same object comes back, and useCards
  // gets the same nodes even when the run is a new object.
  const chart = useMemo(() => JSON.parse(said) as ReturnType<typeof chartOf>, [said]);
  // Changes are passed on though no card can be dragged, because React Flow reports measured sizes
  // that way, and show waits for these.
  const { cards, onNodesChange } = useCards(chart.nodes);
  const nodes = useMemo(() => withRoom(cards), [cards]);
  const pane = useRef<HTMLDivElement>(null);
  const shown = useShown(pane, run.id);
  // Comes after the hooks, which have to run on each render whether there is a workflow or not.
  if (!run.workflow) return null;
  return (
    <div ref={pane} className="run-flow" style={frameOf(cards)}>
      <ReactFlow
        key={run.id}
        aria-label="Steps of the run, as a flow"
        nodes={nodes}
        onNodesChange={onNodesChange}
        edges={chart.edges}
        nodeTypes={NODES}
        forceColorMode="dark"
        {...shown}
        fitViewOptions={{ padding: "12%", minZoom: 0.4, maxZoom: 1 }}
        minZoom={0.3}
        maxZoom={1.5}
        nodesDraggable={false}
        nodesConnectable={false}
        nodesFocusable={false}
        edgesFocusable={false}
        elementsSelectable={false}
        deleteKeyCode={null}
        zoomOnDoubleClick={false}
        // The wheel goes on scrolling what the chart stands in.
        zoomOnScroll={false}
        preventScrolling={false}
      >
        <Background gap={18} size={1.4} />
        <Controls position="bottom-left" showInteractive={false} />
      </ReactFlow>
    </div>
  );
}
