// What waits for the person. The main process works it out, and whoever tells of it reads that.
import type { PermissionCard } from "./events";
import { clipped } from "./words";
import type { TaskWaitKind } from "./workflows/waits";

/** What an agent asks on a card, each with data of its own. */
export type AskKind =
  /** Its program asks whether it may work in its folder. */
  | "trust"
  | "permission"
  /** Its program's plan, or its task's. */
  | "plan"
  | "question"
  /** Its program shows a menu. */
  | "menu";

export type PromptKind = AskKind | NonNullable<PermissionCard["kind"]>;
export type WaitKind = PromptKind | TaskWaitKind;

export interface Wait {
  /** The agent that the windows list. */
  agentId: string;
  kind: WaitKind;
  /** The subagent of its that asks. */
  subagentId?: string;
  /** The task that it is about. */
  run?: string;
}

interface Telling {
  /** Wherever it is named in short. */
  word: string;
  /** On its card. */
  title: string;
  /** The agent's own terminal doesn't show it. */
  notInTerminal?: true;
}

const TELLINGS: Record<PromptKind, Telling> & Record<TaskWaitKind, Pick<Telling, "word">> = {
  trust: { word: "trust", title: "TRUST?" },
  permission: { word: "permission", title: "ALLOW?" },
  file: { word: "permission", title: "FILE ACCESS" },
  site: { word: "site", title: "ALLOW?", notInTerminal: true },
  plan: { word: "plan", title: "PLAN" },
  question: { word: "question", title: "QUESTION" },
  menu: { word: "choice", title: "ASKS YOU" },
  check: { word: "check" },
  skip: { word: "skip" },
  refused: { word: "decision" },
  run: { word: "start" },
  approve: { word: "approval" },
  audit: { word: "review" },
  land: { word: "merge" },
  push: { word: "push" },
  unpushed: { word: "push" },
};

export const waitWord = (kind: WaitKind): string => TELLINGS[kind].word;

export const promptTelling = (kind: PromptKind): Telling => TELLINGS[kind];

/** What a permission request is about, for a line; all of it stands on its card. */
export const inShort = ({ detail }: Pick<PermissionCard, "detail">): string => clipped(detail, 300);

/** What it says where there is no card. */
export const requestWords = ({ title, tool, detail }: Pick<PermissionCard, "title" | "tool" | "detail">): string =>
  title ?? `Wants to use ${tool}: ${inShort({ detail })}`;
