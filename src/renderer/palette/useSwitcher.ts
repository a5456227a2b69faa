// Steps through agents or projects while the keys of the shortcut are held; letting them go makes the switch.

import { useEffect, useRef, useState } from "react";
import type { ListedAgent } from "../../shared/agents";
import type { WorkspaceItem } from "../../shared/projects";
import { activityByProject, agentsByRecent, projectsByRecent } from "../state/order";
import { type Hold, holdKeys } from "../ui/keyboard";
import { qm } from "../ui/qm";
import { matches } from "../ui/shortcuts";
import { listen, together } from "../ui/together";

export interface Flight {
  kind: "agents" | "projects";
  /** In the order of the tiles. */
  ids: string[];
  /**
   * Where the person was when the switch began. Ending on it again means staying, and finish then
   * switches nothing.
   */
  start: string | null;
  /** What letting the keys go would pick. */
  at: string | null;
  /** The bar shows only after the keys were held for a moment. */
  shown: boolean;
}

interface Live {
  agents: ListedAgent[];
  projects: WorkspaceItem[];
  selected: string | null;
  folder: string | null;
}

interface Go {
  agent(id: string): void;
  /**
   * Whoever receives typed takes over the hold on the keys; finish does not end it in that case.
   */
  project(path: string, typed?: Hold): void;
}

type Dir = 1 | -1;

/**
 * A switch released sooner than this goes through without the bar, unless the key was pressed more
 * than once.
 */
const SHOW_MS = 150;

/** The neighbour, around the ends. From nothing the first, or the last. */
function next(items: readonly string[], current: string | null, dir: Dir): string | undefined {
  // An id that is no longer in the list counts like null, so stepping starts at one of the ends.
  const at = current === null ? -1 : items.indexOf(current);
  if (at < 0) return items.at(dir === 1 ? 0 : -1);
  // Adding the length keeps the index from going negative: back from the first of three is (0 - 1
  // + 3) % 3 = 2. A lone item has no neighbour and gives undefined, which callers turn into
  // staying put.
  return items.length > 1 ? items[(at + dir + items.length) % items.length] : undefined;
}

/** Where several presses lead. */
export function stepped(ids: readonly string[], from: string | null, dirs: readonly Dir[]): string | null {
  // Replays the presses one after another: from "b" in a, b, c two steps forward go to c and then
  // around to a.
  return dirs.reduce((at, dir) => next(ids, at, dir) ?? at, from);
}

function agentOrder(agents: readonly ListedAgent[], fresh: ReadonlyMap<string, number>): string[] {
  // The freshly asked activity times replace the ones in the app's own list; an agent missing from
  // the answer keeps the time it had.
  return agentsByRecent(agents.map((agent) => ({ ...agent, activeAt: fresh.get(agent.id) ?? agent.activeAt }))).map(
    (agent) => agent.id,
  );
}

export function spaceOrder(items: readonly WorkspaceItem[], activity: ReadonlyMap<string, number>): string[] {
  return projectsByRecent(
    items.filter((item) => item.exists),
    activity,
  ).map((item) => item.path);
}

/** What a key asks for, if anything. */
function wish(event: KeyboardEvent): { kind: Flight["kind"]; dir: Dir } | undefined {
  if (matches(event, "agent-switch")) return { kind: "agents", dir: event.shiftKey ? -1 : 1 };
  // Checks both the position and the character of the key, because Shift turns "[" into "{" and
  // other layouts put the brackets elsewhere.
  const back = event.code === "BracketLeft" || event.key === "[" || event.key === "{";
  return matches(event, "workspace-switch") ? { kind: "projects", dir: back ? -1 : 1 } : undefined;
}

/**
 * Has three states: idle, pending while the order is asked for, and in flight. The first press
 * leads to pending, the answer to a flight, and a release or a pick to finish. pending and flight
 * are not set at the same time. React learns of a flight only through onChange, so changes to it
 * must go through become.
 */
