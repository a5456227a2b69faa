// The tool calls that the chat has cards for. Every provider maps its program's calls onto them.
import type { CallTranslator, CanonicalCall } from "../provider";

type Input = Record<string, unknown>;
type PlainCall = Omit<CanonicalCall, "id">;

export const CANONICAL_TOOLS = [
  "Bash",
  "Read",
  "Write",
  "Edit",
  "MultiEdit",
  "Glob",
  "Grep",
  "WebFetch",
  "WebSearch",
  "Agent",
  "Monitor",
  "Schedule",
  "Unschedule",
  "AskUserQuestion",
] as const;

const names: ReadonlySet<string> = new Set(CANONICAL_TOOLS);

export const isCanonicalTool = (name: string): boolean => names.has(name) || /^mcp__.+?__./s.test(name);

/** Arguments are often missing or of another type. */
export const text = (value: unknown): string => (typeof value === "string" ? value : "");

interface TextEdit {
  old_string: string;
  new_string: string;
}

type WakeTime = { inSeconds: number } | { cron: string; repeat: boolean };

export interface AskedQuestion {
  question: string;
  options: string[];
  multi: boolean;
}

const made = (name: (typeof CANONICAL_TOOLS)[number], input: Input): PlainCall => ({ name, input });

/** Makes each call in the shape that its card reads. */
export const call = {
  bash: (command: string, description?: string) => made("Bash", { command, ...(description && { description }) }),
  read: (file_path: string) => made("Read", { file_path }),
  write: (file_path: string, content: string) => made("Write", { file_path, content }),
  edit: (file_path: string, old_string: string, new_string: string) =>
    made("Edit", { file_path, old_string, new_string }),
  multiEdit: (file_path: string, edits: TextEdit[]) => made("MultiEdit", { file_path, edits }),
  glob: (pattern: string, path = "") => made("Glob", { pattern, path }),
  grep: (pattern: string, path = "") => made("Grep", { pattern, path }),
  webFetch: (url: string) => made("WebFetch", { url }),
  webSearch: (query: string) => made("WebSearch", { query }),
  /** The command's output is watched, and each of its lines told to the agent. */
  watch: (command: string, description = "", timeoutMs = 0) =>
    made("Monitor", { command, description, ...(timeoutMs && { timeout_ms: timeoutMs }) }),
  /** The agent is woken later with the prompt. */
  schedule: (when: WakeTime, reason: string, prompt: string, { noop = false } = {}) =>
    made("Schedule", { ...when, reason, prompt, ...(noop && { noop }) }),
  /** Without an id the whole loop is cancelled. */
  unschedule: (id = "") => made("Unschedule", id ? { id } : {}),
  ask: (questions: AskedQuestion[]) =>
    made("AskUserQuestion", {
      questions: questions.map(({ question, options, multi }) => ({
        question,
        header: "",
        options: options.map((label) => ({ label, description: "" })),
        multiSelect: multi,
      })),
    }),
  agent: (description: string, subagent_type: string, prompt = "") =>
    made("Agent", { description, subagent_type, prompt }),
  mcp: (server: string, tool: string, input: Input = {}): PlainCall => ({
    name: `mcp__${server || "server"}__${tool || "tool"}`,
    input,
  }),
};

/** One call stands for the program's own, a list for several, each with an id of its own. */
export type CallMapper = (args: Input, id: string) => PlainCall | CanonicalCall[];

/** Maps a program's calls by a table; a tool that the table lacks passes as it is and gets a plain card. */
export function tableTranslator(table: Record<string, CallMapper>, silent: readonly string[] = []): CallTranslator {
  const mappers = new Map(Object.entries(table));
  return {
    translate({ id, name, args }) {
      const unchanged = { id, name, input: args };
      const mapped = mappers.get(name)?.(args, id);
      if (!mapped) return [unchanged];
      if (Array.isArray(mapped)) return mapped.filter((one) => isCanonicalTool(one.name));
      return [isCanonicalTool(mapped.name) ? { ...mapped, id } : unchanged];
    },
    silentResult: (name) => silent.includes(name),
  };
}
