import { OpenButton } from "../state/OpenButton";
import { useSignIns } from "../state/signIns";
import type { View } from "../state/views";
import { late } from "../ui/late";

declare module "../state/open" {
  interface Openable {
    /** It opens at this page. */
    settings: { pane?: string };
  }
}

const SettingsWindow = late(() => import("./SettingsWindow").then((file) => file.SettingsWindow));
const Features = late(() => import("./Features").then((file) => file.Features));

const OfficeSetting = late(() => import("./OfficeSetting").then((file) => file.OfficeSetting));

function SettingsButton() {
  const waiting = useSignIns(({ count }) => count);
  const need = waiting === 1 ? "An account needs" : `${waiting} accounts need`;
  const tip = waiting > 0 ? `${need} signing in: see Settings, Accounts` : "Settings";
  return <OpenButton opens="settings" icon="gear" label="Settings" tip={tip} alert={waiting > 0} />;
}

export const settings: View = {
  HeaderEnd: SettingsButton,
  windows: { settings: SettingsWindow },
  settings: [
    { id: "features", label: "Features", group: "App", icon: "layers", Pane: Features },
    { id: "office", label: "The office", group: "Office", icon: "office", Pane: OfficeSetting },
  ],
};