function createSwitcher(live: () => Live, go: Go, onChange: (flight: Flight | null) => void) {
  let flight: Flight | null = null;
  /** Keys pressed while the order is still being asked for. */
  let pending: { kind: Flight["kind"]; dirs: Dir[]; released: boolean; typed?: Hold } | null = null;
  let timer: ReturnType<typeof setTimeout> | undefined;

  const become = (to: Flight | null) => {
    flight = to;
    onChange(to);
  };
  // Ends whichever state is under way and switches nothing. The timer has to go too, or it could
  // show the bar of a later flight too early.
  const cancel = () => {
    clearTimeout(timer);
    pending?.typed?.end();
    pending = null;
    if (flight) become(null);
  };
  const finish = (at = flight?.at ?? null, typed?: Hold) => {
    // Kept before cancel, which sets flight to null.
    const was = flight;
    cancel();
    // Nothing to switch to, or back at the start: the hold is given up, so that the keys are not
    // kept from where they were going.
    if (!was || at === null || at === was.start) return typed?.end();
    if (was.kind === "projects") return go.project(at, typed);
    // From here on the person writes to that agent.
    (typed ?? holdKeys()).name(at);
    go.agent(at);
  };

  async function begin(kind: Flight["kind"], dir: Dir): Promise<void> {
    const mine: NonNullable<typeof pending> = { kind, dirs: [dir], released: false };
    pending = mine;
    const listed = await qm.listAgents().catch(() => null);
    // The switch was cancelled during the wait, or another one began after that; this answer
    // belongs to neither.
    if (pending !== mine) return;
    // Cleared before finish can run, since cancel would otherwise end the hold that finish still
    // has to hand on.
    pending = null;
    if (!listed) return mine.typed?.end();
    const { agents, projects, selected, folder } = live();
    const start = kind === "agents" ? selected : folder;
    const ids =
      kind === "agents"
        ? agentOrder(agents, new Map(listed.map(({ id, activeAt = 0 }) => [id, activeAt])))
        : spaceOrder(projects, activityByProject(listed));
    // Presses made during the wait are replayed here, so none is lost. More than one shows the bar
    // at once.
    become({ kind, ids, start, at: stepped(ids, start, mine.dirs), shown: mine.dirs.length > 1 });
    // The keys were let go before the order was known, so the switch is made right away and no
    // timer is started.
    if (mine.released) return finish(undefined, mine.typed);
    timer = setTimeout(() => flight && become({ ...flight, shown: true }), SHOW_MS);
  }

  return {
    cancel,
    pick: (id: string) => finish(id),
    /** Whether the key was one of the switcher's. */
    press(event: KeyboardEvent): boolean {
      // Escape is taken only while a switch is under way; otherwise it stays with the rest of the
      // app.
      if (event.key === "Escape" && (flight || pending)) {
        cancel();
        return true;
      }
      const wanted = wish(event);
      if (!wanted || document.querySelector("dialog[open]")) return false;
      const { kind, dir } = wanted;
      if (flight) {
        // The key of the other kind is swallowed without effect during a flight. One that counts
        // also shows the bar without waiting for the timer.
        if (flight.kind === kind) become({ ...flight, at: next(flight.ids, flight.at, dir) ?? flight.at, shown: true });
      } else if (pending) {
        if (pending.kind === kind) pending.dirs.push(dir);
      } else void begin(kind, dir);
      return true;
    },
    release(event: KeyboardEvent): void {
      // Counts only once neither Control nor Meta is held any more; letting go of Shift alone
      // keeps the switch open.
      if ((event.key !== "Control" && event.key !== "Meta") || event.ctrlKey || event.metaKey) return;
      if (flight) finish();
      else if (pending) {
        // There is nothing to finish yet, so the release is noted for begin. The hold taken here
        // covers the time until the agent or project is reached.
        pending.released = true;
        pending.typed = holdKeys();
      }
    },
  };
}

export function useSwitcher(live: () => Live, go: Go): { flight: Flight | null; pick(id: string): void } {
  const [flight, setFlight] = useState<Flight | null>(null);
  // The switcher is made once and outlives many renders; going through this ref, it calls the
  // functions of the latest one.
  const latest = useRef({ live, go });
  latest.current = { live, go };
  const [switcher] = useState(() =>
    createSwitcher(
      () => latest.current.live(),
      { agent: (id) => latest.current.go.agent(id), project: (...to) => latest.current.go.project(...to) },
      setFlight,
    ),
  );

  useEffect(() => {
    // Ahead of the terminal and the message box, which know these keys too.
    const onKeyDown = (event: KeyboardEvent) => {
      if (!switcher.press(event)) return;
      event.preventDefault();
      event.stopImmediatePropagation();
    };
    // Listens in the capture phase, before elements inside the window get the key. A window that
    // loses focus may not hear the keys being let go, so blur cancels, and so does unmounting.
    return together(
      listen(window, "keydown", onKeyDown, true),
      listen(window, "keyup", switcher.release, true),
      listen(window, "blur", switcher.cancel),
      () => switcher.cancel(),
    );
  }, [switcher]);

  return { flight, pick: switcher.pick };
}
