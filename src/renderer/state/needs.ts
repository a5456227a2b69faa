// What an agent waits on the person for, and how it is answered.
import type {
  AskQuestion,
  PermissionCard,
  PermissionDecision,
  QuestionAnswer,
  TerminalMenu,
} from "../../shared/events";
import { type PromptKind, promptTelling, requestWords, waitWord } from "../../shared/waits";

interface Sheet {
  /** Stands for this opening of the program's prompt: what the person began to answer is kept by it. */
  sheet?: object;
}

export type Need =
  /** Its program asks whether to trust a folder. */
  | { kind: "trust"; path: string }
  | { kind: "permission"; request: PermissionCard }
  /** `options` are the program's own answers, when it shows them. */
  | ({ kind: "plan"; text: string; options?: string[] } & Sheet)
  | ({ kind: "question"; questions: readonly AskQuestion[] } & Sheet)
  /** A menu of its program that has no card of its own. */
  | ({ kind: "menu" } & TerminalMenu);

/** The answers of one agent. The requests fail with a sentence, which the view that asked shows. */
export interface NeedActions {
  trust(yes: boolean): Promise<void>;
  decide(cardId: string, decision: PermissionDecision): void;
  plan(choice: number, feedback?: string): Promise<void>;
  answer(answers: QuestionAnswer[]): Promise<void>;
  menu(index: number): Promise<void>;
  cancelMenu(): Promise<void>;
  cancelNeed(): Promise<void>;
}

/** Stays the same while one need lasts, also when it is sent again: the key of the view that holds a half-made answer. */
export function needKey(need: Need): string {
  return need.kind === "permission" ? `permission ${need.request.id}` : need.kind;
}

const kindOf = (need: Need): PromptKind => (need.kind === "permission" ? (need.request.kind ?? need.kind) : need.kind);

/** The word that all lists have for it. */
export const needWord = (need: Need): string => waitWord(kindOf(need));

/** What stands on its card. */
export const needTitle = (need: Need): string => promptTelling(kindOf(need)).title;

/** Whether the agent's own terminal shows it, too. */
export const isInTerminal = (need: Need): boolean =>
  !promptTelling(kindOf(need)).notInTerminal && !(need.kind === "permission" && need.request.fromSubagent);

/** What it says, for those who hear it. */
export function needWords(need: Need): string {
  switch (need.kind) {
    case "trust":
      return `Trust ${need.path}?`;
    case "permission":
      return requestWords(need.request);
    case "plan":
      return "A plan is ready for your review.";
    case "question":
      return need.questions.map(({ question }) => question).join(" ");
    case "menu":
      return need.title;
    default:
      return need satisfies never;
  }
}
