import { patchPrefs, useSetting } from "../state/preferences";
import { Setting } from "../ui/Setting";
import { LibraryCostBox } from "./LibraryCost";

/** Whether agents are told of the library; those that run keep what they began with. */
export function LibrarySetting() {
  const isOn = useSetting("libraryEnabled");
  return (
    <Setting
      name="Library and playbook"
      about="Skills, instructions and prompts that agents are told about"
      on={isOn}
      onChange={(libraryEnabled) => void patchPrefs({ libraryEnabled })}
    >
      <LibraryCostBox />
    </Setting>
  );
}
