// Which of the repositories in an agent's folder shows, and where each can be picked.
import type { ChildRepo } from "../../shared/code";

const CHIPS = 2;

/** The remembered repository while it is there, else the first. */
export function pickRepo(repos: readonly ChildRepo[], remembered: string | null): ChildRepo | undefined {
  return repos.find((repo) => repo.name === remembered) ?? repos[0];
}

/** The repositories with a chip, among them the picked one, and those behind the menu. */
export function chipsOf(repos: readonly ChildRepo[], picked: string): { shown: ChildRepo[]; more: ChildRepo[] } {
  const shown = repos.slice(0, CHIPS);
  const other = repos.slice(CHIPS).find((repo) => repo.name === picked);
  if (other) shown[CHIPS - 1] = other;
  return { shown, more: repos.filter((repo) => !shown.includes(repo)) };
}
