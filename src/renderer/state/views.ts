// What a folder of the page brings into the window. shell/views.ts lists them all.
import type { ComponentType } from "react";
import type { ListedAgent } from "../../shared/agents";
import type { IconName } from "../ui/icons";
import type { TabName, Tabs } from "./layout";
import type { Openable, OpenName } from "./open";
import type { SettingsPane } from "./settingsPanes";

export interface View {
  /** A tab of the side panel. */
  tab?: AnyTab;
  /** Stands in the bar across the top, `HeaderEnd` at its right end; mostly an `OpenButton`. */
  Header?: ComponentType;
  HeaderEnd?: ComponentType;
  /** A line under that bar; it draws something only when there is need. */
  Notice?: ComponentType;
  /** Between the office and the side panel; it draws something only when there is need. */
  Beside?: ComponentType;
  /** Across the bottom of the window; it draws something only when there is need. */
  Bottom?: ComponentType;
  /** The dialogs and large windows, by the names they are opened by. */
  windows?: Windows;
  /** Its pages of the Settings window. */
  settings?: readonly SettingsPane[];
  /** Always there, over the window; it draws something only when there is need. */
  Over?: ComponentType;
  /** Hears the window's keys ahead of every element; whether it was one of its own. */
  onKey?(event: KeyboardEvent): boolean;
  /** Loads what the view goes by and hears the pushes that change it. What it returns stops that and forgets it. */
  start?(): () => void;
}

type Windows = { [Name in OpenName]?: ComponentType<Openable[Name] & { onClose(): void }> };

export type AnyTab = { [Name in TabName]: Tab<Name> }[TabName];

interface Tab<Name extends TabName> {
  name: Name;
  icon: IconName;
  /** How the tab looks for an agent; undefined while the agent has none. Called as a hook. */
  useFace(agent: ListedAgent): TabFace | undefined;
  /** What the tab shows of the selected agent, made afresh for each. */
  Content?: ComponentType<{ agent: ListedAgent; place?: Tabs[Name] }>;
  /** In its place: what of all the project's agents must outlive a look elsewhere. `shown` is the agent in sight. */
  Lasting?: ComponentType<{ agents: ListedAgent[]; shown?: string }>;
}

export interface TabFace {
  label: string;
  /** What stands in the row, where the label is too long for it. */
  short?: string;
  /** What the view is for. */
  about: string;
  /** The label is a name, of a file. */
  named?: boolean;
  badge?: number | string;
  /** Names a dot to draw on the tab. */
  dot?: string;
  /** Further keys that reach the view. */
  keys?: readonly string[];
  /** A path that a right click offers to show. */
  reveal?: string;
}
