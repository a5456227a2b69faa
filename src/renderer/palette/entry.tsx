/*
 * Ties the command palette, the shortcuts sheet and the switcher to the app as three views. The
 * first two are windows that their keys open through the shared open state, and the declaration
 * below adds their names to the ones that state knows. The switcher is no window: it lies over the
 * app and draws itself only while a switch is under way. Agents, projects and actions are read
 * from the app's stores here and handed down as props.
 */
import { useState } from "react";
import { select } from "../state/agentActions";
import { agentOf, agentsHere, useCurrent, useTeam } from "../state/agents";
import { OpenButton } from "../state/OpenButton";
import { open, toggle } from "../state/open";
import { openProject } from "../state/projectActions";
import { folderNow, useProjects } from "../state/projects";
import { useRemote } from "../state/remote";
import type { View } from "../state/views";
import * as keyboard from "../ui/keyboard";
import { qm } from "../ui/qm";
import { hint, isMac, matches } from "../ui/shortcuts";
import { run } from "../ui/toasts";
import { Palette } from "./Palette";
import { ShortcutsSheet } from "./ShortcutsSheet";
import { Switcher, useSwitcher } from "./Switcher";
import { tilesOf } from "./switchTiles";

declare module "../state/open" {
  interface Openable {
    palette: object;
    shortcuts: object;
  }
}

function Commands({ onClose }: { onClose(): void }) {
  const agent = useCurrent();
  // That shell gets the keyboard back, or the person's next command would go to the agent.
  const [fromShell] = useState(() => document.activeElement?.closest("#terminal-drawer .xterm") != null);
  const remote = useRemote(agent);
  // Comes after the hooks, which React needs to be called in the same order on every render.
  if (!agent) return null;
  return (
    <Palette
      agentId={agent.id}
      agentName={agent.name}
      remote={remote}
      base={(agent.branch && agent.base) || undefined}
      onClose={() => {
        onClose();
        if (!fromShell) keyboard.open();
      }}
      onRun={(name, args) => run(() => qm.runCommand(agent.id, name, args))}
    />
  );
}

/**
 * Opens the palette on Ctrl+K or Cmd+K while an agent is selected. It answers true only when the
 * key was pressed in a terminal, even though the palette opens elsewhere too.
 */
function onPaletteKey(event: KeyboardEvent): boolean {
  const command = event.metaKey || event.ctrlKey;
  if (!command || event.key.toLowerCase() !== "k" || !agentOf(useTeam.getState().selected)) return false;
  const inTerminal = event.target instanceof Element && event.target.closest(".xterm") !== null;
  // On a Mac the key stays with the terminal, whichever of the two modifiers was held.
  if (inTerminal && isMac()) return false;
  event.preventDefault();
  open("palette");
  // In a terminal the key would also cut the line that is being typed.
  return inTerminal;
}

export const palette: View = { windows: { palette: Commands }, onKey: onPaletteKey };

export const shortcuts: View = {
  HeaderEnd: () => <OpenButton opens="shortcuts" icon="keyboard" label="Shortcuts" tip={hint("shortcuts")} />,
  windows: { shortcuts: ShortcutsSheet },
  onKey(event) {
    if (!matches(event, "shortcuts")) return false;
    toggle("shortcuts");
    return true;
  },
};

/**
 * Reads the stores at the moment it is called and subscribes to nothing, so the switcher gets
 * current lists without rendering on every change. Projects that are not loaded yet count as none.
 */
const live = () => ({
  agents: agentsHere(),
  projects: useProjects.getState()?.items ?? [],
  selected: useTeam.getState().selected,
  folder: folderNow(),
});
const go = { agent: select, project: openProject };

/** Leads from agent to agent, or from project to project, while its keys are held. */
function SwitchBar() {
  const { flight, pick } = useSwitcher(live, go);
  // A flight exists before the bar is due, so a quick tap switches without the bar flashing up.
  if (!flight?.shown) return null;
  const title = flight.kind === "agents" ? "Switch agent" : "Switch project";
  return <Switcher kind={flight.kind} title={title} tiles={tilesOf(flight)} at={flight.at} onPick={pick} />;
}

export const switcher: View = { Over: SwitchBar };
