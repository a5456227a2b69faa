// What is left of each login's allowances: as its agents report it while they work, else as the program itself tells when
// it is asked. Asking starts the whole program, so it is done rarely.
import type { AccountLimits } from "../../shared/events";
import { claudeWindows, type LimitWindow, usedPct } from "../../shared/limitWindows";
import type { Account } from "../../shared/projects";
import { HOUR } from "../../shared/times";
import { type LedgerEvent, limitDue } from "../agents/doing/ledger";
import { steadyNow } from "../base/clock";
import { singleFlight } from "../base/once";
import type { AgentProvider, RunProgram } from "../providers/provider";

const FRESH_MS = 900_000;

interface AllowancesDeps {
  providers: readonly AgentProvider[];
  accounts(): readonly Account[];
  /** An agent runs on it, or one could. */
  inUse(provider: AgentProvider): Promise<boolean>;
  /** Runs the program under that login; its answers are kept for a while. */
  runAs(provider: AgentProvider, account: string): RunProgram;
  /** The person wants to know it now: no kept answer will do. */
  forgetAnswers(): void;
  /** The last reading that the login's agents reported, and when; without a time it is from before the app started. */
  reported(account: string): { limits: AccountLimits; at?: number };
  record(event: LedgerEvent): void;
  now?(): number;
}

interface Asked {
  at: number;
  windows: LimitWindow[];
}

const LASTS: Record<LimitWindow["kind"], number> = { five_hour: 5 * HOUR, weekly: 7 * 24 * HOUR };

/** Where the program tells no reset, it is given as the moment of reading. What is used up would then pass for full again. */
function withReset(window: LimitWindow, asked: number, read: number): LimitWindow {
  const at = Date.parse(window.resetsAt);
  if (at < asked || at > read) return window;
  return { ...window, resetsAt: new Date(at + LASTS[window.kind]).toISOString() };
}

const keyOf = (provider: string, account: string) => `${provider}|${account}`;

export function createAllowances(deps: AllowancesDeps) {
  const { providers, accounts, reported, now = Date.now } = deps;
  const steady = deps.now ?? steadyNow;
  const asked = new Map<string, Asked>();
  const noted = new Map<string, { t: number; pct: number }>();
  let askedAt = Number.NEGATIVE_INFINITY;
  let forced = false;

  /** The program's own login first. */
  function loginsOf({ id }: AgentProvider): string[] {
    const added = accounts().filter(({ provider }) => provider === id);
    return ["", ...added.map((account) => account.id)];
  }

  async function askLogin(provider: AgentProvider, account: string) {
    const key = keyOf(provider.id, account);
    const at = now();
    try {
      const windows = await provider.limits.read(deps.runAs(provider, account));
      asked.set(key, {
        at: steady(),
        windows: windows.map((window) => ({ ...withReset(window, at, now()), account })),
      });
    } catch {
      asked.delete(key);
    }
  }

  const ask = singleFlight(async () => {
    askedAt = steady();
    const all = forced;
    forced = false;
    const needed = ({ capabilities }: AgentProvider, account: string) =>
      all || !capabilities.liveLimits || steady() - (reported(account).at ?? Number.NEGATIVE_INFINITY) >= FRESH_MS;
    await Promise.all(
      providers.map(async (provider) => {
        if (!(await deps.inUse(provider))) return;
        const logins = loginsOf(provider).filter((account) => needed(provider, account));
        await Promise.all(logins.map((account) => askLogin(provider, account)));
      }),
    );
  });

  function windowsOf(provider: AgentProvider, account: string): LimitWindow[] {
    const answer = asked.get(keyOf(provider.id, account));
    if (!provider.capabilities.liveLimits) return answer?.windows ?? [];
    const { limits, at = 0 } = reported(account);
    const live = claudeWindows(limits).map((window) => ({ ...window, account }));
    // Its agents tell less than the program: nothing of a single model's allowance.
    const isLive = ({ group }: LimitWindow) => group === live[0]?.group;
    if (answer && answer.at > at && answer.windows.some(isLive)) return answer.windows;
    return [...live, ...(answer?.windows ?? []).filter((window) => !isLive(window))];
  }

  /** For the reports on how far the allowances were used. */
  function note(windows: readonly LimitWindow[]) {
    const t = now();
    for (const window of windows) {
      const { provider, account = "", group, kind } = window;
      const key = [provider, account, group, kind].join("\n");
      const pct = Math.round(usedPct(window, t));
      if (!limitDue(noted.get(key), t, pct)) continue;
      noted.set(key, { t, pct });
      deps.record({ k: "limit", t, provider, group, kind, usedPct: pct, ...(account && { account }) });
    }
  }

  return async (refresh: boolean): Promise<LimitWindow[]> => {
    if (refresh) {
      forced = true;
      deps.forgetAnswers();
    }
    if (refresh || ask.running() || steady() - askedAt > FRESH_MS) await ask();
    // What was under way when the person asked may not have asked every login.
    if (refresh && forced) await ask();
    const windows = providers.flatMap((provider) =>
      loginsOf(provider).flatMap((account) => windowsOf(provider, account)),
    );
    note(windows);
    return windows;
  };
}
