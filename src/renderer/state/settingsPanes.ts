// The pages of the Settings window. Each folder brings its own, in the order of the table of views.
import type { ComponentType } from "react";
import type { IconName } from "../ui/icons";

export const PANE_GROUPS = ["App", "Agents", "Office"] as const;

export interface SettingsPane {
  id: string;
  label: string;
  group: (typeof PANE_GROUPS)[number];
  icon: IconName;
  Pane: ComponentType;
  /** Whether something there waits for the person. Called as a hook. */
  useWaits?(): boolean;
}

let all: readonly SettingsPane[] = [];

/** Called once, before the window can be opened. */
export function fillSettings(panes: readonly SettingsPane[]): void {
  all = panes;
}

export const settingsPanes = (): readonly SettingsPane[] => all;
