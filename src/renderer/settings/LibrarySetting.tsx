import { patchPrefs, useProjects } from "../state/projects";
import { Setting } from "../ui/Setting";
import { LibraryCostBox } from "./LibraryCost";

/** Whether agents are told of the library; those that run keep what they began with. */
export function LibrarySetting() {
  const prefs = useProjects((store) => store.prefs);
  if (!prefs) return null;
  return (
    <Setting
      name="Library and playbook"
      about="Skills, instructions and prompts that agents are told about"
      on={prefs.libraryEnabled}
      onChange={(libraryEnabled) => void patchPrefs({ libraryEnabled })}
    >
      <LibraryCostBox />
    </Setting>
  );
}
