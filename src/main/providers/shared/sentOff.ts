// What a shell command takes out of an agent's folder: the office sends a parcel for it.
import type { Parcel } from "../../../shared/events";

/** Text between quotes is a message or a name, never the command. */
const QUOTED = /"(?:[^"\\]|\\.)*(?:"|$)|'[^']*'/gs;
const ENDS = "(?![\\w-])";
const git = (verb: string) => new RegExp(`\\bgit\\s+(?:-[Cc]\\s+\\S+\\s+)*${verb}${ENDS}`);

/** What goes farthest counts: a commit that is pushed at once is a push. */
const KINDS: readonly [Parcel, RegExp][] = [
  ["pr", new RegExp(`\\bgh\\s+pr\\s+create${ENDS}`)],
  ["push", git("push")],
  ["commit", git("commit")],
];

export function sentOff(command: string): Parcel | undefined {
  const bare = command.replace(QUOTED, '""');
  return KINDS.find(([, pattern]) => pattern.test(bare))?.[0];
}
