// Where the library joins in with the agents: at their launch, with their prompts, and when they use a skill.
import { isAbsolute, join, relative, sep } from "node:path";
import type { AgentRecord } from "../../shared/agents";
import type { Services } from "../agents/services";
import { isFolder } from "../base/files";
import type { LibraryService } from "./service";
import type { Library } from "./store";

interface JoinAgentsDeps {
  library: Library;
  service: LibraryService;
  services: Pick<Services, "on" | "addToLaunch" | "addToPrompt">;
  byId(agentId: string): AgentRecord | undefined;
  /** The person lets the library take part. */
  isOn(): boolean;
}

export function joinAgents({ library, service, services, byId, isOn }: JoinAgentsDeps): void {
  services.addToLaunch(async (agent, { office }) => {
    const told = isOn() ? await service.prepare(agent, office) : await service.forget(agent.id);
    // A linked skill's files lie elsewhere, and the agent is given their paths.
    const folders = [library.root, ...library.linkedFolders()].filter(isFolder);
    if (!told) return { folders };
    return {
      folders,
      opening: told.text,
      plugins: told.pluginFolder ? [told.pluginFolder] : [],
    };
  });
  services.addToPrompt((agentId, prompt) => (isOn() ? service.remind(agentId, prompt) : undefined));
  services.on("compacted", service.refresh);
  services.on("removed", service.forget);

  services.on("toolUsed", async (agentId, tool, input) => {
    const used = usedSkill(tool, input, join(library.root, "skills"));
    const agent = byId(agentId);
    if (used && agent && (await library.get(used.id))) service.record(agent, used.id, used.how);
  });
}

/** The skill that a tool's call is about: run by the agent's program, or read from its file. */
function usedSkill(tool: string, { skill, file_path: file }: Record<string, unknown>, skills: string) {
  // A plugin's skill has the plugin's name before it.
  if (tool === "Skill" && typeof skill === "string") return { id: skill.replace(/^[^:]*:/, ""), how: "skill" as const };
  if (tool !== "Read" || typeof file !== "string") return undefined;
  const way = relative(skills, file);
  const [id = ""] = way.split(sep);
  return isAbsolute(way) || id === "" || id === ".." ? undefined : { id, how: "read" as const };
}
