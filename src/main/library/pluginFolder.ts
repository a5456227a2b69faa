// A Claude Code plugin with links to just the skills that one agent is given: nothing is installed for anybody else.
import { mkdir, realpath, rm, symlink, writeFile } from "node:fs/promises";
import { join } from "node:path";

const MANIFEST = {
  name: "quillmoor-library",
  version: "1.0.0",
  description: "Skills this agent's playbook allows, from the Quillmoor library.",
};

/** Made anew for each launch; undefined when there is no skill to give. */
export async function writePluginFolder(
  base: string,
  agentId: string,
  skills: readonly { id: string; dir: string }[],
): Promise<string | undefined> {
  if (!/^[A-Za-z0-9][\w-]*$/.test(agentId)) throw new Error(`Not an agent id: ${agentId}`);
  const folder = join(base, agentId);
  await rm(folder, { recursive: true, force: true });
  if (skills.length === 0) return undefined;
  await mkdir(join(folder, ".claude-plugin"), { recursive: true });
  await writeFile(join(folder, ".claude-plugin", "plugin.json"), JSON.stringify(MANIFEST));
  await mkdir(join(folder, "skills"));
  const link = async ({ id, dir }: { id: string; dir: string }) =>
    symlink(await realpath(dir), join(folder, "skills", id), "junction");
  // One whose folder is gone costs only itself.
  await Promise.allSettled(skills.map(link));
  return folder;
}
