// Allowances of several logins, for whatever shows them.
import type { LimitWindow } from "../../src/shared/limitWindows";
import type { Account } from "../../src/shared/projects";

const HOUR = 3_600_000;

export const ACCOUNTS: Account[] = [
  { id: "studio", name: "Studio", provider: "claude" },
  { id: "client", name: "Moor & Sons, the client with the long name", provider: "claude" },
];

const left = (account: string, kind: LimitWindow["kind"], remainingPct: number, hours: number, model = "") => ({
  provider: "claude",
  group: `Claude Code${model && ` (${model})`}`,
  kind,
  remainingPct,
  resetsAt: new Date(Date.now() + hours * HOUR).toISOString(),
  account,
});

export const limits = (accounts = ["", "studio", "client"]): LimitWindow[] =>
  [
    left("", "five_hour", 62, 2.2),
    left("", "weekly", 26, 83),
    left("", "weekly", 4, 83, "Opus"),
    left("studio", "five_hour", 95, 4.7),
    left("studio", "weekly", 79, 122),
    left("client", "five_hour", 100, -1),
    left("client", "weekly", 88, 31),
  ].filter(({ account }) => accounts.includes(account));
