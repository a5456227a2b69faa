// Where other services join in with the agents: they hear what happens, add to launches and prompts, and answer what
// the agents' domain asks. None of them is known here by name.
import type { AgentRecord } from "../../shared/agents";
import { createNews, type News } from "../../shared/news";
import type { TaskWait } from "../../shared/workflows/waits";
import type { AgentProvider, Environment, PermissionRules, PromptOrigin } from "../providers/provider";
import { reachesOffice } from "../providers/reachesOffice";
import type { Reading } from "../providers/readings";

/** What happens to agents. */
interface AgentNews {
  /** An agent printed that. */
  printed(id: string, text: string): void;
  /** An agent's turn is over; "waiting" when it waits for the person. */
  turnEnded(agent: AgentRecord, turn: { activity: "idle" | "waiting"; interrupted: boolean }): void;
  /** It is about to use a tool. */
  toolUsed(id: string, tool: string, input: Record<string, unknown>): void;
  toolFailed(id: string, tool: string, input: Record<string, unknown>, error: string): void;
  /** The input of a tool, as it was reported. */
  toolInput(id: string, json: string): void;
  /** Its program made its conversation shorter: what it was told at the start may be gone. */
  compacted(id: string): void;
  readings(id: string, readings: Reading[]): void;
  /** It has another permission mode from now on. */
  modeChosen(agent: AgentRecord): void;
  /** The person goes on with it from a phone. */
  followed(id: string): void;
  /** Its program has ended, and no new one begins. */
  asleep(agent: AgentRecord): void;
  /** It is gone for good. */
  removed(id: string, agent: AgentRecord): void;
}

/** What a service adds to the launch of an agent's program. */
export interface LaunchPart {
  /** Over the environment of the app and the launch; what accounts and identities say goes before it. */
  env?: Environment;
  /** A paragraph of the text that the agent begins with. */
  opening?: string;
  /** Folders it may read. */
  folders?: string[];
  plugins?: string[];
  /** Tools that it may use without asking. */
  allowTools?: string[];
  rules?: Partial<PermissionRules>;
}

interface LaunchFacts {
  /** The agent can use the office's tools. */
  office: boolean;
}

/** One that fails adds nothing; the launch goes on. */
export type LaunchAddition = (
  agent: AgentRecord,
  facts: LaunchFacts,
) => LaunchPart | undefined | Promise<LaunchPart | undefined>;

/** What a service adds to what is said to an agent; nothing when it has nothing to say, or fails. */
type PromptAddition = (
  agentId: string,
  prompt: string,
  origin: PromptOrigin,
) => string | null | undefined | Promise<string | null | undefined>;

/** What one service alone can answer. Until it is there, the answers stand as below. */
interface AgentQuestions {
  /** Settles when all that has to be read first has been: asked before that, a long log would be read at one stroke. */
  ready(): Promise<void>;
  /** A workflow run of the agent is open. */
  inRun(id: string): boolean;
  /** That run was ended before its time, or is gone. */
  calledOff(run: string): boolean;
  /** What was committed for its tasks, wherever that lies. */
  commitsOf(id: string): readonly string[];
  /** What its tasks wait for from the person. */
  taskWaits(id: string): readonly TaskWait[];
  /** Does what the message decides, before anything else is said of it; gives what the agent is told. */
  decided: PromptAddition;
  /** A sentence that refuses an edit of that file, or null. */
  blockEdit(id: string, file: string, folder: string): string | null;
  /** Nobody has to be asked whether the agent may write that file. */
  mayWriteUnasked(id: string, file: string, folder: string): boolean;
  /** How a shell command runs that does nothing to ask the person about; null for any other. */
  approvedCommand(id: string, command: string, folder: string): string | null;
  /** Settles once all that its branch tells of its work is noted: the branch may go next. */
  noteWork(agent: AgentRecord): Promise<void>;
  /** Files of its folder in which the person left text unsaved. */
  unsavedFiles(id: string): string[];
  /** Where the office's tools are served; empty while there are none. */
  officeUrl(): string;
}

export interface Services {
  on: News<AgentNews>["on"];
  /** Additions come in the order in which they were given: the list of the app's start. */
  addToLaunch(addition: LaunchAddition): void;
  /** Here the one given last comes first, and what a task is bound to stands nearest to it. */
  addToPrompt(addition: PromptAddition): void;
  /** Each question has one who answers it. */
  answer(answers: Partial<AgentQuestions>): void;
}

export interface OwnServices extends Services {
  tell: News<AgentNews>["tell"];
  ask: AgentQuestions;
  /** Agents of that program can use the office's tools. */
  usesOffice(provider: AgentProvider): boolean;
  launchParts(agent: AgentRecord, facts: LaunchFacts): Promise<LaunchPart[]>;
  /** What is added to that prompt; null for nothing. */
  promptContext(agentId: string, prompt: string, origin: PromptOrigin): Promise<string | null>;
}

export function createServices(): OwnServices {
  const news = createNews<AgentNews>();
  const launches: LaunchAddition[] = [];
  const prompts: PromptAddition[] = [];
  const ask: AgentQuestions = {
    ready: async () => {},
    inRun: () => false,
    calledOff: () => false,
    commitsOf: () => [],
    taskWaits: () => [],
    decided: () => null,
    blockEdit: () => null,
    mayWriteUnasked: () => false,
    approvedCommand: () => null,
    noteWork: async () => {},
    unsavedFiles: () => [],
    officeUrl: () => "",
  };
  const answered = new Set<string>();

  /** All at once: none of them waits for another. */
  async function gather<Part>(additions: (() => Part | Promise<Part>)[]): Promise<NonNullable<Part>[]> {
    const parts = await Promise.all(
      additions.map(async (add) => {
        try {
          return await add();
        } catch (error) {
          console.error("an addition for an agent:", error);
          return undefined;
        }
      }),
    );
    return parts.filter((part): part is NonNullable<Awaited<Part>> => part !== undefined && part !== null);
  }

  return {
    on: news.on,
    tell: news.tell,
    ask,
    usesOffice: (provider) => ask.officeUrl() !== "" && reachesOffice(provider),
    addToLaunch: (addition) => void launches.push(addition),
    addToPrompt: (addition) => void prompts.unshift(addition),
    answer(answers) {
      for (const name of Object.keys(answers)) {
        if (answered.has(name)) throw new Error(`${name} is answered twice.`);
        answered.add(name);
      }
      Object.assign(ask, answers);
    },
    async launchParts(agent, facts) {
      await ask.ready();
      return gather(launches.map((add) => () => add(agent, facts)));
    },
    async promptContext(agentId, prompt, origin) {
      const decided = await gather([() => ask.decided(agentId, prompt, origin)]);
      const words = decided.concat(await gather(prompts.map((add) => () => add(agentId, prompt, origin))));
      return words.filter((text) => text.trim()).join("\n") || null;
    },
  };
}
