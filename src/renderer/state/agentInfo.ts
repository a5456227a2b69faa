// The figures and actions of one agent, as its chat gets them.
import { useMemo } from "react";
import { type AgentActivity, type HireOptions, isTurnOver, type ListedAgent } from "../../shared/agents";
import type { StatusReading } from "../../shared/events";
import type { Role } from "../../shared/projects";
import {
  type Capabilities,
  DEFAULT_PROVIDER,
  type ModeInfo,
  type ModelEntry,
  type ProviderSummary,
} from "../../shared/providers";
import { sleepBlocker } from "../../shared/sleep";
import { useProviders } from "./providers";
import { type BudgetAlert, useActivity, useWorld } from "./world";

export interface AgentInfo
  extends Pick<
    StatusReading,
    "model" | "effort" | "fast" | "contextPct" | "costUsd" | "linesAdded" | "linesRemoved" | "tokens"
  > {
  budgetUsd?: number;
  budgetAlert?: BudgetAlert;
  branch: string | null;
  /** It runs and is idle or waits: its model, effort and role can change. */
  canSwitch: boolean;
  asleep: boolean;
  /** Why its program ended by itself. */
  lastLine?: string;
  /** Why it can't be put to sleep now. */
  sleepBlock?: string;
  started: boolean;
  role?: string;
  // Of its program; absent while the programs are not known yet.
  canCompact?: boolean;
  can?: Capabilities;
  handbook?: string;
  liveLimits?: boolean;
  models?: ModelEntry[];
  modes?: readonly ModeInfo[];
  /** The modes it can be moved to while it runs. */
  live?: string[];
  /** Those it can be started again into. */
  relaunch?: string[];
}

/** What a chat can do to its agent. Each tells its own failure; one that is absent is not offered. */
export interface AgentActions {
  /** `onBegin` is called once nothing is asked any more. */
  switchTo(change: Pick<HireOptions, "model" | "effort">, onBegin: () => void): void;
  roles: Role[];
  setRole(role: Role | null): void;
  /** The other agents that are awake. */
  reviewers: { id: string; name: string }[];
  /** An agent's id, or "new". */
  askReview?(reviewer: string): void;
  handoff?(): void;
  memory?(): void;
  clone?(model?: string): void;
  compact(): void;
  handbook(): void;
  rename?(): void;
  group?(): void;
  restart(): void;
  sleep(): void;
  remove?(): void;
}

interface Known {
  agent: ListedAgent;
  activity: AgentActivity;
  reading?: StatusReading;
  budgetAlert?: BudgetAlert;
  program?: ProviderSummary;
  /** Subagents work for it. */
  hasHelpers: boolean;
}

export function infoOf({ agent, activity, reading, budgetAlert, program, hasHelpers }: Known): AgentInfo {
  return {
    model: reading?.model ?? null,
    effort: reading?.effort ?? null,
    fast: reading?.fast ?? false,
    contextPct: reading?.contextPct ?? null,
    costUsd: reading?.costUsd ?? 0,
    budgetUsd: agent.options?.budgetUsd,
    budgetAlert,
    linesAdded: reading?.linesAdded ?? 0,
    linesRemoved: reading?.linesRemoved ?? 0,
    branch: agent.branch,
    canSwitch: activity !== "asleep" && isTurnOver(activity),
    asleep: activity === "asleep",
    lastLine: agent.lastLine,
    sleepBlock: sleepBlocker({ activity, hasChildren: hasHelpers }) || undefined,
    started: agent.started,
    role: agent.options?.role,
    tokens: reading?.tokens,
    canCompact: program?.capabilities.compact,
    can: program?.capabilities,
    handbook: program?.handbook,
    liveLimits: program?.capabilities.liveLimits,
    models: program?.models,
    modes: program?.modes,
    live: program?.liveModes,
    relaunch: program?.relaunchModes,
  };
}

export function useInfoOf(agent: ListedAgent): AgentInfo {
  const { id, provider = DEFAULT_PROVIDER } = agent;
  const activity = useActivity(id);
  const reading = useWorld(({ stats }) => stats.get(id));
  const budgetAlert = useWorld(({ budgets }) => budgets.get(id));
  const program = useProviders((providers) => providers?.find((one) => one.id === provider));
  const hasHelpers = useWorld(({ world }) => (world.get(id)?.interns.size ?? 0) > 0);
  return useMemo(
    () => infoOf({ agent, activity, reading, budgetAlert, program, hasHelpers }),
    [agent, activity, reading, budgetAlert, program, hasHelpers],
  );
}
