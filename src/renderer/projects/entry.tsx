/*
 * Connects the project menu and the lobby to the app's state and offers them as one view. Both
 * read the project list through hooks and pass the same actions down, with the `ask` from context
 * going along when a project is forgotten.
 */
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
  const projects = useProjects();
  // `finished` is turned into a set below, so that the menu can test each project's path with
  // `has`.
  const { projects: activity, projectsDot, finished } = useAttention();
  return (
    <WorkspaceMenu
      projects={projects}
      activity={activity}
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
  const projects = useProjects();
  const shown = useInLobby();
  // The lobby renders nothing until the list is there, even when the window is in the lobby. The
  // hooks stand above this return because React needs them called in the same order at every
  // render.
  if (!projects || !shown) return null;
  return (
    <WorkspacePicker
      projects={projects}
      onOpen={openProject}
      onPick={pickFolder}
      onForget={(path) => forgetProject(path, ask)}
    />
  );
}

export const projects: View = { Header: ProjectMenu, Over: Lobby };
