// A workflow as a column of cards with arrows. Where its host edits it, each gesture is told, and nothing is changed here.
import {
  Background,
  type Connection,
  Controls,
  type Edge,
  Handle,
  type Node,
  type NodeProps,
  Panel,
  Position,
  ReactFlow,
  type ReactFlowInstance,
} from "@xyflow/react";
import "@xyflow/react/dist/style.css";
import { type FocusEvent, type KeyboardEvent, useCallback, useEffect, useMemo, useRef } from "react";
import { type StepKind, stepName, type WorkflowStep } from "../../../shared/workflows/definition";
import type { SkillStates } from "../../../shared/workflows/entries";
import { focusOn, takeOver } from "../../ui/keyboard";
import { gistOf } from "../gates/GateCard";
import { AddStepMenu, InsertEdge } from "./AddStepMenu";
import { DoerIcon } from "./DoerIcon";
import { whoOf } from "./stepEdit";
import { ACTOR_WORD, chainEdges, chipsOf, type Insert, KIND_LABEL, loopEdges, SKILL_WORDS } from "./stepWords";
import { useCards } from "./useCards";
import "./flow.css";

export interface FlowEdits {
  onMove(from: number, to: number): void;
  onAdd(kind: StepKind): void;
  onInsert: Insert;
  /** Puts the second right after the first. */
  onConnect(afterId: string, id: string): void;
  onDelete(ids: string[]): void;
}

interface FlowCanvasProps {
  steps: readonly WorkflowStep[];
  /** The place of the picked one. */
  selected?: number;
  skillStates?: SkillStates;
  marks?: Readonly<Record<string, "new" | "changed">>;
  /** Without them it can only be read. */
  edits?: FlowEdits;
  /** `byKey`: the keyboard goes along. */
  onSelect?(place: number | undefined, byKey?: boolean): void;
}

interface CardData extends Record<string, unknown> {
  step: WorkflowStep;
  index: number;
  states?: SkillStates;
  mark?: "new" | "changed";
}
type Card = Node<CardData, "step">;

const PITCH = 156;
/** The place that a card dropped at that height takes. */
const dropIndex = (y: number, count: number): number => Math.min(Math.max(0, Math.round(y / PITCH)), count - 1);

/** Smaller, its words couldn't be read. */
const FIT = { padding: "12%", minZoom: 1, maxZoom: 1 } as const;
const TOP_GAP = 16;
const RESIZE_STEP = 40;

function StepNode({ data: { step, index, states, mark }, selected, isConnectable }: NodeProps<Card>) {
  const doer = whoOf(step.kind);
  const text = step.kind === "check" ? step.run : gistOf(step.brief);
  return (
    <section className={`box flow-card step ${selected ? "picked" : ""} ${mark ?? ""}`}>
      <Handle id="top" type="target" position={Position.Top} isConnectable={isConnectable} />
      <Handle id="bottom" type="source" position={Position.Bottom} isConnectable={isConnectable} />
      <Handle id="loop-out" type="source" position={Position.Right} isConnectable={false} style={{ top: "35%" }} />
      <Handle id="loop-in" type="target" position={Position.Right} isConnectable={false} style={{ top: "65%" }} />
      <header className="gap-s">
        <DoerIcon doer={doer} />
        <strong className="grow cut">{stepName(step)}</strong>
        {mark && <span className="to-fit cut tag">{mark}</span>}
        <small aria-hidden="true">{index + 1}</small>
      </header>
      {text ? (
        <p className={step.kind === "check" ? "cut-lines brief code" : "cut-lines brief"}>{text}</p>
      ) : (
        <small>
          {KIND_LABEL[step.kind]} · {ACTOR_WORD[doer]}
        </small>
      )}
      <div className="wraps step-facts">
        {chipsOf(step, states).map(({ text, tone, skill }) => (
          <span key={text} className={`to-fit cut tag ${tone} ${skill ?? ""}`} data-hint={skill && SKILL_WORDS[skill]}>
            {text}
          </span>
        ))}
      </div>
    </section>
  );
}

