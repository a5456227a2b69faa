// Permission requests for whose answer the program waits: the person's, or an end by other means.
import { createHash, randomUUID } from "node:crypto";
import type { AgentEvent, PermissionDecision } from "../../../shared/events";
import { steadyNow } from "../../base/clock";
import type { EventOptions } from "../provider";
import { activityFor, describeTool, wholeCall } from "./hookEvents";
import { type Json, textOf, wordOf } from "./json";

/** Answers the program; without a decision it asks in its own terminal. */
type Reply = (decision?: "allow" | "deny") => void;

interface HeldRequest {
  agentId: string;
  /** The subagent that asks, if it isn't the agent itself. */
  subagentId: string | undefined;
  /** The id of the tool call that waits. */
  toolUseId: string | undefined;
  tool: string;
  detail: string;
  settle(decision?: "allow" | "deny"): void;
  /** Reports that the tool runs now. */
  reportRunning(): void;
}

type PermissionEvents = Pick<EventOptions, "onEvent" | "onPermission" | "onPermissionSettled">;

export interface HeldRequests {
  /** Begins to hold a request; `showCard` puts it before the person. */
  hold(agentId: string, payload: Json, reply: Reply): { settle(): void; showCard(): void };
  /** Notes a tool call that is about to run: a permission request for it wouldn't name its id. */
  noteCall(agentId: string, payload: Json): void;
  /** Reports what an agent does. While it waits for the person's answer, that is what it does. */
  report(event: AgentEvent): void;
  decide(id: string, decision: PermissionDecision): void;
  /** The tool call is over: a request for it needs no answer any more. */
  callEnded(agentId: string, toolUseId: string): void;
  /** Ends the agent's own requests and gives the last one. Its subagents may go on in the background. */
  releaseOwn(agentId: string): HeldRequest | undefined;
  /** Ends all requests of an agent, or of all agents. */
  release(agentId?: string): void;
  has(agentId: string): boolean;
  /** A tool call of the agent has just been let go on: a request for it may follow. */
  mayAsk(agentId: string): boolean;
}

/** With that tool the program switches to planning. */
export const PLAN_TOOL = "EnterPlanMode";
const PLAN_TOOL_TITLE =
  "Wants to plan first. It changes no files until you approve its plan; commands that Auto finds safe run without you.";

const MAX_CALLS = 50;
/** How long a busy program may take to ask about a tool call. */
const ASKS_MS = 2_000;
/** Tells tool calls apart. It is short, since a call may carry a whole file. */
const callKey = ({ agent_id, tool_name, tool_input }: Json) =>
  createHash("sha1")
    .update(JSON.stringify([agent_id, tool_name, tool_input]))
    .digest("base64");

export function createHeldRequests(events: PermissionEvents): HeldRequests {
  const held = new Map<string, HeldRequest>();
  /** Each agent's newest tool calls that may still ask, by their ids. */
  const calls = new Map<string, Map<string, { called: string; at: number }>>();

  function settleAll(isOver: (request: HeldRequest) => boolean): HeldRequest | undefined {
    const ended = [...held.values()].filter(isOver);
    for (const request of ended) request.settle();
    return ended.at(-1);
  }

  function report(event: AgentEvent) {
    const own = event.type === "activity" && !event.subagentId;
    const openRequest = own && [...held.values()].find((one) => one.agentId === event.agentId && !one.subagentId);
    events.onEvent(
      openRequest ? { ...event, activity: "permission", tool: openRequest.tool, detail: openRequest.detail } : event,
    );
  }

  /** The id of the tool call that asks: of equal ones side by side, the first that hasn't asked yet. */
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
