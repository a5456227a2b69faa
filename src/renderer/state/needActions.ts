// How the person's answers reach the agents.
import { menuKey, questionsKey } from "../../shared/prompts";
import { qm } from "../ui/qm";
import { dropCard, needsOf } from "./held";
import type { NeedActions } from "./needs";

/** The prompt that stands before the person as they answer it. */
function readBy(id: string, kind: "question" | "menu"): string | undefined {
  const need = needsOf(id).find((one) => one.kind === kind);
  if (need?.kind === "question") return questionsKey(need.questions);
  return need?.kind === "menu" ? menuKey(need) : undefined;
}

export function needActions(id: string): NeedActions {
  return {
    trust: (yes) => qm.answerTrust(id, yes),
    decide(cardId, decision) {
      qm.decide(cardId, decision);
      dropCard(cardId);
    },
    plan: (choice, feedback) => qm.answerPlan(id, choice, feedback),
    answer: (answers) => qm.answerQuestions(id, answers, readBy(id, "question")),
    menu: (index) => qm.answerMenu(id, index, readBy(id, "menu")),
    cancelMenu: () => qm.cancelMenu(id, readBy(id, "menu")),
    cancelNeed: () => qm.cancelNeed(id),
  };
}
