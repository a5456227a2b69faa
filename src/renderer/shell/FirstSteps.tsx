/*
 * Connects the setup screen to the app's state: reads preferences, programs, projects and folder
 * from their stores, and passes the actions that change them as callbacks. It serves both the
 * first start and a setup opened again later, which it tells apart by the "setup" entry among the
 * open things.
 */
import { LibrarySetting } from "../settings/LibrarySetting";
import { TodosSetting } from "../settings/TodosSetting";
import { WorkflowsSetting } from "../settings/WorkflowsSetting";
import { Setup } from "../setup/Setup";
import { hire, hireCrew } from "../state/agentActions";
import { close, useOpen } from "../state/open";
import { patchPrefs, usePrefs } from "../state/preferences";
import { openProject, pickFolder } from "../state/projectActions";
import { useFolder, useProjects } from "../state/projects";
import { placeProgram, scanProviders, useProviders } from "../state/providers";
import * as keyboard from "../ui/keyboard";

/** What the person decides before the window can be used, over the state of the app. */
export function FirstSteps() {
  const prefs = usePrefs();
  const providers = useProviders();
  const projects = useProjects();
  const folder = useFolder();
  const asked = useOpen("setup");
  // The setup needs both, so nothing is drawn until they are there.
  if (!prefs || !providers) return null;
  return (
    <Setup
      {...{ providers, prefs, projects, folder }}
      onPrefs={patchPrefs}
      onPick={pickFolder}
      onOpen={openProject}
      onRescan={() => scanProviders(true)}
      onPlace={placeProgram}
      onHire={async (options, name, crew) => {
        // The order matters: if hiring fails, the setup stays open and no crew follows. The crew
        // is hired after the setup has closed.
        await hire(options, name);
        close("setup");
        if (crew) await hireCrew();
      }}
      onClose={() => {
        close("setup");
        keyboard.open();
      }}
      reopened={asked !== undefined}
      program={asked?.program}
      features={
        <>
          <WorkflowsSetting asks={false} />
          <LibrarySetting />
          <TodosSetting limits={false} />
        </>
      }
    />
  );
}
