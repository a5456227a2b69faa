import { Flag } from "../state/Flag";
import { LibraryCostBox } from "./LibraryCost";

/** Whether agents are told of the library; those that run keep what they began with. */
export function LibrarySetting() {
  return (
    <Flag
      of="libraryEnabled"
      name="Library and playbook"
      about="Skills, instructions and prompts that agents are told about"
    >
      <LibraryCostBox />
    </Flag>
  );
}
