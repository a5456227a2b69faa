// The logins of agent programs, as both sides name and tell them apart, and who is moved from one to another. The empty
// id is a program's own login.
import { type AgentActivity, isTurnOver } from "./agents";
import type { Account, AccountRow } from "./projects";

export const OWN_LOGIN = "This computer";

const COLORS = ["#6ad0e0", "#f2c230", "#b03f5e", "#3f8f4f"];

/** The colour that tells a login apart: the own one's first, then by place in the list. */
export function accountColor(accounts: readonly Account[], id: string): string {
  const place = id ? accounts.findIndex((account) => account.id === id) + 1 : 0;
  return COLORS[place % COLORS.length]!;
}

export function accountName(
  accounts: readonly Account[],
  id: string,
  provider: string,
  ownNames: Readonly<Record<string, string>>,
): string {
  if (!id) return ownNames[provider] || OWN_LOGIN;
  return accounts.find((account) => account.id === id)?.name ?? "Removed account";
}

/** Agents can work on it. One of a cloud platform needs no sign-in. */
export const isUsable = ({ loggedIn, cloud }: Pick<AccountRow, "loggedIn" | "cloud">): boolean =>
  loggedIn || cloud === true;

/** One agent, as whoever moves agents between logins sees it. */
export interface SwitchAgent {
  id: string;
  name: string;
  provider: string;
  account: string;
  project: string;
  /** The agent that it works for. */
  parent?: string;
  online: boolean;
  /** Null while it sleeps. */
  activity: AgentActivity | null;
}

interface SwitchPlan {
  /** At work: each is stopped first, and told to go on afterwards. */
  stop: SwitchAgent[];
  quiet: SwitchAgent[];
  already: SwitchAgent[];
  left: SwitchAgent[];
  unsupported: SwitchAgent[];
  /** How many of them move. */
  moving: number;
}

/** In the middle of a turn, or held on a question to the person. One that a limit stopped is not. */
export const isWorking = ({ online, activity }: SwitchAgent): boolean =>
  online && activity !== null && !isTurnOver(activity);

/**
 * Who moves to a login. Without `picked` all that aren't there; one that was picked is started anew even there, which
 * helps when its program still holds an old sign-in.
 */
export function planSwitch(
  agents: readonly SwitchAgent[],
  account: string,
  canSwitch: (agent: SwitchAgent) => boolean,
  picked?: readonly string[],
): SwitchPlan {
  const plan: SwitchPlan = { stop: [], quiet: [], already: [], left: [], unsupported: [], moving: 0 };
  const placeOf = (agent: SwitchAgent) => {
    if (!canSwitch(agent)) return plan.unsupported;
    if (picked && !picked.includes(agent.id)) return plan.left;
    if (!picked && agent.account === account) return plan.already;
    return isWorking(agent) ? plan.stop : plan.quiet;
  };
  for (const agent of agents) placeOf(agent).push(agent);
  plan.moving = plan.stop.length + plan.quiet.length;
  return plan;
}

/** How far an agent has come on its way to another login. */
export interface SwitchReport {
  id: string;
  name: string;
  state: "stopping" | "starting" | "continued" | "moved" | "failed" | "left";
  /** Why it failed, in a sentence. */
  error?: string;
}
