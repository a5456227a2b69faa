// The person's settings, as the page holds them.
import { create } from "zustand";
import { DEFAULT_PREFS, type Preferences, type PreferencesPatch } from "../../shared/preferences";
import { qm } from "../ui/qm";
import { run, toast } from "../ui/toasts";

/** Undefined until the main process has told them. */
export const usePrefs = create<Preferences | undefined>(() => undefined);

/** One of them; until they are known, what it is at first. */
export function useSetting<Key extends keyof Preferences>(key: Key): Preferences[Key] {
  return usePrefs((prefs = DEFAULT_PREFS) => prefs[key]);
}

export function settingNow<Key extends keyof Preferences>(key: Key): Preferences[Key] {
  return (usePrefs.getState() ?? DEFAULT_PREFS)[key];
}

/** Changes on their way to the main process. */
const sent = new Set<PreferencesPatch>();

/** The preferences as the main process tells them, with what it can't know yet. */
export function setPrefs(told: Preferences): void {
  usePrefs.setState(Object.assign({ ...told }, ...sent), true);
}

/** Merges a change into the preferences and sends it; two changes in one turn both land. One that is refused goes: false. */
export async function patchPrefs(patch: PreferencesPatch): Promise<boolean> {
  const prefs = usePrefs.getState();
  sent.add(patch);
  if (prefs) setPrefs(prefs);
  try {
    await qm.setPrefs(patch);
    sent.delete(patch);
    return true;
  } catch (error) {
    sent.delete(patch);
    toast(error);
    await run(async () => setPrefs(await qm.getPrefs()));
    return false;
  }
}

/** Changes some of the settings that stand together; the others stay as they are at that moment. */
export function patchGroup<Group extends "defaults" | "subagents">(
  group: Group,
  patch: Partial<Preferences[Group]>,
): Promise<boolean> {
  return patchPrefs({ [group]: Object.assign({}, settingNow(group), patch) });
}

/** Each change sends the whole record, as it is at that moment. */
export function changeWorkflows(next: (workflows: Preferences["workflows"]) => Preferences["workflows"]): void {
  const prefs = usePrefs.getState();
  if (prefs) void patchPrefs({ workflows: next(prefs.workflows) });
}

export function forgetPrefs(): void {
  usePrefs.setState(undefined, true);
}
