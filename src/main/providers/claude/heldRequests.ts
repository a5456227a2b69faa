// Permission requests that the program waits with until the person has decided, or something else has.
import { createHash, randomUUID } from "node:crypto";
import type { AgentEvent, PermissionDecision } from "../../../shared/events";
import { steadyNow } from "../../base/clock";
import type { EventOptions } from "../provider";
import { activityFor, describeTool, wholeCall } from "./hookEvents";
import { type Json, textOf, wordOf } from "./json";

/** Ends the program's waiting; without an answer it goes by its own terminal. */
type Reply = (decision?: "allow" | "deny") => void;

interface HeldRequest {
  agentId: string;
  /** One of the agent's own subagents asks. */
  subagentId: string | undefined;
  /** The call that waits, as the program's other hooks name it. */
  toolUseId: string | undefined;
  tool: string;
  detail: string;
  settle(decision?: "allow" | "deny"): void;
  /** The tool runs now. */
  reportRunning(): void;
}

type PermissionEvents = Pick<EventOptions, "onEvent" | "onPermission" | "onPermissionSettled">;

export interface HeldRequests {
  /** Begins to hold a request; `tell` puts it before the person. */
  hold(agentId: string, payload: Json, reply: Reply): { settle(): void; showCard(): void };
  /** Notes a call that is about to run: the request that may follow doesn't name it. */
  noteCall(agentId: string, payload: Json): void;
  /** Tells what an agent does. While it waits for an answer of the person's, it does that above all. */
  report(event: AgentEvent): void;
  decide(id: string, decision: PermissionDecision): void;
  /** That tool call is over. */
  callEnded(agentId: string, toolUseId: string): void;
  /** Ends what the agent asked itself and gives the last of it: its subagents may go on asking in the background. */
  releaseOwn(agentId: string): HeldRequest | undefined;
  /** Ends all that are held for an agent, or for everyone. */
  release(agentId?: string): void;
  has(agentId: string): boolean;
  /** A call of its has just been let go on: its program may be about to ask about it. */
  mayAsk(agentId: string): boolean;
}

/** With that tool the program switches to planning. */
export const PLAN_TOOL = "EnterPlanMode";
const PLAN_TOOL_TITLE =
  "Wants to plan first. It changes no files until you approve its plan; commands that Auto finds safe run without you.";

const MAX_CALLS = 50;
/** How long a busy program may take for that. */
const ASKS_MS = 2_000;
/** Whose call it is, and which. Short, for one may carry a whole file. */
const callKey = ({ agent_id, tool_name, tool_input }: Json) =>
  createHash("sha1")
    .update(JSON.stringify([agent_id, tool_name, tool_input]))
    .digest("base64");

export function createHeldRequests(events: PermissionEvents): HeldRequests {
  const held = new Map<string, HeldRequest>();
  /** The newest calls of each agent that may still ask: what was called, by its id. */
  const calls = new Map<string, Map<string, { called: string; at: number }>>();

  function settleAll(isOver: (request: HeldRequest) => boolean): HeldRequest | undefined {
    const over = [...held.values()].filter(isOver);
    for (const request of over) request.settle();
    return over.at(-1);
  }

  function report(event: AgentEvent) {
    const own = event.type === "activity" && !event.subagentId;
    const asks = own && [...held.values()].find((one) => one.agentId === event.agentId && !one.subagentId);
    events.onEvent(asks ? { ...event, activity: "permission", tool: asks.tool, detail: asks.detail } : event);
  }

  /** The call that asks: of equal ones, which may run side by side, the first that hasn't asked yet. */
  function findAskingCall(agentId: string, payload: Json): string | undefined {
    const mine = calls.get(agentId);
    const key = callKey(payload);
    const id = [...(mine ?? [])].find(([, { called }]) => called === key)?.[0];
    if (id) mine!.delete(id);
    return id;
  }

  return {
    report,
    noteCall(agentId, payload) {
      const id = textOf(payload.tool_use_id);
      if (!id) return;
      const mine = calls.get(agentId) ?? new Map<string, { called: string; at: number }>();
      calls.set(agentId, mine);
      mine.set(id, { called: callKey(payload), at: steadyNow() });
      if (mine.size > MAX_CALLS) mine.delete(mine.keys().next().value!);
    },

    hold(agentId, payload, reply) {
      const id = randomUUID();
      const sessionId = String(payload.session_id);
      const tool = textOf(payload.tool_name) ?? "unknown";
      const detail = describeTool(payload.tool_input) || tool;
      const subagentId = wordOf(payload.agent_id);
      const activityOf = { type: "activity", agentId, sessionId, ...(subagentId && { subagentId }) } as const;
      const reportRunning = () => report({ ...activityOf, activity: activityFor(tool), tool, detail });

      const settle = (decision?: "allow" | "deny") => {
        if (!held.delete(id)) return;
        events.onPermissionSettled(id);
        reply(decision);
        if (decision === "allow") reportRunning();
        if (decision === "deny") report({ ...activityOf, activity: "thinking" });
      };
      const toolUseId = textOf(payload.tool_use_id) ?? findAskingCall(agentId, payload);
      held.set(id, { agentId, subagentId, toolUseId, tool, detail, settle, reportRunning });
      return {
        settle,
        showCard() {
          report({ ...activityOf, activity: "permission", tool, detail });
          const words =
            tool === PLAN_TOOL
              ? { title: PLAN_TOOL_TITLE, detail: "" }
              : { detail: wholeCall(tool, payload.tool_input) };
          const card = { id, agentId, sessionId, tool, ...words };
          events.onPermission({ ...card, ...(subagentId && { subagentId }), ...(toolUseId && { toolUseId }) });
        },
      };
    },

    decide(id, decision) {
      if (decision === "allow" || decision === "deny") held.get(id)?.settle(decision);
    },
    callEnded(agentId, toolUseId) {
      calls.get(agentId)?.delete(toolUseId);
      settleAll((request) => request.agentId === agentId && request.toolUseId === toolUseId);
    },
    releaseOwn: (agentId) => settleAll((request) => request.agentId === agentId && !request.subagentId),
    release: (agentId) => void settleAll((request) => agentId === undefined || request.agentId === agentId),
    mayAsk: (agentId) => [...(calls.get(agentId)?.values() ?? [])].some(({ at }) => steadyNow() - at < ASKS_MS),
    has: (agentId) => [...held.values()].some((request) => request.agentId === agentId),
  };
}
