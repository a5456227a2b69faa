// What the card of a run's step says and offers, and where the cards stand.
import { isSkippable, type WorkflowStep } from "../../../shared/workflows/definition";
import type { Lane, StepView } from "../../../shared/workflows/steps";
import { failures } from "./stepWords";

export type RunAction =
  | { kind: "run"; label: string; call: "audit" | "check" | "start" | "again" | "push" }
  /** `plan`: it is the plan that is approved. */
  | { kind: "approve"; label: string; plan?: true };

export function actionOf(view: StepView, { kind, start }: WorkflowStep): RunAction | undefined {
  const { state, toRun, approved, awaiting } = view;
  if (toRun) {
    if (kind === "audit") return { kind: "run", label: "Run audit", call: "audit" };
    return { kind: "run", label: "Run", call: kind === "check" ? "check" : "start" };
  }
  if (state === "failed" && kind !== "check" && kind !== "audit") {
    return { kind: "run", label: "Ask again", call: "again" };
  }
  if (state !== "waiting") return undefined;
  if (approved && !awaiting) return { kind: "run", label: "Tell the agent to push", call: "push" };
  if (kind === "plan") return { kind: "approve", label: "Approve plan", plan: true };
  if (kind !== "approve" && kind !== "work" && !awaiting) return undefined;
  return { kind: "approve", label: kind === "pr" && start === "run" ? "Run" : "Approve" };
}

/** The way in which the person can skip the step now. */
export function skipOf({ state }: StepView, step: WorkflowStep): "step" | "check" | "audit" | undefined {
  if ((!step.optional && !isSkippable(step)) || (state !== "running" && state !== "waiting")) return undefined;
  if (step.kind === "check" || step.kind === "audit") return step.kind;
  return step.kind === "work" || step.kind === "approve" || step.kind === "pr" ? "step" : undefined;
}

export function wordOf({ state, kind, tries, toRun, awaiting }: StepView): string {
  if (state === "passed") return tries ? `done after ${failures(tries)}` : "done";
  if (state === "running") return "working";
  if (state === "pending") return "later";
  if (state !== "waiting") return state;
  if (toRun) return "press Run";
  if (awaiting || kind === "plan" || kind === "approve" || kind === "work") return "needs you";
  if (kind === "check") return "its commands need your approval";
  if (kind === "audit") return "findings to look at";
  return kind === "merge" ? "ready to land" : "ready to push";
}

interface RunLayout {
  nodes: { id: string; step: string; x: number; y: number; item?: number; view: StepView }[];
  edges: { id: string; source: string; target: string }[];
}

interface Placed {
  position: { x: number; y: number };
  measured?: { height?: number };
}

const ROW = 168;
const COLUMN = 320;
const CARD = 250;
/** Between two rows at least. */
const GAP = 32;

/** Below it the words on the cards can't be read. */
const READABLE = 0.8;
const EDGE = 16;

/** The zoom at which the whole chart fits its pane, unless nobody could read it then. */
export const zoomFor = (width: number, height: number, whole: { width: number; height: number }): number =>
  Math.min(1, Math.max(READABLE, Math.min((width - 2 * EDGE) / whole.width, (height - 2 * EDGE) / whole.height)));

/** Where the chart begins at its top in a pane of that size: in its middle, or with `at` there as far as the chart goes. */
export function topOf(pane: number, from: number, size: number, at: number): number {
  if (size + 2 * EDGE <= pane) return (pane - size) / 2 - from;
  return Math.min(EDGE - from, Math.max(pane - EDGE - from - size, pane / 2 - at));
}

/** Where the chart begins at its left: in its pane's middle, or with the first whole column from which the card at `x` shows. */
export function leftOf(pane: number, width: number, zoom: number, x: number): number {
  if (width * zoom + 2 * EDGE <= pane) return (pane - width * zoom) / 2;
  const hidden = Math.max(0, x + CARD - (pane - 2 * EDGE) / zoom);
  return EDGE - Math.min(x, Math.ceil(hidden / COLUMN) * COLUMN) * zoom;
}

/** What each row takes beyond its own height: as much may be said or written on one of its cards. */
function extraOf(cards: readonly Placed[]): [row: number, extra: number][] {
  const extra = new Map<number, number>();
  for (const { position, measured } of cards) {
    extra.set(position.y, Math.max(extra.get(position.y) ?? 0, (measured?.height ?? 0) + GAP - ROW));
  }
  return [...extra];
}

const sumOf = (rows: readonly [row: number, extra: number][]): number =>
  rows.reduce((sum, [, extra]) => sum + extra, 0);

/** The same cards, none over another. */
export function withRoom<Card extends Placed>(cards: readonly Card[]): Card[] {
  const rows = extraOf(cards);
  return cards.map((card) => {
    const { x, y } = card.position;
    return { ...card, position: { x, y: y + sumOf(rows.filter(([row]) => row < y)) } };
  });
}

/**
 * The chart's frame: as high as its rows, within bounds, but no higher than the chart is once it fits the width. What a card
 * takes beyond its row the frame grows by, so that its answers stay in sight.
 */
export function frameOf(cards: readonly Placed[]) {
  const width = CARD + Math.max(0, ...cards.map(({ position }) => position.x));
  const height = ROW + Math.max(0, ...cards.map(({ position }) => position.y));
  const extra = sumOf(extraOf(cards));
  return {
    aspectRatio: `${width} / ${height + extra}`,
    minHeight: Math.min(820, Math.max(320, height * READABLE)) + extra,
    maxHeight: Math.min(820, Math.max(320, height + 40)) + extra,
  };
}

/** One column for the task, and one beside it for each piece of work that was added. */
export function layoutRun(states: readonly StepView[], lanes: readonly Lane[]): RunLayout {
  const placeOf = (id: string | undefined) => states.findIndex((view) => view.id === id);
  const joined = lanes.filter(({ join }) => placeOf(join) >= 0);
  const from = Math.min(states.length, ...joined.map(({ join }) => placeOf(join)));
  const extra = Math.max(0, ...joined.map(({ fork, join, steps }) => placeOf(fork) + 1 + steps.length - placeOf(join)));
  const layout: RunLayout = {
    nodes: states.map((view, at) => ({
      id: view.id,
      step: view.id,
      x: 0,
      y: (at >= from ? at + extra : at) * ROW,
      view,
    })),
    edges: [],
  };
  for (const [k, { item, fork, join, steps }] of lanes.entries()) {
    const first = placeOf(fork) + 1;
    const ids = steps.map(({ id }) => `lane${item}-${id}`);
    for (const [j, view] of steps.entries()) {
      layout.nodes.push({ id: ids[j]!, step: view.id, x: COLUMN * (k + 1), y: (first + j) * ROW, item, view });
    }
    if (ids.length === 0) continue;
    const way = [...(first > 0 ? [fork!] : []), ...ids, ...(placeOf(join) >= 0 ? [join!] : [])];
    for (const [at, target] of way.slice(1).entries()) {
      layout.edges.push({ id: `${way[at]}>${target}`, source: way[at]!, target });
    }
  }
  return layout;
}
