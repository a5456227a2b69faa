import { patchPrefs, useSetting } from "../state/preferences";
import { Setting } from "../ui/Setting";

const ABOUT =
  "An office boy and a supervisor walk about while agents work, and the cooler's water goes down and is refilled. " +
  "Off: the office stays as still as the agents. Also off while your system asks for reduced motion.";

export function OfficeSetting() {
  const isOn = useSetting("officeLife");
  return (
    <>
      <h3>The office</h3>
      <p>What goes on there while your agents work.</p>
      <Setting name="Office life" about={ABOUT} on={isOn} onChange={(on) => patchPrefs({ officeLife: on })} />
    </>
  );
}
