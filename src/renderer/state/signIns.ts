// How many logins wait for the person to sign in.
import { create } from "zustand";
import { startClock, whileInFront } from "../ui/clock";
import { qm } from "../ui/qm";
import { together } from "../ui/together";

const LOOK_MS = 60_000;

export const useSignIns = create<{ count: number }>(() => ({ count: 0 }));

/** Asks again; what can't be told leaves the count as it is. */
export async function countSignIns(): Promise<void> {
  const count = await qm.accountsNeedingSignIn().catch(() => undefined);
  if (count !== undefined) useSignIns.setState({ count });
}

export function watchSignIns(): () => void {
  const look = () => void countSignIns();
  look();
  return together(startClock(look, whileInFront, LOOK_MS), qm.onPrograms(look));
}
