// The logins of agent programs, as both sides name and tell them apart. The empty id is a program's own login.
import type { Account } from "./projects";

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
