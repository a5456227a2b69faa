// What waits for the person. The main process works it out, and whoever tells of it reads that.
import type { PermissionCard } from "./events";
import { clipped } from "./words";
import type { TaskWaitKind } from "./workflows/waits";

export type WaitKind =
  /** Its program asks whether it may work in its folder. */
  | "trust"
  | "permission"
  | "question"
  /** Its program shows a menu. */
  | "menu"
  /** Its Preview asks about a site. */
  | "site"
  /** Its program's plan, or its task's. */
  | "plan"
  | TaskWaitKind;

export interface Wait {
  /** The agent that the windows list. */
  agentId: string;
  kind: WaitKind;
  /** The subagent of its that asks. */
  subagentId?: string;
  /** The task that it is about. */
  run?: string;
}

const WORDS: Record<WaitKind, string> = {
  trust: "trust",
  permission: "permission",
  question: "question",
  menu: "choice",
  site: "site",
  plan: "plan",
  check: "check",
  skip: "skip",
  refused: "decision",
  run: "start",
  approve: "approval",
  audit: "review",
  land: "merge",
  push: "push",
  unpushed: "push",
};

/** One word for each, wherever it is said. */
export const waitWord = (kind: WaitKind): string => WORDS[kind];

/** What a permission request is about, for a line; all of it stands on its card. */
export const inShort = ({ detail }: Pick<PermissionCard, "detail">): string => clipped(detail, 300);

/** What it says where there is no card. */
export const requestWords = ({ title, tool, detail }: Pick<PermissionCard, "title" | "tool" | "detail">): string =>
  title ?? `Wants to use ${tool}: ${inShort({ detail })}`;
