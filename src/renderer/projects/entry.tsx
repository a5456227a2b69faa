import { useContext } from "react";
import { useAttention } from "../state/attention";
import { forgetProject, newWindow, openProject, pickFolder } from "../state/projectActions";
import { useInLobby, useProjects } from "../state/projects";
import type { View } from "../state/views";
import { AskContext } from "../ui/AskContext";
import { WorkspaceMenu } from "./WorkspaceMenu";
import { WorkspacePicker } from "./WorkspacePicker";

function ProjectMenu() {
  const ask = useContext(AskContext);
  const workspaces = useProjects();
  const { projects, projectsDot, finished } = useAttention();
  return (
    <WorkspaceMenu
      workspaces={workspaces}
      activity={projects}
      dot={projectsDot}
      finished={new Set(finished)}
      onOpen={openProject}
      onPick={pickFolder}
      onForget={(path) => forgetProject(path, ask)}
      onNewWindow={newWindow}
    />
  );
}

function Lobby() {
  const ask = useContext(AskContext);
  const workspaces = useProjects();
  const shown = useInLobby();
  if (!workspaces || !shown) return null;
  return (
    <WorkspacePicker
      workspaces={workspaces}
      onOpen={openProject}
      onPick={pickFolder}
      onForget={(path) => forgetProject(path, ask)}
    />
  );
}

export const projects: View = { Header: ProjectMenu, Over: Lobby };
