/*
 * Draws a setting line whose switch reads one yes-or-no preference and writes back a patch with
 * that key alone.
 */
import type { Preferences } from "../../shared/preferences";
import { Setting, type SettingProps } from "../ui/Setting";
import { patchPrefs, useSetting } from "./preferences";

/**
 * Keys with other values map to never, which drops out of the union when indexed.
 */
type FlagKey = { [Key in keyof Preferences]: Preferences[Key] extends boolean ? Key : never }[keyof Preferences];

interface FlagProps extends Omit<SettingProps, "on" | "onChange"> {
  of: FlagKey;
}

/** One of the person's settings that is on or off. */
export function Flag({ of, ...line }: FlagProps) {
  const change = (on: boolean) => {
    const patch: Partial<Record<FlagKey, boolean>> = { [of]: on };
    void patchPrefs(patch);
  };
  return <Setting {...line} on={useSetting(of)} onChange={change} />;
}
