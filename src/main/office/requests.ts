// Some programs reach the office by one connection for all their agents, in a list of servers that the person has there.
// It is made and mended only when the person says so.
import type { Handlers } from "../../bridge/table";
import type { AgentRecord } from "../../shared/agents";
import type { OfficeCheck } from "../../shared/providers";
import { Refusal } from "../../shared/refusal";
import { shellWord } from "../../shared/shellWord";
import type { AgentProvider, MailConnection } from "../providers/provider";
import { mailState } from "../providers/reachesOffice";

type Program = Pick<AgentProvider, "id" | "bin" | "capabilities" | "mail">;

/**
 * `Known` keeps the caller's own type of provider, so what `providerOf` returns can go to `binFor`
 * without a cast.
 */
interface OfficeRequestsDeps<Known extends Program> {
  providers: readonly Known[];
  byId(agentId: string): AgentRecord | undefined;
  providerOf(agent: AgentRecord): Known;
  /** The path of a provider's program. */
  binFor(provider: Known): string;
}

/**
 * Each handler first looks up its program, by agent or by provider. When there is none with a
 * connection to make, those that only read answer with an empty result, and those that change
 * something refuse.
 */
export function officeRequests<Known extends Program>(deps: OfficeRequestsDeps<Known>): Handlers {
  const { providers, byId, providerOf, binFor } = deps;

  /** The program with that connection; undefined when it has none to make. */
  const withConnection = (provider: Known | undefined) =>
    provider?.mail && !provider.capabilities.mail
      ? { ...provider, mail: provider.mail, path: binFor(provider) }
      : undefined;
  // An agent without a record ends as undefined, just like one whose program needs no connection,
  // so the handlers have one case to check.
  const programOf = (agentId: unknown) => {
    const agent = byId(String(agentId));
    return withConnection(agent && providerOf(agent));
  };
  const named = (id: unknown) => withConnection(providers.find((each) => each.id === id));

  return {
    "agent:office-check": (_, id) => check(programOf(id)),
    "agent:office-repair": async (_, id) => {
      const program = programOf(id);
      if (!program) throw new Refusal("There is nothing to repair for this agent.");
      const { mail, path } = program;
      const problem = mail.problem();
      if (problem) {
        // One after the other, and before connecting: a removal that fails ends the repair, and
        // `connect` isn't reached. Without a problem nothing is run.
        for (const name of problem.names) await mail.removeStale(path, name);
        await mail.connect(path);
      }
      // Asks for the problem again, so the answer tells how things stand after the repair.
      return check(program);
    },

    "provider:mail-plan": (_, id) => named(id)?.mail.plan() ?? null,
    "provider:mail-stale": (_, id) => named(id)?.mail.stale() ?? [],
    "provider:mail-forget": async (_, id, name) => {
      const program = named(id);
      if (!program) throw new Refusal("That provider has nothing to clean up.");
      await program.mail.removeStale(program.path, name);
      return program.mail.stale();
    },
    "provider:mail-set": async (_, id, on) => {
      const program = named(id);
      if (!program) throw new Refusal("That provider has nothing to connect.");
      // Only a strict `true` connects; any other value disconnects.
      await (on === true ? program.mail.connect(program.path) : program.mail.disconnect(program.path));
      return mailState(program);
    },
  };
}

function check(program: { bin: string; mail: MailConnection } | undefined): OfficeCheck {
  const problem = program?.mail.problem();
  if (!program || !problem) return { problem: null, commands: [] };
  // Removals come before the plan's commands, in the order that the repair itself follows. Quoting
  // keeps a name such as `office of old` one word in the shell.
  const removals = problem.names.map((name) => `${program.bin} mcp remove ${shellWord(name)}`);
  return {
    problem: problem.kind,
    ...(problem.kind === "left-behind" && { program: problem.program }),
    commands: [...removals, ...program.mail.plan().commands],
  };
}
