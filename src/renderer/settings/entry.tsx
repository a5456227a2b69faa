import { OpenButton } from "../state/OpenButton";
import type { View } from "../state/views";
import { late } from "../ui/late";

declare module "../state/open" {
  interface Openable {
    settings: object;
  }
}

const SettingsWindow = late(() => import("./SettingsWindow").then((file) => file.SettingsWindow));

const SettingsButton = () => <OpenButton opens="settings" icon="gear" label="Settings" tip="Settings" />;

export const settings: View = { HeaderEnd: SettingsButton, windows: { settings: SettingsWindow } };
