/*
 * Plugs the settings into the app through one exported `View`: a header button, the window, a key
 * and the list of pages. The window and its pages are imported dynamically through `late`, which
 * keeps their code out of this module. Button and key both aim at the name "settings", which the
 * module declaration makes known to the types.
 */
import { OpenButton } from "../state/OpenButton";
import { toggle } from "../state/open";
import { useSignIns } from "../state/signIns";
import type { View } from "../state/views";
import { late } from "../ui/late";
import { isMac } from "../ui/shortcuts";

/**
 * Merges into that module's interface, so "settings" and its options are checked where it is
 * opened. It is a type only and does nothing at run time.
 */
declare module "../state/open" {
  interface Openable {
    /** It opens at this page. */
    settings: { pane?: string };
  }
}

/**
 * The `then` picks the component out of the module, as these are named exports.
 */
const SettingsWindow = late(() => import("./SettingsWindow").then((file) => file.SettingsWindow));
const Features = late(() => import("./Features").then((file) => file.Features));
const Notifications = late(() => import("./Notifications").then((file) => file.Notifications));
const NewAgents = late(() => import("./NewAgents").then((file) => file.NewAgents));
const AtWork = late(() => import("./AtWork").then((file) => file.AtWork));
const Programs = late(() => import("./Programs").then((file) => file.Programs));
const OfficeSetting = late(() => import("./OfficeSetting").then((file) => file.OfficeSetting));
const HouseRules = late(() => import("./HouseRules").then((file) => file.HouseRules));

const TIP = "Notifications, defaults for new agents, where each program is";

function SettingsButton() {
  // With 0 waiting the plain tip is shown, with 1 "An account needs signing in", with 2 "2
  // accounts need signing in"; from 1 on the button is also marked.
  const waiting = useSignIns(({ count }) => count);
  const need = waiting === 1 ? "An account needs" : `${waiting} accounts need`;
  const tip = waiting > 0 ? `${need} signing in: see Settings, Accounts` : TIP;
  return <OpenButton opens="settings" icon="gear" label="Settings" tip={tip} alert={waiting > 0} />;
}

export const settings: View = {
  HeaderEnd: SettingsButton,
  windows: { settings: SettingsWindow },
  // The key that opens them in most programs: a look can hide the button, and here it is changed back.
  onKey(event) {
    const command = isMac() ? event.metaKey : event.ctrlKey;
    // Shift and Alt are ruled out, so other combinations with the comma stay free. False says the
    // key was not used here, true that it was.
    if (!command || event.shiftKey || event.altKey || event.key !== ",") return false;
    toggle("settings");
    return true;
  },
  settings: [
    { id: "features", label: "Features", group: "App", icon: "layers", Pane: Features },
    { id: "notifications", label: "Notifications", group: "App", icon: "flag", Pane: Notifications },
    { id: "new-agents", label: "New agents", group: "Agents", icon: "crew", Pane: NewAgents },
    { id: "at-work", label: "At work", group: "Agents", icon: "run", Pane: AtWork },
    { id: "programs", label: "Programs", group: "Agents", icon: "terminal", Pane: Programs },
    { id: "office", label: "The office", group: "Office", icon: "office", Pane: OfficeSetting },
    { id: "house-rules", label: "House rules", group: "Office", icon: "notes", Pane: HouseRules },
  ],
};
