// What the person does to projects. A refusal shows as a toast unless the caller shows it itself.
import { isHidden } from "../../shared/crew";
import type { Ask } from "../ui/AskContext";
import * as keyboard from "../ui/keyboard";
import { qm } from "../ui/qm";
import { run } from "../ui/toasts";
import { dropAgent, useTeam } from "./agents";
import { setWorkspaces, useProjects } from "./projects";

/** What is typed from the press on is for what the project shows. */
async function activate(choice: Promise<string | null>, typed = keyboard.holdKeys()): Promise<void> {
  const path = await typed.until(choice);
  if (path) {
    setWorkspaces(await typed.until(qm.activateWorkspace(path)));
    const name = useTeam.getState().selected ?? "";
    typed.name(name);
    // What had the keyboard went with the list that the project was chosen from.
    keyboard.open(undefined, true);
    // A terminal comes a moment later, and has what was typed by then.
    if (keyboard.places().some((one) => one.name === name)) return;
  }
  typed.end();
}

export const openProject = (path: string, typed?: keyboard.Hold) => run(() => activate(Promise.resolve(path), typed));
export const pickFolder = () => run(() => activate(qm.pickFolder()));

export function forgetProject(path: string, ask: Ask): Promise<void> {
  return run(async () => {
    const project = useProjects.getState()?.items.find((item) => item.path === path);
    if (!project || project.exists) return setWorkspaces(await qm.forgetWorkspace(path));
    const names = (await qm.listAgents())
      .filter((agent) => agent.repoPath === path && !isHidden(agent))
      .map((agent) => agent.name);
    const [works, their] = names.length === 1 ? ["works", "its"] : ["work", "their"];
    const agents = names.length
      ? `${names.join(", ")} ${works} in it: ${their} process stops and ${their} worktree and record are deleted.`
      : "No agent works in it.";
    const sure = await ask({
      title: `Remove ${project.name}?`,
      body: `The folder is gone. ${agents} Claude's own saved conversations are not touched.`,
      confirm: "Remove",
      danger: true,
    });
    if (!sure) return;
    setWorkspaces(await qm.removeMissingProject(path));
    for (const agent of useTeam.getState().all) if (agent.repoPath === path) dropAgent(agent.id);
  });
}

export const newWindow = () => void run(() => qm.newWindow());
