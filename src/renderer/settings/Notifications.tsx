/*
 * Lets the person choose which agent events reach the desktop. The choice is read from the shared
 * preferences and written back at once when another segment is picked.
 */
import type { Preferences } from "../../shared/preferences";
import { patchPrefs, useSetting } from "../state/preferences";
import { type Choice, Segments } from "../ui/Controls";
import { SettingLine } from "../ui/Setting";

/**
 * The values are tied to the preference's own type, so one that it doesn't know fails to compile.
 * Their order matches the explanation beside the control: all, only when needed, none.
 */
const CHOICES: readonly Choice<Preferences["notifications"]>[] = [
  { value: "all", label: "All" },
  { value: "attention", label: "When I am needed" },
  { value: "off", label: "None" },
];

export function Notifications() {
  const notifications = useSetting("notifications");
  return (
    <>
      <h3>Notifications</h3>
      <p>What agents tell you while you look at something else.</p>
      <SettingLine
        name="Desktop notifications"
        about="Also when an agent has finished, only when one waits for you, or never"
      >
        <Segments
          label="Desktop notifications"
          value={notifications}
          choices={CHOICES}
          onChange={(next) => patchPrefs({ notifications: next })}
        />
      </SettingLine>
    </>
  );
}
