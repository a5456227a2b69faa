import { patchPrefs, useProjects } from "../state/projects";
import { Setting } from "../ui/Setting";

const ABOUT =
  "An office boy and a supervisor walk about while agents work, and the cooler's water goes down and is refilled. " +
  "Off: the office stays as still as the agents. Also off while your system asks for reduced motion.";

export function OfficeSetting() {
  const isOn = useProjects(({ prefs }) => prefs?.officeLife !== false);
  return (
    <>
      <h3>The office</h3>
      <p>What goes on there while your agents work.</p>
      <Setting name="Office life" about={ABOUT} on={isOn} onChange={(on) => patchPrefs({ officeLife: on })} />
    </>
  );
}
