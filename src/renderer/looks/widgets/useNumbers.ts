// The numbers that a widget asked for, of one agent.
import { useContext, useEffect, useMemo, useState } from "react";
import type { Widget } from "../../../shared/looks/look";
import { useTicks } from "../../chat/ticks";
import { useAgent } from "../../state/agents";
import { useLimitsOf } from "../../state/limits";
import { useTodos } from "../../state/todos";
import { useWorld } from "../../state/world";
import { AgentIdContext } from "../../ui/links";
import { lookUp } from "../../ui/lookUp";
import { qm } from "../../ui/qm";
import { metersFor, todosUpdatedBy } from "./meters";

const SERIES_MS = 2_000;

/** Nothing without an agent. What wasn't asked for isn't looked at either. */
export function useMeters({ meters }: Widget, agentId: string | undefined): Record<string, unknown> {
  const chat = useContext(AgentIdContext);
  // A hook has to run in every render, so the condition picks its argument instead of skipping the
  // call. The counts belong to the chat in the context, not to agentId.
  const counts = useTicks(meters.some((name) => name === "typing" || name === "sent") ? chat : "");
  const reading = useWorld(({ stats }) => (agentId === undefined ? undefined : stats.get(agentId)));
  const agent = useAgent(agentId ?? null);
  // Without a known hiring time the bound is 0, which leaves out no entry with a later time.
  const hiredAt = agent?.hiredAt ?? 0;
  const limits = useLimitsOf(agent);
  // Undefined when the widget didn't ask or there is no board; the count below is then null.
  const todos = useTodos(({ board }) => (meters.includes("todos") ? board?.todos : undefined));
  const todosUpdated = useMemo(
    () => (todos && agentId !== undefined ? todosUpdatedBy(todos, agentId, hiredAt) : null),
    [todos, agentId, hiredAt],
  );
  // The difference matters to metersFor: unknown tokens are passed on as null, an undefined cost
  // is left out altogether.
  const known = {
    limits,
    tokens: reading?.tokens ?? reading?.tokenTotals ?? null,
    costUsd: reading?.costUsd,
    todosUpdated,
  };
  return {
    ...(agentId !== undefined && metersFor(meters, known)),
    ...(meters.includes("typing") && { typing: counts.typing }),
    ...(meters.includes("sent") && { sent: counts.sent }),
  };
}

type Figures = Record<string, number | null>;
const NONE: Figures = {};

/**
 * Empty until the first answer, and again whenever the agent or the list changes.
 */
export function useSeries({ series }: Widget, agentId: string | undefined): Figures {
  const [figures, setFigures] = useState(NONE);
  // Each state of the looks brings the same list anew.
  const asked = JSON.stringify(series);
  useEffect(() => {
    if (agentId === undefined || asked === "[]") return;
    // The list is read back from the text, so the effect depends on strings alone and an equal
    // list doesn't start it again.
    const stop = lookUp(() => qm.readingSeries(agentId, JSON.parse(asked)), setFigures, { everyMs: SERIES_MS });
    return () => {
      // Stopped before it is emptied, so that one agent's figures don't stand under the next.
      stop();
      setFigures(NONE);
    };
  }, [agentId, asked]);
  return figures;
}
