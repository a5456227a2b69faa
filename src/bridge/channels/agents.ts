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
import { ask, tell, texts, type } from "../kinds";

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
  "repo:branches": ask("repoBranches", texts<(folder: string) => RepoBranches>),
  "agent-reconfigure": ask("reconfigure", type<(id: string, change: Pick<HireOptions, "model" | "effort">) => void>),
  "agent-set-role": ask("setRole", type<(id: string, role: Role | null) => HireOptions>),
  "set-group": ask("setGroup", texts<(id: string, group: string) => void>),
  "rename-agent": ask("renameAgent", texts<(id: string, name: string) => string>),
  "agent:restart": ask("restartAgent", texts<(id: string) => void>),
  "agent:sleep": ask("sleepAgent", texts<(id: string) => void>),
  "wake-agent": ask("wakeAgent", texts<(id: string) => void>),
  "remove-agent": ask("removeAgent", type<(id: string, mode?: RemovalMode, seen?: Losses) => Removal>),
  "clone-agent": ask("cloneAgent", texts<(id: string, model?: string) => AgentRecord>),
  /** The newest 40, or all of them. */
  "agent:unmerged": ask("unmergedWork", texts<(id: string) => Unmerged | null>),
  "list-history": ask("listHistory", type<(folder: string, all?: boolean) => ListedSession[]>),
  "resume-session": ask("resumeSession", texts<(folder: string, id: string) => AgentRecord>, "projects"),
  "agent:profile": ask("profile", texts<(id: string) => AgentProfile>),
  "agent:set-remote": ask("setRemote", type<(id: string, on: boolean) => void>),
  "agent:office-check": ask("officeCheck", texts<(id: string) => OfficeCheck>),
  "agent:office-repair": ask("officeRepair", texts<(id: string) => OfficeCheck>),
  "subagents:list": ask("subagents", texts<(id: string) => SubagentInfo[]>),
  "subagents:chat": ask("subagentChat", texts<(id: string, subagentId: string) => ChatItem[]>),
  "subagents:stop": ask("stopSubagents", texts<(id: string) => void>),
  "handoff:send": ask(
    "sendHandoff",
    type<(fromId: string, to: HandoffReceiver, kind: HandoffKind, note?: string) => AgentRecord | null>,
  ),
  "handoff-review": ask("requestReview", texts<(authorId: string, reviewer: string) => AgentRecord | null>),
  "list-commands": ask("listCommands", texts<(id: string) => SlashCommand[]>),
  "run-command": ask("runCommand", texts<(id: string, name: string, args?: string) => void>),
  "manage-tools": ask("manageTools", type<(id: string, action: ToolAction) => string>),
  "list-tools": ask("listTools", texts<(id: string) => ProgramTools>),
};
