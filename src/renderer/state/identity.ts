// Who commits, and which GitHub login acts, in each project.
import { create } from "zustand";
import { useShallow } from "zustand/react/shallow";
import { billboardLine, type IdentityLine, profileFor } from "../../shared/identity";
import type { Identity, IdentityState } from "../../shared/projects";
import { qm } from "../ui/qm";
import { folderNow, useFolder } from "./projects";

/** Undefined until it was asked for. */
export const useIdentity = create<IdentityState | undefined>(() => undefined);

export async function loadIdentity(): Promise<void> {
  useIdentity.setState(await qm.identity.state(), true);
}

/** Another window changed it. */
export function takeIdentity(identity: Identity): void {
  if (useIdentity.getState()) useIdentity.setState({ identity });
}

/** Shows at once: the answer waits for GitHub's program, which is asked for the logins' tokens. */
export async function saveIdentity(identity: Identity): Promise<void> {
  const before = useIdentity.getState();
  takeIdentity(identity);
  try {
    useIdentity.setState(await qm.identity.save(identity), true);
  } catch (error) {
    useIdentity.setState(before, true);
    throw error;
  }
}

export function forgetIdentity(): void {
  useIdentity.setState(undefined, true);
}

const lineIn = (folder: string | null, known: IdentityState | undefined): IdentityLine | null =>
  folder && known ? billboardLine(profileFor(known.identity, folder), known.logins) : null;

/** The GitHub login that the window's project acts as. */
export function useIdentityLine(): IdentityLine | null {
  const folder = useFolder();
  return useIdentity(useShallow((known) => lineIn(folder, known)));
}
export const identityLine = (): IdentityLine | null => lineIn(folderNow(), useIdentity.getState());
