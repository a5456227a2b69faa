// How the person comes to a project's workflow builder: an agent of the office's own, hired the first time, that goes on
// with its conversation or begins a new one, depending on what it is opened for.
import type { AgentRecord } from "../../../shared/agents";
import { inTurn } from "../../../shared/inTurn";
import { DEFAULT_PROVIDER, type Detection } from "../../../shared/providers";
import { Refusal } from "../../../shared/refusal";
import type { UnsavedDraft } from "../../../shared/workflows/drafts";
import type { Agents } from "../../agents";
import type { Records } from "../../agents/crew/records";
import { isFolder } from "../../base/files";
import type { AgentProvider } from "../../providers/provider";
import { reachesOffice } from "../../providers/reachesOffice";
import type { Builder } from "./builder";
import { builderInstructions, editIntro } from "./instructions";

interface OpeningDeps {
  agents: Pick<Agents, "hiring" | "launch" | "renew" | "mailbox">;
  records: Pick<Records, "all" | "byId">;
  builder: Builder;
  providers: readonly AgentProvider[];
  detect(provider: AgentProvider): Promise<Detection>;
  /** The program that new agents get. */
  defaultProvider(): string;
  rememberProject(folder: string): void;
  changed(): void;
}

interface OpenRequest {
  project: string;
  /** The person's first words. */
  first: string;
  /** The saved workflow to change; empty for a new one. */
  editing: string;
  /** The draft that the person agreed to lose, by its time. */
  drop?: number;
}

export function createOpening(deps: OpeningDeps) {
  const { agents, records, builder, providers, detect, changed } = deps;
  /** The saved workflow that each builder's conversation is about. */
  const about = new Map<string, string>();
  /** What each builder is told with its next prompt. */
  const intros = new Map<string, string>();
  // Two windows must not hire two builders for one project, or two of one name.
  const oneByOne = inTurn();

  async function hire(folder: string): Promise<AgentRecord> {
    if (!isFolder(folder)) throw new Refusal("That folder is not there any more.");
    const known = providers.filter(reachesOffice);
    const states = await Promise.all(known.map(detect));
    const usable = known.filter((_, at) => states[at]?.state === "ready");
    const wanted = [deps.defaultProvider(), DEFAULT_PROVIDER];
    const program = wanted.flatMap((id) => usable.find((each) => each.id === id) ?? [])[0] ?? usable[0];
    if (!program) {
      throw new Refusal("The builder needs Claude Code, which isn't ready here. Set it up in Settings first.");
    }
    const record = await agents.hiring.takeOn({
      folder,
      name: builderName(records.all().map(({ name }) => name)),
      provider: program.id,
      options: {
        provider: program.id,
        role: "Workflow builder",
        inPlace: true,
        permissionMode: program.reading.mode,
        instructions: builderInstructions(),
      },
      place: async () => null,
      builder: true,
    });
    deps.rememberProject(folder);
    return record;
  }

  function startEdit(agent: string, project: string, id: string) {
    try {
      builder.startEdit(agent, project, id);
    } catch (error) {
      // It was deleted, or doesn't read any more: the builder can help with that, too.
      if (!(error instanceof Refusal)) throw error;
    }
  }

  /** Leaves the conversation and the draft as they fit; gives the draft that this would cost the person. */
  async function prepare(id: string, { project, editing, drop }: OpenRequest): Promise<UnsavedDraft | undefined> {
    const view = builder.view(id, project);
    const before = about.get(id) ?? (view?.saved ? view.workflow.id : "");
    if (editing && editing === before) {
      about.set(id, editing);
      if (!view || (view.stale && !builder.unsaved(id, project))) startEdit(id, project, editing);
    } else if (editing || before) {
      const unsaved = builder.unsaved(id, project);
      if (unsaved && unsaved.at !== drop) return { unsaved };
      await agents.renew(id);
      builder.discard(id);
      about.delete(id);
      intros.delete(id);
      if (editing) {
        about.set(id, editing);
        intros.set(id, editIntro(editing));
        startEdit(id, project, editing);
      }
    } else return undefined;
    changed();
    return undefined;
  }

  return {
    open: (request: OpenRequest): Promise<AgentRecord | UnsavedDraft> =>
      oneByOne(async () => {
        const { project, first } = request;
        if (!project) throw new Refusal("Open a project first.");
        const isOurs = ({ builder, repoPath }: AgentRecord) => !!builder && repoPath === project;
        const { id } = records.all().find(isOurs) ?? (await hire(project));
        const unsaved = await prepare(id, request);
        if (unsaved) return unsaved;
        await agents.launch(id);
        // It waits there until the program knows the office's tools.
        if (first) agents.mailbox.fromPerson(id, first);
        return records.byId(id)!;
      }),

    /** Once, with the next prompt. */
    takeIntro(agent: string): string | undefined {
      const intro = intros.get(agent);
      intros.delete(agent);
      return intro;
    },
  };
}

/** A name that no agent of any project has. */
function builderName(taken: readonly string[]): string {
  let name = "builder";
  for (let n = 2; taken.includes(name); n += 1) name = `builder-${n}`;
  return name;
}
