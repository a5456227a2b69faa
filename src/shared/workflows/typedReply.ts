// What waits for the person, answered by a message: for who follows an agent from a phone, where there are no buttons.
import { OFFICE_MARK } from "../mail";

/** A decision that waits for the person. */
export interface ReplyGate {
  /** How it is named to them: "the plan". */
  label: string;
  /** Three letters or digits, made of what the decision is about: another one has another code. */
  code: string;
  /** In `usage` and `does`, CODE stands for the code. */
  replies: { verb: string; usage: string; does: string }[];
  /** Decides; gives what the agent is told, or refuses with what is missing. */
  apply(reply: TypedReply): string;
}

export interface TypedReply {
  verb: string;
  code: string;
  /** What stands behind the code. */
  rest: string;
}

/** The code of a decision, from what tells it apart from all others: the same after a restart of the app. */
export function codeOf(key: string): string {
  let hash = 2_166_136_261;
  for (const character of key) hash = Math.imul(hash ^ character.charCodeAt(0), 16_777_619);
  return (hash >>> 0).toString(36).padStart(3, "0").slice(-3);
}

/** A message that is a decision and nothing else: "approve k3x: looks good". */
function parseReply(text: string, verbs: readonly string[]): TypedReply | undefined {
  if (verbs.length === 0) return undefined;
  const form = new RegExp(`^\\s*(${verbs.join("|")})\\s+([a-z0-9]{3})(?![\\p{L}\\p{N}])\\s*(?::\\s*)?(.*)$`, "isu");
  const [, verb, code, rest] = form.exec(text) ?? [];
  if (verb === undefined || code === undefined || rest === undefined) return undefined;
  return { verb: verb.toLowerCase(), code: code.toLowerCase(), rest: rest.trimEnd() };
}

/** Answers by the numbers of the questions, as in "1=2, 2=words"; undefined when they can't be read. */
export function parseAnswers(text: string): { question: number; answer: string }[] | undefined {
  if (!text.trim()) return [];
  const answers = text.split(",").map((part) => /^\s*(\d+)\s*=\s*(\S.*)$/s.exec(part));
  const read = answers.flatMap((match) => (match ? { question: Number(match[1]), answer: match[2]!.trim() } : []));
  return read.length === answers.length ? read : undefined;
}

/** A decision in the message, and the gate that it is for. */
function decisionIn(gates: readonly ReplyGate[], prompt: string) {
  const verbs = new Set(gates.flatMap(({ replies }) => replies.map(({ verb }) => verb)));
  const reply = parseReply(prompt, [...verbs]);
  return reply && { reply, gate: gates.find(({ code }) => code === reply.code) };
}

/** The gate whose code the message uses without deciding anything. */
function mentioned(gates: readonly ReplyGate[], prompt: string): ReplyGate | undefined {
  const words = new Set(prompt.toLowerCase().split(/[^a-z0-9]+/));
  return gates.find(({ code }) => words.has(code));
}

/** The code in a message that can only be an answer to one that was asked for by it. */
export const answeredCode = (prompt: string): string | undefined =>
  /^\s*[a-z]+\s+([a-z0-9]{3})(?![\p{L}\p{N}])/iu.exec(prompt)?.[1]?.toLowerCase();

/** What the office itself types is no word of the person's. */
const isOffices = (prompt: string) => prompt.startsWith(OFFICE_MARK.trim());

/** The message decides something that waits, or names it. */
export function touches(gates: readonly ReplyGate[], prompt: string): boolean {
  if (isOffices(prompt)) return false;
  const decision = decisionIn(gates, prompt);
  return (decision ? decision.gate : mentioned(gates, prompt)) !== undefined;
}

/** Does what the message decides; gives what the agent is told, undefined when it is ordinary talk. */
export function resolveReply(gates: readonly ReplyGate[], prompt: string): string | undefined {
  if (!touches(gates, prompt)) return undefined;
  const { reply, gate } = decisionIn(gates, prompt) ?? {};
  if (!reply || !gate) {
    const named = mentioned(gates, prompt)!;
    return `The person's message names the waiting decision ${named.code}, but it is not exactly a decision, so nothing was decided. Please tell the person to ${howToReply(named)}.`;
  }
  const said = `The person replied \`${prompt.trim()}\``;
  if (!gate.replies.some(({ verb }) => verb === reply.verb)) {
    return `${said}, but this decision does not take "${reply.verb}". Tell them to ${howToReply(gate)}.`;
  }
  try {
    return `${said}. ${gate.apply(reply)}`;
  } catch (error) {
    const why = error instanceof Error ? error.message : String(error);
    return `${said}, but it was not applied: ${why} Tell them what is missing.`;
  }
}

/** "reply `allow k3x` (push although it was held) or `decline k3x` (not yet: do not push)" */
function howToReply({ code, replies }: ReplyGate): string {
  const ways = replies.map(({ usage, does }) => `\`${usage}\` (${does})`.replaceAll("CODE", code));
  return `reply ${[ways.slice(0, -1).join(", "), ...ways.slice(-1)].filter(Boolean).join(" or ")}`;
}

/** Begins what is told besides to an agent whose person may be on a phone. */
export const REMOTE_HINT = "\n\nThis agent is under remote control";

/** Has the agent tell the person what waits, and the words that decide it. */
export function remoteHint(gates: readonly ReplyGate[]): string {
  if (gates.length === 0) return "";
  const waiting = gates.map((gate) => ` For ${gate.label}: ${howToReply(gate)}.`);
  return `${REMOTE_HINT}, so the person may be on a phone: tell them in the conversation what is waiting, and ask them to type one of the replies below exactly as written.${waiting.join("")}`;
}

export const OVERTAKEN =
  "The person's message answers something that has changed since it was asked, so nothing was decided.";

export const UNPROVEN =
  "A message that looks like a decision on a waiting gate arrived, but it could not be shown to come from the person, so nothing was decided. Ask the person to answer in the app, or to type it again.";
