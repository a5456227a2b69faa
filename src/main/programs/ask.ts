// One question to a model, which belongs to no agent's conversation: a program is started for it, prints its answer and
// ends. It runs in an empty place, so that nothing of a project reaches it.
import { randomUUID } from "node:crypto";
import { rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { AgentRecord } from "../../shared/agents";
import { isRecord, parseJson, wordOf } from "../../shared/clean";
import { DEFAULT_PROVIDER, type ProviderId } from "../../shared/providers";
import { Refusal } from "../../shared/refusal";
import type { CareDial } from "../../shared/workflows/prefs";
import { resolveCommand } from "../base/command";
import { writeWhole } from "../base/files";
import { RunFailure, run } from "../base/run";
import { type AskReply, askModel, pickAsker } from "../providers/askedModels";
import type { AgentProvider, Environment } from "../providers/provider";
import type { Accounts } from "./accounts";
import type { Detector } from "./programs";

export interface AskerDeps {
  providers: readonly AgentProvider[];
  detect: Detector;
  /** Forgets what was found out about the programs. */
  lookAgain(): void;
  binFor(provider: AgentProvider): string;
  accounts: Pick<Accounts, "reach">;
  dial(): CareDial;
}

const PRIVATE = 0o600;

type Reach = Awaited<ReturnType<Accounts["reach"]>>;

export type Asker = ReturnType<typeof createAsker>;

/** How each program is asked, and the model that answers where none is chosen. */
const ASKED: Record<ProviderId, { ask: typeof askClaude; model: string }> = {
  claude: { ask: askClaude, model: "haiku" },
  agy: { ask: askAgy, model: "gemini-3.8-flash-low" },
};

export function createAsker({ providers, detect, lookAgain, binFor, accounts, dial }: AskerDeps) {
  /** The ids of the programs that can answer now. */
  async function ready(): Promise<string[]> {
    const found = await Promise.all(providers.map(async (provider) => [provider.id, await detect(provider)] as const));
    return found.filter(([, { state }]) => state === "ready").map(([id]) => id);
  }

  /** What a question for an agent runs with: the agent's login, where the program that answers is its own. */
  const reachFor = (provider: AgentProvider, agent: AgentRecord | undefined): Promise<Reach> => {
    const own = agent && (agent.provider ?? DEFAULT_PROVIDER) === provider.id;
    return accounts.reach(provider.id, own ? agent.configDir : undefined);
  };

  return {
    ready,
    /** For an agent its own program answers, under its own login, if that is ready. */
    async ask(agent: AgentRecord, prompt: string, model?: string): Promise<AskReply> {
      const own = agent.provider ?? DEFAULT_PROVIDER;
      let id = pickAsker(own, await ready());
      if (!id) {
        lookAgain();
        id = pickAsker(own, await ready());
      }
      const provider = providers.find((each) => each.id === id);
      if (!provider) throw new Refusal("No model is ready to ask: set up Claude Code in Settings first.");
      const reach = await reachFor(provider, agent);
      const launch = resolveCommand(binFor(provider));
      const offered = provider.models.map(({ value }) => value);
      const chosen = askModel(provider.id, dial(), model, offered);
      const asked = ASKED[provider.id];
      return asked.ask(launch, chosen ?? asked.model, prompt, reach);
    },

    /** Asks Claude Code's small model, whatever the care dial says: it is cheap, and only names and sorts. */
    async askHaiku(agent: AgentRecord | undefined, prompt: string, timeoutMs: number): Promise<string> {
      const claude = providers.find(({ id }) => id === "claude");
      if (!claude || (await detect(claude)).state !== "ready") throw new Refusal("No Claude is ready to ask.");
      const launch = resolveCommand(binFor(claude));
      return (await askClaude(launch, "haiku", prompt, await reachFor(claude, agent), timeoutMs)).text;
    },
  };
}

type CommandLaunch = ReturnType<typeof resolveCommand>;

/** The question comes on the standard input: a diff can be longer than a command line may be. */
export async function askClaude(
  launch: CommandLaunch,
  model: string,
  prompt: string,
  { env, settings }: Reach,
  timeoutMs = 120_000,
): Promise<AskReply> {
  const args = [
    ...["-p", "--model", model, "--output-format", "json", "--tools", "", "--disable-slash-commands"],
    ...["--no-session-persistence", "--strict-mcp-config", "--setting-sources", ""],
  ];
  const ask = (...more: string[]) =>
    answerOf("claude", launch, [...args, ...more], { env, timeoutMs, input: prompt }, parseAsk);
  if (!Object.keys(settings).length) return ask();
  // A command that gives a key may name it, and a command line can be read by others.
  const file = join(tmpdir(), `qm-reach-${randomUUID()}.json`);
  writeWhole(file, JSON.stringify(settings), PRIVATE);
  return ask("--settings", file).finally(() => rmSync(file, { force: true }));
}

const ONLY_TEXT =
  "Answer from the text below only. Do not run commands, open files or use any tool: everything you need is here.";

/** Asked a second time when it wanted a permission: often it does without one then. */
export async function askAgy(
  launch: CommandLaunch,
  model: string,
  prompt: string,
  { env }: Pick<Reach, "env">,
  timeoutMs = 125_000,
): Promise<AskReply> {
  const args = [
    ...["-p", `${ONLY_TEXT}\n\n${prompt}`, "--model", model, "--output-format", "json"],
    ...["--mode", "plan", "--disable-slash-commands", "--print-timeout", "120s"],
  ];
  const parse = (stdout: string, stderr: string) => parseAgyAsk(stdout.trim() ? stdout : stderr, model);
  const ask = () => answerOf("agy", launch, args, { env, timeoutMs }, parse);
  return ask().catch((error) => {
    if (!error.message.includes("needed a permission")) throw error;
    return ask();
  });
}

/** What the program printed counts, whatever its exit code. */
async function answerOf(
  name: string,
  { file, prefix }: CommandLaunch,
  args: readonly string[],
  options: { env: Environment; timeoutMs: number; input?: string },
  parse: (stdout: string, stderr: string) => AskReply,
): Promise<AskReply> {
  // Nobody else would hear the answer.
  const ended = await run(file, [...prefix, ...args], { ...options, cwd: tmpdir(), endsWithApp: true }).catch(
    (error) => {
      if (!(error instanceof RunFailure)) throw error;
      if (error.reason === "timeout") {
        throw new Refusal(`${name} did not answer within ${Math.round(options.timeoutMs / 1000)} seconds.`);
      }
      if (error.reason === "start" || error.reason === "overflow") throw error;
      return error;
    },
  );
  try {
    return parse(ended.stdout, ended.stderr);
  } catch (error) {
    const [said] = ended.stderr.trim().split("\n", 1);
    if (ended.code !== 0 && said) throw new Refusal(said);
    throw error;
  }
}

function parseAsk(stdout: string): AskReply {
  const answer = parseJson(stdout);
  if (!isRecord(answer)) throw new Refusal("claude printed something unreadable.");
  const text = wordOf(answer.result) ?? "";
  if (answer.is_error === true) throw new Refusal(text || "claude reported an error.");
  const [model] = isRecord(answer.modelUsage) ? Object.keys(answer.modelUsage) : [];
  const cost = answer.total_cost_usd;
  return { text, ...(typeof cost === "number" && { cost }), ...(model && { model }) };
}

/** It may print other lines before its answer. */
function parseAgyAsk(printed: string, model: string): AskReply {
  const lines = printed.split("\n").reverse();
  const answer = [printed, ...lines].map(parseJson).find((value) => value !== undefined);
  if (!isRecord(answer)) throw new Refusal("agy printed something unreadable.");
  const text = wordOf(answer.response) ?? "";
  if (answer.status !== "SUCCESS") throw new Refusal(text.trim() || `agy reported ${answer.status}.`);
  if (!text.trim()) {
    const [denied] = Array.isArray(answer.denied_actions) ? answer.denied_actions : [];
    const wanted = isRecord(denied) && denied.display_name;
    throw new Refusal(
      wanted ? `agy needed a permission (${wanted}) that a background call cannot ask for.` : "agy gave no answer.",
    );
  }
  const tokens = isRecord(answer.usage) ? answer.usage.total_tokens : undefined;
  return { text, model, ...(typeof tokens === "number" && { tokens }) };
}
