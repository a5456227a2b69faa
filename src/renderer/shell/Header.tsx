import { useContext } from "react";
import { PixelWord } from "../pixel/PixelImage";
import { WorkspaceMenu } from "../projects/WorkspaceMenu";
import { useAttention } from "../state/attention";
import { open, useDialogs } from "../state/dialogs";
import { toggleBars, togglePanel, useLayout } from "../state/layout";
import { useFolder, useProjects } from "../state/projects";
import { AskContext } from "../ui/AskContext";
import { whole } from "../ui/device";
import { FullscreenButton, IconButton } from "../ui/Icons";
import { hint, keysOf } from "../ui/shortcuts";
import { forgetProject, newWindow, openProject, pickFolder } from "./actions";

function Projects() {
  const ask = useContext(AskContext);
  const workspaces = useProjects((store) => store.workspaces);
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

/** The bar across the top. `panel` says whether the side panel shows, `panelStays` that it can't be hidden now. */
export function Header({ panel, panelStays }: { panel: boolean; panelStays: boolean }) {
  const folder = useFolder();
  const { hiring, shortcuts } = useDialogs();
  const barsOff = useLayout((layout) => layout.barsOff);
  const panelLabel = panel ? "Hide panel" : "Show panel";
  return (
    <header>
      <span className="product">
        <PixelWord text="quillmoor" scale={whole(1.6)} />
      </span>
      <Projects />
      <button
        type="button"
        className="btn primary small"
        aria-expanded={hiring}
        aria-haspopup="dialog"
        disabled={!folder}
        onClick={() => open({ hiring: !hiring })}
      >
        + Agent
      </button>
      <span className="grow" />
      <IconButton
        icon="keyboard"
        label="Shortcuts"
        tip={hint("shortcuts")}
        haspopup
        onClick={() => open({ shortcuts: !shortcuts })}
      />
      <IconButton
        icon="panel"
        label={panelLabel}
        tip={panelLabel}
        expanded={panel}
        disabled={panelStays}
        onClick={togglePanel}
      />
      <FullscreenButton hidden={barsOff} keys={keysOf("full-screen")} onToggle={toggleBars} />
    </header>
  );
}
