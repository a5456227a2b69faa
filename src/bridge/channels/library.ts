import type { ItemToSave, LibraryText, ListedItem, SaveAnswer, SkillFile } from "../../shared/library/items";
import type { OpeningPreview, PlaybookRule, Playbooks } from "../../shared/library/playbook";
import type {
  Imported,
  Installed,
  OfferedSkill,
  RemovalScope,
  SkillCandidate,
  SkillDeletePlan,
  SkillPlaces,
  SkillRemovalPlan,
  TargetId,
} from "../../shared/library/skills";
import type { Holder, ItemUsage, LibraryStats, NewUses, UsesByProgram } from "../../shared/library/uses";
import type {
  EntryDescription,
  EntryToSave,
  McpRemovalPlan,
  McpServers,
  ProbeResult,
  Removal,
  ShownEntry,
} from "../../shared/mcp/connection";
import type { Policy, ToolUsageReport } from "../../shared/mcp/tools";
import { ask, texts, type } from "../kinds";

// The skills library and MCP servers. A folder is the open project's; without one, what belongs to projects is left out.
export const library = {
  "library:list": ask("library.list", type<() => { items: ListedItem[]; usage: UsesByProgram[] }>),
  // At most 500. They are counted when somebody reads the skill: many skills have many.
  "library:files": ask("library.files", texts<(id: string) => SkillFile[]>),
  "library:save": ask("library.save", type<(item: ItemToSave) => SaveAnswer>, "library-sizes"),
  "library:remove": ask("library.remove", texts<(id: string) => void>),
  // A skill's folder, or a file below it. What would run when opened is only shown where it lies.
  "library:file": ask("library.file", type<(id: string, file?: string, action?: "open" | "show") => void>),
  "library:set-claude": ask("library.setClaude", type<(id: string, on: boolean) => void>, "library-sizes"),

  // What agents did with the library: an agent's own lines, oldest first, and what they add up to. Years of lines are
  // sent once: `held` says how many the page has.
  "library:uses": ask("library.uses", type<(agentId: string, held?: number) => NewUses>),
  "library:stats": ask("library.stats", type<() => LibraryStats>),
  "library:usage30": ask("library.usage30", type<() => ItemUsage[]>),
  "library:holders": ask("library.holders", texts<(folder?: string) => Holder[]>),
  // Agents whose program should report here, and doesn't.
  "library:silent": ask("library.silent", texts<(folder?: string) => { id: string; name: string }[]>),

  "playbook:get": ask("library.playbook", texts<(folder?: string) => Playbooks>),
  // The playbook of a project, or the one for all; answers the rules it now has. `opened` are those that the window
  // changed: when others changed them since, nothing is saved, and the window makes its changes again on the answer.
  "playbook:set": ask(
    "library.setPlaybook",
    type<(folder: string | null, rules: PlaybookRule[], opened?: PlaybookRule[]) => PlaybookRule[]>,
  ),
  "library:preview": ask("library.preview", texts<(folder: string, provider: string) => OpeningPreview>),

  // Skills that other programs keep.
  "library:sources": ask("library.sources", texts<(folder?: string) => SkillCandidate[]>),
  "library:import": ask(
    "library.import",
    type<(folder: string | undefined, dirs: string[]) => Imported>,
    "library-sizes",
  ),
  "library:original-diff": ask("library.originalDiff", texts<(id: string, dir: string) => string[]>),
  "library:use-original": ask("library.useOriginal", type<(id: string, dir: string, anyway?: boolean) => LibraryText>),
  "library:refresh-logo": ask("library.refreshLogo", texts<(id: string) => void>),
  "library:install-list": ask("library.installList", texts<(repository: string) => OfferedSkill[]>),
  "library:install": ask("library.install", type<(repository: string, names: string[]) => Installed>),
  "library:places": ask("library.places", texts<(folder?: string) => SkillPlaces>),
  "library:link": ask(
    "library.link",
    type<(id: string, target: TargetId, on: boolean, folder?: string) => void>,
    "library-sizes",
  ),
  // Both changes are shown first, and carried out only while the folders still give the plan that was shown.
  "library:skill-removal-plan": ask(
    "library.skillRemovalPlan",
    type<(id: string, scope: RemovalScope) => SkillRemovalPlan>,
  ),
  "library:skill-removal": ask(
    "library.skillRemoval",
    type<(id: string, scope: RemovalScope, shown: SkillRemovalPlan) => void>,
    "library-sizes",
  ),
  "library:delete-plan": ask("library.deletePlan", texts<(id: string) => SkillDeletePlan>),
  "library:delete": ask("library.delete", type<(id: string, anyway?: boolean) => SkillDeletePlan>),

  // MCP servers, by the ids of their rows, and what agents may use of them.
  "library:mcp": ask("library.mcp", type<() => McpServers>),
  "library:mcp-set": ask("library.setMcp", type<(name: string, on: boolean) => void>, "tools"),
  "library:tool-policy": ask("library.setToolPolicy", type<(tool: string, policy: Policy | null) => void>, "tools"),
  "library:tool-usage": ask("library.toolUsage", type<() => ToolUsageReport>),
  // An entry that comes with a project starts only with the digest of what the person read.
  "library:mcp-connect": ask("library.connectMcp", texts<(id: string, digest?: string) => ProbeResult>, "tools"),
  "library:mcp-describe": ask("library.mcpDescribe", type<(entry: { id?: string; json?: string }) => EntryDescription>),
  "library:mcp-entry": ask("library.mcpEntry", texts<(id: string) => ShownEntry>),
  "library:mcp-test": ask(
    "library.testMcp",
    type<(entry: { id?: string; json: string; digest?: string }) => ProbeResult>,
  ),
  "library:mcp-save": ask("library.saveMcp", type<(entry: EntryToSave) => { id: string }>, "tools"),
  "library:mcp-remove": ask("library.removeMcp", texts<(id: string) => void>, "tools"),
  // A removal is shown first, and carried out only while the files still give the plan that was shown.
  "library:mcp-removal-plan": ask(
    "library.mcpRemovalPlan",
    type<(id: string, mode: Removal, placeId?: string) => McpRemovalPlan>,
  ),
  "library:mcp-removal": ask(
    "library.mcpRemoval",
    type<(id: string, mode: Removal, placeId: string | undefined, shown: McpRemovalPlan) => void>,
    "tools",
  ),
};