/** The card at that place, or the nearest. */
export function cardAt(around: Element | null, place: number): HTMLElement | undefined {
  const cards = around?.querySelectorAll<HTMLElement>(CARDS) ?? [];
  return cards[Math.min(Math.max(0, place), cards.length - 1)];
}

/** Before the step at that place goes: the keyboard stays in the chart. */
export const leaveCard = (around: Element | null, place: number, count: number): void =>
  focusOn(cardAt(around, place + 1 < count ? place + 1 : place - 1), { preventScroll: true });

const CARDS = ".react-flow__node";
const NODES = { step: StepNode };
const EDGES = { insert: InsertEdge };

export function FlowCanvas(props: FlowCanvasProps) {
  const { steps, selected, skillStates, marks, edits, onSelect } = props;
  const made = useMemo(
    () =>
      steps.map(
        (step, index): Card => ({
          id: step.id,
          type: "step",
          position: { x: 0, y: PITCH * index },
          selected: index === selected,
          ariaLabel: `Step ${index + 1}: ${stepName(step)}`,
          data: { step, index, states: skillStates, ...(marks?.[step.id] && { mark: marks[step.id] }) },
        }),
      ),
    [steps, selected, skillStates, marks],
  );
  // A dragged card follows the pointer here until it is dropped.
  const { cards, settle, onNodesChange } = useCards(made);
  const onInsert = edits?.onInsert;
  const edges = useMemo<Edge[]>(
    () => [
      ...chainEdges(
        steps.map(({ id }) => id),
        onInsert,
      ),
      ...loopEdges(steps),
    ],
    [steps, onInsert],
  );
  const pane = useRef<HTMLDivElement>(null);
  const { onInit, reveal } = useFit(pane, steps.length, selected);

  const drop = (card: Card) => {
    const from = steps.findIndex(({ id }) => id === card.id);
    const to = dropIndex(card.position.y, steps.length);
    if (to === from) settle();
    else edits?.onMove(from, to);
  };
  const connects = ({ source, target, sourceHandle, targetHandle }: Connection | Edge) =>
    source !== target && sourceHandle === "bottom" && targetHandle === "top";
  /** A card that changes its place in the page loses the keyboard, and the chart takes some frames for that. */
  const keep = (card: HTMLElement, frames = 10) => {
    takeOver(card, { preventScroll: true });
    reveal(card);
    if (frames > 0) requestAnimationFrame(() => keep(card, frames - 1));
  };
  /** By keyboard: Enter picks the card with the focus, Alt with an arrow moves it, and Delete takes it out. */
  const onKeyDown = (event: KeyboardEvent) => {
    const place = steps.findIndex(({ id }) => id === (event.target as HTMLElement).dataset.id);
    if (place < 0) return;
    const by = { ArrowUp: -1, ArrowDown: 1 }[event.key];
    if (event.key === "Enter" || event.key === " ") onSelect?.(place, true);
    else if (edits && (event.key === "Delete" || event.key === "Backspace")) {
      // The next card has the keyboard then: a held key would take that out, too.
      if (!event.repeat) {
        leaveCard(pane.current, place, steps.length);
        edits.onDelete([steps[place]!.id]);
      }
    } else if (edits && by && event.altKey && steps[place + by]) {
      edits.onMove(place, place + by);
      keep(event.target as HTMLElement);
    } else if (by && !event.altKey) focusOn(cardAt(pane.current, place + by), { preventScroll: true });
    else return;
    event.preventDefault();
    event.stopPropagation();
  };

  const onFocus = ({ target }: FocusEvent) => {
    if (target.matches(".react-flow__viewport :focus-visible") && !target.closest("[popover]")) reveal(target);
  };

  return (
    <div ref={pane} className="grow flow-canvas" onKeyDownCapture={onKeyDown} onFocus={onFocus}>
      <ReactFlow
        aria-label="Steps of the workflow, as a flow"
        nodes={cards}
        edges={edges}
        nodeTypes={NODES}
        edgeTypes={EDGES}
        forceColorMode="dark"
        onInit={onInit}
        minZoom={0.3}
        maxZoom={1.5}
        zoomOnDoubleClick={false}
        nodesDraggable={!!edits}
        nodesConnectable={!!edits}
        elementsSelectable={!!edits}
        // The arrows of a raised card would lie over their buttons.
        elevateNodesOnSelect={false}
        edgesFocusable={false}
        disableKeyboardA11y
        // The page has other places where that key is pressed.
        deleteKeyCode={null}
        // Several cards at once could only be pushed aside.
        selectionKeyCode={null}
        multiSelectionKeyCode={null}
        onNodesChange={onNodesChange}
        onNodeClick={(_, { data }) => onSelect?.(data.index)}
        onPaneClick={() => onSelect?.(undefined)}
        onNodeDragStop={(_, card) => drop(card)}
        isValidConnection={connects}
        onConnect={({ source, target }) => edits?.onConnect(source, target)}
      >
        <Background gap={18} size={1.4} />
        <Controls position="bottom-left" showInteractive={false} />
        {edits && (
          <Panel position="top-left">
            <AddStepMenu onAdd={edits.onAdd} />
          </Panel>
        )}
      </ReactFlow>
    </div>
  );
}

