// How the person's answers reach the agents.
import { menuKey, questionsKey } from "../../shared/prompts";
import { qm } from "../ui/qm";
import { run } from "../ui/toasts";
import { dropCard, needsOf } from "./held";
import type { Need, NeedActions } from "./needs";

/** The prompt that stands before the person as they answer it. */
function readBy(id: string, ...kinds: Need["kind"][]): string | undefined {
  // Looked up when the answer is given, not when the actions are made. `needsOf` puts a plan ahead
  // of a question, so with both open `cancelNeed` names the plan.
  const need = needsOf(id).find((one) => kinds.includes(one.kind));
  if (need?.kind === "plan") return need.text;
  if (need?.kind === "question") return questionsKey(need.questions);
  // Undefined when no such prompt is held any more.
  return need?.kind === "menu" ? menuKey(need) : undefined;
}

export function needActions(id: string): NeedActions {
  return {
    trust: (yes) => qm.answerTrust(id, yes),
    decide(cardId, decision) {
      // Returns no promise, unlike the other answers, so a failure goes to `run`. The card leaves
      // the store without waiting for the request.
      void run(() => qm.decide(cardId, decision));
      dropCard(cardId);
    },
    plan: (choice, feedback) => qm.answerPlan(id, choice, feedback, readBy(id, "plan")),
    answer: (answers) => qm.answerQuestions(id, answers, readBy(id, "question")),
    menu: (index) => qm.answerMenu(id, index, readBy(id, "menu")),
    cancelMenu: () => qm.cancelMenu(id, readBy(id, "menu")),
    cancelNeed: () => qm.cancelNeed(id, readBy(id, "plan", "question")),
  };
}
