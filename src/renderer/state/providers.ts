// The agent programs, and where they were found.
import { create } from "zustand";
import type { ProviderSummary } from "../../shared/providers";
import { qm } from "../ui/qm";
import { patchPrefs, settingNow } from "./preferences";

/** Undefined until they were looked for. */
export const useProviders = create<ProviderSummary[] | undefined>(() => undefined);

/** Looks for the agent programs again; none counts as ready when that fails. */
export async function scanProviders(refresh?: boolean): Promise<void> {
  useProviders.setState(await qm.listProviders(refresh).catch(() => []), true);
}

/** Says where an agent program is, and looks there. An empty path: it is looked for. */
export async function placeProgram(id: string, path: string): Promise<void> {
  await patchPrefs({ providers: { ...settingNow("providers"), [id]: { path } } });
  await scanProviders(true);
}

export function forgetProviders(): void {
  useProviders.setState(undefined, true);
}
