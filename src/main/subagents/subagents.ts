// Agents that work for others: started, waited for and stopped by the agent that gave them their task.

import { randomUUID } from "node:crypto";
import { setTimeout as pause } from "node:timers/promises";
import type { AgentRecord, TaskEnd } from "../../shared/agents";
import type { ChatItem, SubagentInfo } from "../../shared/chat";
import { above } from "../../shared/crew";
import { TOOL } from "../../shared/mcp/office";
import type { Preferences } from "../../shared/preferences";
import { DEFAULT_PROVIDER } from "../../shared/providers";
import { Refusal } from "../../shared/refusal";
import { officeCall, type SpawnRequest, type SubagentResult, spawnLabel, subagentPrompt } from "../../shared/subagents";
import type { TurnNow } from "../agents";
import { steadyNow } from "../base/clock";
import { progressOf } from "./progress";
import { checkSpawn, finalReport, isThrough, SETTLE_MS } from "./rules";

const POLL_MS = 1_500;
/** Agent programs wait a minute for a tool; this leaves room for the answer. */
const WAIT_MS = 45_000;

export interface SubagentsDeps {
  agents(): readonly AgentRecord[];
  /** Makes the subagent, with that id; its program doesn't run yet. */
  create(parent: AgentRecord, request: SpawnRequest, id: string): Promise<AgentRecord>;
  /** Starts its program, which counts as running at once; one that can't be started leaves no subagent behind. */
  launch(child: AgentRecord): Promise<void>;
  /** Tells it something in the name of the agent that it works for. */
  deliver(parent: AgentRecord, child: AgentRecord, text: string): void;
  /** Its whole conversation. */
  items(child: AgentRecord): Promise<ChatItem[]>;
  /** What it is doing; undefined while its program doesn't run. */
  turnOf(id: string): TurnNow | undefined;
  /** When its program was last seen running, if that was before the app was started. */
  ranUntil(id: string): number | undefined;
  /** Ends its program. */
  stop(id: string): void;
  limits(): Preferences["subagents"];
  modelOf(child: AgentRecord): string | undefined;
  /** It comes, or it goes: the office shows that. */
  announce(what: "start" | "stop", parent: AgentRecord, child: AgentRecord): void;
  /** Keeps what was noted in the records. */
  save(): void;
  sleep?(ms: number): Promise<unknown>;
  now?(): number;
  waitMs?: number;
}

export type Subagents = ReturnType<typeof createSubagents>;

