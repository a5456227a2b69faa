// Which failed commands of an agent belong in its task's story.
import type { TroubleKind } from "./events";
import { latestRound, type Run, type RunTrouble } from "./run";
import { entriesFor, type StepView } from "./steps";

const GIT = /(^|[\s;&|(])git\s/;
const PUSH = /\bgit\b.*\spush\b/;
const TESTS =
  /\b(vitest|jest|pytest|mocha|playwright test|node --test)\b|\b(npm|pnpm|yarn|bun)\s+(run\s+)?test\b|\bcargo test\b|\bgo test\b|\bmake test\b|\bdotnet test\b/;
const BUILD =
  /\b(npm|pnpm|yarn|bun)\s+(run\s+)?build\b|\btsc\b|\bcargo build\b|\bgo build\b|\bmake build\b|\bvite build\b|\bwebpack\b/;
const LINT = /\beslint\b|\bprettier\b|\b(npm|pnpm|yarn|bun)\s+(run\s+)?lint\b|\bruff\b|\bgolangci/;

/** Why git failed, by what it printed; the first that fits. */
const GIT_FAILED: [TroubleKind, RegExp][] = [
  ["hook", /Quillmoor: |hook (declined|failed|rejected)|pre-(commit|push)|commit-msg|husky/i],
  [
    "identity",
    /author identity unknown|please tell me who you are|unable to auto-detect (an )?email|empty ident name|no (email|name) was given/i,
  ],
  [
    "permission",
    /permission (to .+ )?denied|authentication failed|could not read (username|password)|access denied|publickey|repository not found|403/i,
  ],
  [
    "network",
    /could not resolve host|connection (timed out|refused|reset)|network is unreachable|unable to access|early eof|operation timed out|temporary failure in name resolution/i,
  ],
];

/** A login in an address is nobody's business but the program's that was given it. */
const withoutLogins = (text: string) => text.replace(/(:\/\/)[^\s/]+@/g, "$1");

export function troubleOf(
  command: string,
  error: string,
): { label: TroubleKind; command: string; error: string } | undefined {
  const label = labelOf(command, error);
  if (!label) return undefined;
  const [line = ""] = withoutLogins(command.trim()).split("\n", 1);
  return { label, command: line.slice(0, 200), error: withoutLogins(error.trim()).slice(-600) };
}

function labelOf(command: string, error: string): TroubleKind | undefined {
  if (GIT.test(command)) return GIT_FAILED.find(([, pattern]) => pattern.test(error))?.[0] ?? "other";
  if (TESTS.test(command)) return "tests";
  if (BUILD.test(command)) return "build";
  return LINT.test(command) ? "lint" : undefined;
}

/** What the agent's program and package managers say before the command has its word. */
const PREAMBLE = /^(?:exit code \d+$|[>$] )/i;
const WHY =
  /^(?!hint:).*(?:Quillmoor: |\b(?:error|fatal|fail|failed|failures?|expected|conflict|denied|refused|rejected|cannot|can't|could not|not found|unable to)\b)/i;

/** The line of a failed command that says why. */
export function whyFailed(error: string): string | undefined {
  const lines = error.split("\n").map((line) => line.trim());
  const told = lines.filter((line) => line && !PREAMBLE.test(line));
  return told.find((line) => WHY.test(line)) ?? told[0] ?? lines.find(Boolean);
}

/** The app's own hook held it, no hook of the project's: the workflow lets it through later. */
export const isHeld = ({ label, error }: Pick<RunTrouble, "label" | "error">): boolean =>
  label === "hook" && error.includes("Quillmoor: ");

/** Why the agent couldn't push what may go out; nothing once something was said of that step since. */
export function failedPush(run: Run, { id, kind, state, awaiting, toRun }: StepView): string | undefined {
  if (kind !== "pr" || state !== "waiting" || awaiting || toRun) return undefined;
  const round = latestRound(run);
  const since = Math.max(round.startedAt, ...entriesFor(round, id).map(({ t }) => t));
  const last = run.troubles.findLast(({ step, t, command }) => step === id && t > since && PUSH.test(command));
  // What is held has a card of its own.
  return last && !isHeld(last) ? `push failed: ${whyFailed(last.error) ?? last.label}` : undefined;
}
