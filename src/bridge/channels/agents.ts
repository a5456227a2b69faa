import type {
  AgentProfile,
  AgentRecord,
  HandoffKind,
  HandoffReceiver,
  HireOptions,
  LeftoverChoice,
  LeftoverInUse,
  ListedAgent,
  Losses,
  Removal,
  RemovalMode,
  Unmerged,
} from "../../shared/agents";
import type { ChatItem, ListedSession, SubagentInfo } from "../../shared/chat";
import type { RepoBranches } from "../../shared/code";
import type { ProgramTools, ToolAction } from "../../shared/mcp/manage";
import type { Role } from "../../shared/projects";
import type { OfficeCheck, SlashCommand } from "../../shared/providers";
import type { Wait } from "../../shared/waits";
import { ask, tell, type } from "../kinds";

// Agents: hiring, changing, ending them, and what stands around them.
export const agents = {
  "list-agents": ask("listAgents", type<() => ListedAgent[]>),
  // All that waits for the person.
  "agents:waits": ask("waits", type<() => Wait[]>),
  /** The person saw that these finished. */
  "agents:seen": tell("tellSeen", type<(ids: string[]) => void>),
  "add-agent": ask(
    "addAgent",
    type<
      (folder: string, options?: HireOptions, name?: string, base?: string, leftover?: LeftoverChoice) => AgentRecord
    >,
    "projects",
  ),
  "hire:leftover": ask("hireLeftover", type<(folder: string, name: string, inPlace?: boolean) => LeftoverInUse | null>),
  "repo:branches": ask("repoBranches", type<(folder: string) => RepoBranches>),
  "agent-reconfigure": ask("reconfigure", type<(id: string, change: Pick<HireOptions, "model" | "effort">) => void>),
  "agent-set-role": ask("setRole", type<(id: string, role: Role | null) => HireOptions>),
  "set-group": ask("setGroup", type<(id: string, group: string) => void>),
  "rename-agent": ask("renameAgent", type<(id: string, name: string) => string>),
  "agent:restart": ask("restartAgent", type<(id: string) => void>),
  "agent:sleep": ask("sleepAgent", type<(id: string) => void>),
  "wake-agent": ask("wakeAgent", type<(id: string) => void>),
  "remove-agent": ask("removeAgent", type<(id: string, mode?: RemovalMode, seen?: Losses) => Removal>),
  "clone-agent": ask("cloneAgent", type<(id: string, model?: string) => AgentRecord>),
  /** The newest 40, or all of them. */
  "agent:unmerged": ask("unmergedWork", type<(id: string) => Unmerged | null>),
  "list-history": ask("listHistory", type<(folder: string, all?: boolean) => ListedSession[]>),
  "resume-session": ask("resumeSession", type<(folder: string, id: string) => AgentRecord>, "projects"),
  "agent:profile": ask("profile", type<(id: string) => AgentProfile>),
  "agent:set-remote": ask("setRemote", type<(id: string, on: boolean) => void>),
  "agent:office-check": ask("officeCheck", type<(id: string) => OfficeCheck>),
  "agent:office-repair": ask("officeRepair", type<(id: string) => OfficeCheck>),
  "subagents:list": ask("subagents", type<(id: string) => SubagentInfo[]>),
  "subagents:chat": ask("subagentChat", type<(id: string, subagentId: string) => ChatItem[]>),
  "subagents:stop": ask("stopSubagents", type<(id: string) => void>),
  "handoff:send": ask(
    "sendHandoff",
    type<(fromId: string, to: HandoffReceiver, kind: HandoffKind, note?: string) => AgentRecord | null>,
  ),
  "handoff-review": ask("requestReview", type<(authorId: string, reviewer: string) => AgentRecord | null>),
  "list-commands": ask("listCommands", type<(id: string) => SlashCommand[]>),
  "run-command": ask("runCommand", type<(id: string, name: string, args?: string) => void>),
  "manage-tools": ask("manageTools", type<(id: string, action: ToolAction) => string>),
  "list-tools": ask("listTools", type<(id: string) => ProgramTools>),
};