/** Fits the chart to its pane when it comes, when steps come or go, and when the pane has another size. */
function useFit(pane: React.RefObject<HTMLDivElement | null>, count: number, selected?: number) {
  const picked = useRef(selected);
  picked.current = selected;
  const flow = useRef<ReactFlowInstance<Card>>(undefined);
  const frame = useRef(0);
  const fitPane = useCallback(() => {
    cancelAnimationFrame(frame.current);
    frame.current = requestAnimationFrame(async () => {
      const chart = flow.current;
      if (!chart) return;
      await chart.fitView(FIT);
      const { x, y, zoom } = chart.getViewport();
      // One that is longer than its pane is read from its top.
      if (y >= TOP_GAP || !pane.current) return;
      // The picked card stays in sight, with the one before it.
      const focused = [...pane.current.querySelectorAll(CARDS)].indexOf(document.activeElement!);
      const above = Math.max(0, (picked.current ?? focused) - 1) * PITCH;
      await chart.setViewport({ x, y: TOP_GAP - above, zoom });
    });
  }, [pane]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another number of steps has another height
  useEffect(fitPane, [count]);
  useEffect(() => {
    let before = "";
    const watch = new ResizeObserver(([entry]) => {
      const { width, height } = entry!.contentRect;
      const size = [width, height].map((side) => Math.round(side / RESIZE_STEP)).join();
      if (size !== before) fitPane();
      before = size;
    });
    watch.observe(pane.current!);
    return () => {
      watch.disconnect();
      cancelAnimationFrame(frame.current);
    };
  }, [pane, fitPane]);
  const onInit = useCallback(
    (chart: ReactFlowInstance<Card>) => {
      flow.current = chart;
      fitPane();
    },
    [fitPane],
  );
  /** Moves the chart no further than it takes to see that card or button. */
  const reveal = useCallback(
    (part: Element) => {
      const chart = flow.current;
      if (!chart || !pane.current) return;
      // For Tab the browser has scrolled the frame, which the chart takes back right after.
      pane.current.firstElementChild!.scrollTop = 0;
      const [box, frame] = [part.getBoundingClientRect(), pane.current.getBoundingClientRect()];
      const above = box.top - frame.top - TOP_GAP;
      const over = above < 0 ? above : Math.max(0, box.bottom - frame.bottom + TOP_GAP);
      const { y, ...view } = chart.getViewport();
      if (over !== 0) void chart.setViewport({ ...view, y: y - over });
    },
    [pane],
  );
  return { onInit, reveal };
}
