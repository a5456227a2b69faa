// Agents on their way to another login. It goes on while the dialog is closed, and every window hears of it.
import { create } from "zustand";
import type { SwitchAgent, SwitchReport } from "../../shared/accounts";
import { changeAgent } from "../state/agents";
import { openNow } from "../state/open";
import { qm } from "../ui/qm";
import { run, toast } from "../ui/toasts";
import { familiesOf, isWhole, progressOf, sumOf } from "./families";

interface Moves {
  /** Who was sent off from this window, while they move and after; undefined before that. */
  sent?: { agents: readonly SwitchAgent[]; to: string; arrived: boolean; stopping: boolean };
  /** How far each has come, by its id. */
  reports: ReadonlyMap<string, SwitchReport>;
}

const nobody = (): Moves => ({ sent: undefined, reports: new Map() });

export const useMoves = create<Moves>(nobody);

const note = (reports: readonly SwitchReport[]) =>
  useMoves.setState((moves) => ({
    reports: new Map([...moves.reports, ...reports.map((report) => [report.id, report] as const)]),
  }));

/** What the windows know of where each agent works. */
async function readLogins(): Promise<void> {
  for (const { id, account } of await qm.accountAgents()) changeAgent(id, { account: account || undefined });
}

export function hearMoves(): () => void {
  const stop = qm.onAccountsSwitch((report) => {
    note([report]);
    if (report.state === "moved" || report.state === "continued") void readLogins().catch(() => {});
  });
  return () => {
    stop();
    useMoves.setState(nobody());
  };
}

/** Moves just these; the dialog has said what becomes of each. Whoever is on their way isn't sent off once more. */
export async function sendOff(agents: readonly SwitchAgent[], account: string, to: string, stopWorking: boolean) {
  if (useMoves.getState().sent) return;
  const sent = { agents, to, arrived: false, stopping: false };
  useMoves.setState({ sent, reports: new Map() });
  await run(async () => {
    const ids = agents.map(({ id }) => id);
    note(await qm.switchAllAgents(account, stopWorking, ids));
  });
  useMoves.setState((moves) => ({ sent: moves.sent && { ...moves.sent, arrived: true } }));
  if (!openNow("moveAgents")) tellOutcome(agents, to);
}

/** For a person who closed the dialog meanwhile. What went wrong stands there when they open it again. */
function tellOutcome(agents: readonly SwitchAgent[], to: string): void {
  const { reports } = useMoves.getState();
  const all = familiesOf(agents).map((family) => progressOf(family, reports, true));
  toast(`Moving to ${to}: ${sumOf(all)}`, isWhole(all) ? "ok" : "bad");
  if (isWhole(all)) forgetMoves();
}

export function stopMoves(): void {
  void run(qm.stopSwitch);
  useMoves.setState(({ sent }) => ({ sent: sent && { ...sent, stopping: true } }));
}

/** Before the next ones are chosen. */
export const forgetMoves = () => useMoves.setState(nobody());
