// What is left of the allowances of every login.
import { useMemo } from "react";
import { create } from "zustand";
import { useShallow } from "zustand/react/shallow";
import type { ListedAgent } from "../../shared/agents";
import type { AccountLimits } from "../../shared/events";
import { type LimitWindow, pooled, usedPct } from "../../shared/limitWindows";
import type { Account } from "../../shared/projects";
import { DEFAULT_PROVIDER } from "../../shared/providers";
import { startClock, whileShown } from "../ui/clock";
import { oneAtATime } from "../ui/oneAtATime";
import { qm } from "../ui/qm";
import { together } from "../ui/together";
import { useSetting } from "./preferences";

interface Allowances {
  windows: readonly LimitWindow[];
  /** When they were asked for. */
  readAt?: number;
  /** Of all logins, as agents report it. */
  tightest: AccountLimits;
}

const NONE: AccountLimits = { fiveHour: null, sevenDay: null };
const unknown = (): Allowances => ({ windows: [], readAt: undefined, tightest: NONE });

export const useLimits = create<Allowances>(unknown);

const EVERY_MS = 30_000;
const NEARLY_USED = 85;

/** With `refresh` the agent programs are asked anew, which takes some seconds. */
export async function lookLimits(refresh = false): Promise<void> {
  const windows = await qm.getLimits(refresh);
  useLimits.setState((known) => ({
    // Mostly nothing moved, and nothing is drawn again.
    windows: JSON.stringify(windows) === JSON.stringify(known.windows) ? known.windows : windows,
    readAt: Date.now(),
  }));
}

export function watchLimits(): () => void {
  const look = oneAtATime(() => lookLimits().catch(() => {}));
  const take = (tightest: AccountLimits) => useLimits.setState({ tightest });
  qm.getUsage().then(
    (reading) => {
      // A push was quicker, and is newer.
      if (useLimits.getState().tightest === NONE) take(reading);
    },
    () => {},
  );
  void look();
  return together(
    startClock(look, whileShown, EVERY_MS),
    qm.onUsage((reading) => {
      take(reading);
      void look();
    }),
    () => useLimits.setState(unknown()),
  );
}

/** How many allowances are nearly used up. */
export const useLowLimits = () =>
  useLimits(({ windows }) => windows.filter((window) => usedPct(window, Date.now()) > NEARLY_USED).length);

type Login = Pick<ListedAgent, "provider" | "account">;

/** The allowances that an agent runs against. */
export function limitsOf(
  { windows, tightest }: Pick<Allowances, "windows" | "tightest">,
  agent: Login,
  accounts: readonly Account[],
): AccountLimits {
  const { provider = DEFAULT_PROVIDER, account = "" } = agent;
  const own = windows.filter((window) => window.provider === provider && (window.account ?? "") === account);
  if (own.length) return pooled(own, Date.now());
  // Another login's reading would be wrong.
  return accounts.some((one) => one.provider === provider) ? NONE : tightest;
}

export function useLimitsOf(agent: Login | undefined): AccountLimits {
  const known = useLimits(useShallow(({ windows, tightest }) => ({ windows, tightest })));
  const accounts = useSetting("accounts");
  return useMemo(() => (agent ? limitsOf(known, agent, accounts) : NONE), [known, agent, accounts]);
}