export function createSubagents(deps: SubagentsDeps) {
  const { agents, turnOf, sleep = pause, now = Date.now, waitMs = WAIT_MS } = deps;
  const steady = deps.now ?? steadyNow;
  /** Started by this run of the app, and not yet announced as gone. */
  const here = new Set<string>();
  /** Whose end the agent that asked has been told. */
  const told = new Set<string>();
  /** By their ids. One that is being made counts, and can be stopped, before there is a record of it or a program. */
  const making = new Map<string, { for: string; stopped: boolean }>();

  const byId = (id: string | undefined) => agents().find((agent) => agent.id === id);
  const childrenOf = (id: string) => agents().filter(({ parent }) => parent === id);
  const isUnder = (id: string, topId: string) => above(agents(), id).some((agent) => agent.id === topId);
  /** All that work for an agent, also by way of others: its own ones first. */
  const familyOf = (id: string) => {
    const under = agents().filter((agent) => agent.parent && isUnder(agent.id, id));
    return [...under.filter(({ parent }) => parent === id), ...under.filter(({ parent }) => parent !== id)];
  };
  const works = ({ id, taskEnd }: AgentRecord) => !taskEnd && (making.has(id) || turnOf(id) !== undefined);

  const notYours = (id: string | undefined) => new Refusal(`${id} is not your subagent.`);

  function end(child: AgentRecord, how: TaskEnd["how"], text = "", at = now()): TaskEnd {
    if (!child.taskEnd) {
      child.taskEnd = { how, text, at: Math.round(at) };
      deps.save();
    }
    return child.taskEnd;
  }

  /** How its task ended, kept once it is known: a later turn, or a restart, changes nothing. Nothing while it works. */
  async function endOf(child: AgentRecord, turn = turnOf(child.id)): Promise<TaskEnd | undefined> {
    if (child.taskEnd || making.has(child.id)) return child.taskEnd;
    if (!turn) return end(child, "silent", "", deps.ranUntil(child.id));
    if (!isThrough(turn, now())) return undefined;
    const report = finalReport(await deps.items(child));
    if (report === null) return undefined;
    if (turn.activity === "blocked") return end(child, "failed", report, turn.since);
    return end(child, report ? "answered" : "silent", report, turn.since);
  }

  /**
   * The first that has ended, of those whose end the caller doesn't know yet; nothing when time is up, or when the caller
   * has left: it will ask again.
   */
  async function firstDone(ids: readonly string[], left?: AbortSignal): Promise<AgentRecord | undefined> {
    for (const until = steady() + waitMs; ; await sleep(POLL_MS)) {
      const children = ids.flatMap((id) => byId(id) ?? []);
      const ended: AgentRecord[] = [];
      for (const child of children) if (await endOf(child)) ended.push(child);
      if (left?.aborted) return undefined;
      const news = ended.find(({ id }) => !told.has(id));
      if (news || ended.length === children.length) return news ?? ended[0];
      if (steady() >= until) return undefined;
    }
  }

  function resultOf({ id, name, branch, taskEnd }: AgentRecord): SubagentResult {
    if (!taskEnd) return { id, name, status: "working", branch };
    told.add(id);
    return { id, name, status: taskEnd.how === "answered" ? "done" : "stopped", branch, report: reportOf(taskEnd) };
  }

  async function waitFor(ids: readonly string[], left?: AbortSignal): Promise<SubagentResult> {
    const done = await firstDone(ids, left);
    if (done) return resultOf(done);
    const still = ids.flatMap((id) => byId(id) ?? []).find(({ taskEnd }) => !taskEnd);
    if (!still) throw notYours(ids[0]);
    const note = `Still working. Call ${TOOL.await_subagents} with the id ${still.id} to keep waiting for it; do not start it again.`;
    return { ...resultOf(still), note };
  }

  async function make(callerId: string, request: SpawnRequest): Promise<AgentRecord> {
    const unlisted = [...making].filter(([id, attempt]) => attempt.for === callerId && !byId(id));
    const running = childrenOf(callerId).filter(works).length + unlisted.length;
    const refusal = checkSpawn(agents(), callerId, running, deps.limits());
    if (refusal) throw new Refusal(refusal);
    const parent = byId(callerId)!;
    const id = randomUUID();
    const attempt = { for: callerId, stopped: false };
    making.set(id, attempt);
    try {
      const child = await deps.create(parent, request, id);
      if (attempt.stopped) end(child, "stopped");
      if (!child.taskEnd) await begin(parent, child);
      return child;
    } finally {
      making.delete(id);
    }
  }

  async function begin(parent: AgentRecord, child: AgentRecord): Promise<void> {
    here.add(child.id);
    deps.announce("start", parent, child);
    const launched = deps.launch(child);
    // At once: whatever it were told before would be taken for its task.
    if (turnOf(child.id)) deps.deliver(parent, child, subagentPrompt(parent.name, child.task ?? "", child.branch));
    try {
      await launched;
    } catch (error) {
      here.delete(child.id);
      deps.announce("stop", parent, child);
      throw error;
    }
  }

  function stop(child: AgentRecord): void {
    end(child, "stopped");
    deps.stop(child.id);
    // Nobody is left who could use what they find.
    stopAll(child.id);
  }

  function stopAll(parentId: string): void {
    for (const attempt of making.values()) if (attempt.for === parentId) attempt.stopped = true;
    for (const child of childrenOf(parentId)) stop(child);
  }

  /** Notes who has ended, and ends the programs of those that have answered. */
  async function tick(): Promise<void> {
    await Promise.all(
      agents().map(async (child) => {
        if (!child.parent || !(await endOf(child)) || !here.delete(child.id)) return;
        const parent = byId(child.parent);
        if (parent) deps.announce("stop", parent, child);
        if (turnOf(child.id)) deps.stop(child.id);
      }),
    );
    for (const id of here) if (!byId(id)) here.delete(id);
  }

  async function infoOf(child: AgentRecord): Promise<SubagentInfo> {
    const { startedAt, lastAt, calls } = progressOf(await deps.items(child));
    const { id, taskEnd, hiredAt } = child;
    const isAtWork = works(child);
    const done = taskEnd?.how === "answered";
    const model = deps.modelOf(child);
    return {
      agentId: id,
      toolUseId: officeCall(id),
      type: child.provider ?? DEFAULT_PROVIDER,
      description: spawnLabel(child.task ?? ""),
      startedAt: startedAt || hiredAt || now(),
      updatedAt: isAtWork ? now() : lastAt,
      // It may not have written anything for a while before that.
      ...(taskEnd && { endedAt: taskEnd.at }),
      done,
      calls,
      result: taskEnd?.text ?? "",
      depth: above(agents(), id).length,
      background: false,
      spawns: childrenOf(id).map((below) => officeCall(below.id)),
      stopped: !done && !isAtWork,
      ...(model && { model }),
    };
  }

  return {
    async spawn(callerId: string, request: SpawnRequest, left?: AbortSignal): Promise<SubagentResult> {
      const child = await make(callerId, request);
      return request.background ? resultOf(child) : waitFor([child.id], left);
    },

    async wait(callerId: string, ids: readonly string[], left?: AbortSignal): Promise<SubagentResult> {
      for (const id of ids) if (byId(id)?.parent !== callerId) throw notYours(id);
      return waitFor(ids, left);
    },

    /** The person may ask an agent to stop one that a subagent of it started. */
    stop(callerId: string, id: string): string {
      if (!isUnder(id, callerId)) throw notYours(id);
      const child = byId(id)!;
      stop(child);
      if (child.parent === callerId) told.add(id);
      return `Stopped ${child.name}.`;
    },

    /** Stops all that work for an agent, in the person's name. */
    stopAll,
    tick,

    /** What it said last is its answer, whatever mail waits for it and starts the next turn. */
    async turnEnded(child: AgentRecord): Promise<void> {
      const turn = turnOf(child.id);
      await sleep(SETTLE_MS + 10);
      if (turn && (await endOf(child, turn))) await tick();
    },

    async infos(parentId: string): Promise<SubagentInfo[]> {
      const infos: SubagentInfo[] = [];
      // One after the other: all their conversations at once would hold everything else up.
      for (const child of familyOf(parentId)) infos.push(await infoOf(child));
      return infos;
    },

    async conversation(parentId: string, id: string): Promise<ChatItem[]> {
      return isUnder(id, parentId) ? deps.items(byId(id)!) : [];
    },
  };
}

function reportOf({ how, text }: TaskEnd): string {
  if (how === "stopped") return "The subagent was stopped before it answered.";
  return text || "The subagent ended without answering.";
}
