/*
 * Lists who could take an agent's work: first the existing agents, then one new hire for each
 * ready program. Those that can't be chosen stay in the list with a reason, so the dialog can show
 * why.
 */
import type { HandoffReceiver, ListedAgent } from "../../shared/agents";
import { DEFAULT_PROVIDER, type ProviderSummary } from "../../shared/providers";

/** Someone who may get an agent's work. */
interface Receiver {
  /**
   * The agent's id, or `new:` and the program's id, so a hire has a key of its own beside the
   * agents.
   */
  key: string;
  to: HandoffReceiver;
  name: string;
  note: string;
  program: { id: string; label: string };
  /** Why it can't be chosen now. */
  blocked?: string;
}

const UNREACHED = "not connected to the message box (Settings)";
const reached = (program: ProviderSummary | undefined) => program?.mail === "yes" || program?.mail === "connected";

/** The other agents of the project, then whoever could be hired for it. */
export function receiversOf(
  others: readonly ListedAgent[],
  providers: readonly ProviderSummary[],
  isAsleep: (id: string) => boolean,
): Receiver[] {
  const agents = others.map(({ id, name, branch, provider = DEFAULT_PROVIDER }): Receiver => {
    const program = providers.find((one) => one.id === provider);
    // Sleep is told first, even if the program isn't connected either. A program that isn't in the
    // list counts as unreached.
    const blocked = isAsleep(id) ? "asleep: wake it first" : reached(program) ? undefined : UNREACHED;
    return {
      key: id,
      to: { agent: id },
      name,
      note: branch ?? "shared folder",
      program: { id: provider, label: program?.label ?? "Claude Code" },
      blocked,
    };
  });
  // Programs that aren't ready are left out altogether; a ready one without mail stays, but
  // blocked.
  const hires = providers
    .filter(({ detection }) => detection.state === "ready")
    .map(
      (program): Receiver => ({
        key: `new:${program.id}`,
        to: { hire: program.id },
        name: `Hire a new ${program.label} agent`,
        note: "for this, on its own branch",
        program,
        blocked: reached(program) ? undefined : UNREACHED,
      }),
    );
  return [...agents, ...hires];
}
