// The person hands one agent's branch to another, or has it reviewed: the receiver gets it as mail from the author.
import type { AgentRecord, HandoffKind, HandoffReceiver, HireOptions } from "../../shared/agents";
import { handoffText, reviewRequest } from "../../shared/handoff";
import { isLooser, noLooser } from "../../shared/modes";
import type { Preferences } from "../../shared/preferences";
import { DEFAULT_PROVIDER, type Detection } from "../../shared/providers";
import { Refusal } from "../../shared/refusal";
import { usualModel } from "../../shared/roles";
import type { Agents } from "../agents";
import type { AgentProvider } from "../providers/provider";
import { reachesOffice } from "../providers/reachesOffice";

const REVIEWER_INSTRUCTIONS =
  "You are a code reviewer. Read and run read-only commands only; never edit files. Report concrete findings.";

export interface HandoffsDeps {
  agents: Pick<Agents, "byId" | "modeOf" | "hiring" | "mailbox">;
  providers: readonly AgentProvider[];
  providerOf(agent: AgentRecord): AgentProvider;
  detect(provider: AgentProvider): Promise<Detection>;
  preferences(): Preferences;
  /** The other agent goes on with that one's work. */
  handedOver(author: AgentRecord, to: string): void;
}

/** An agent with a branch of its own. */
type Author = AgentRecord & { branch: string; base: string };

export function createHandoffs(deps: HandoffsDeps) {
  const { agents, providers, providerOf, detect, preferences, handedOver } = deps;
  /** The author of a branch; `what` can't be done without one. */
  function authorOf(id: string, what: string): Author {
    const author = agents.byId(id);
    if (!author) throw new Refusal("Unknown agent.");
    const { name, branch, base } = author;
    if (!branch || !base) throw new Refusal(`${name} works in a shared folder, so there is no branch to ${what}.`);
    return { ...author, branch, base };
  }

  function otherThan(author: Author, id: string, refusal: string): AgentRecord {
    const receiver = agents.byId(id);
    if (!receiver || receiver.id === author.id) throw new Refusal(refusal);
    return receiver;
  }

  async function programFor(id: string): Promise<AgentProvider> {
    const program = providers.find((each) => each.id === id);
    if (!program || (await detect(program)).state !== "ready") throw new Refusal("That program is not ready here.");
    if (!reachesOffice(program)) {
      throw new Refusal(`${program.label} cannot use the message box yet. Connect it in Settings first.`);
    }
    return program;
  }

  /** It begins as the person's new agents do, but goes no further by itself than the author may. */
  function modeAfter({ id }: Author, program: AgentProvider): string {
    const mode = agents.modeOf(id);
    const { permissionMode } = preferences().defaults;
    const usual = program.hireModes.some(({ value }) => value === permissionMode) ? permissionMode : "";
    return mode && isLooser(usual || program.autonomy.full, mode) ? noLooser(mode, program.autonomy) : usual;
  }

  /** A new agent in the author's project; one that carries on begins where the author stopped, and lands where they would. */
  function hire(author: Author, program: AgentProvider, kind: HandoffKind): Promise<AgentRecord> {
    const mode = kind === "continue" ? modeAfter(author, program) : program.autonomy.plan;
    const role = kind === "review" ? "Reviewer" : undefined;
    const options: HireOptions = {
      provider: program.id,
      model: usualModel(preferences(), role),
      ...(mode && { permissionMode: mode }),
      ...(role && { role, instructions: REVIEWER_INSTRUCTIONS }),
    };
    const place = kind === "continue" && { from: author.branch, base: author.base };
    return agents.hiring.hire({ folder: author.repoPath, options, ...place });
  }

  const tell = (author: Author, receiver: AgentRecord, text: string) =>
    agents.mailbox.send(author.id, receiver.name, text, { expectsReply: true, byPerson: true });
  const workOf = ({ name, branch, base, cwd }: Author) => ({ from: name, branch, base, worktree: cwd });

  return {
    /** Gives the new agent when one was hired. */
    async send(authorId: string, to: HandoffReceiver, kind: HandoffKind, note?: string): Promise<AgentRecord | null> {
      const author = authorOf(authorId, "hand over");
      if (!["review", "continue", "answer"].includes(kind)) throw new Refusal("Pick what you want from them.");
      const hired = "hire" in to ? await hire(author, await programFor(to.hire), kind) : null;
      const receiver = hired ?? otherThan(author, "agent" in to ? to.agent : "", "Pick a different agent.");
      if (!reachesOffice(providerOf(receiver))) {
        const why = `${receiver.name} cannot use the message box yet, so it could not answer.`;
        throw new Refusal(`${why} Connect it in Settings first.`);
      }
      // Refused where the receiver has fallen asleep meanwhile.
      tell(author, receiver, handoffText({ ...workOf(author), kind, note, fresh: hired !== null }));
      if (kind === "continue") handedOver(author, receiver.id);
      return hired;
    },

    async review(authorId: string, reviewer: string): Promise<AgentRecord | null> {
      const author = authorOf(authorId, "review");
      const hired = reviewer === "new" ? await hire(author, await programFor(DEFAULT_PROVIDER), "review") : null;
      tell(
        author,
        hired ?? otherThan(author, reviewer, "Pick a different agent to review."),
        reviewRequest(workOf(author)),
      );
      return hired;
    },
  };
}
