// What agents are told of the person's decisions. Each is logged together with its note, and so is that the agent's mailbox has
// this: what an app that was killed in between didn't tell, the next one does.
import { OFFICE_MARK } from "../../shared/mail";
import { openLane } from "../../shared/workflows/lanes";
import { skippedByPerson } from "../../shared/workflows/texts";
import type { Parts } from "./parts";

/** The person often skips several steps in a row; the agent hears of them in one note. */
const MORE_SKIPS_MS = 2_000;

type DecisionNotesDeps = Pick<Parts, "workflows" | "push" | "tell" | "wake" | "hint">;

export type DecisionNotes = ReturnType<typeof createDecisionNotes>;

export function createDecisionNotes({ workflows, push, tell, wake, hint }: DecisionNotesDeps) {
  const { core } = workflows;
  let timer: NodeJS.Timeout | undefined;

  /** Its chat shows the words; there is nothing to do for it. */
  const show = (agentId: string, text: string) => push("receipt", agentId, OFFICE_MARK + text, Date.now());

  function tellAll(rouse = wake): void {
    clearTimeout(timer);
    for (const run of core.runs().filter(({ owed }) => owed)) {
      const { id, agent, status, owed = [] } = run;
      const names = owed.flatMap(({ skipped }) => skipped ?? []);
      if (names.length > 0) {
        const next = core.nextLeft(run);
        const words = owed.flatMap(({ skipped, text }) => (skipped && text) || []).join(" · ");
        const told = skippedByPerson(names, next, words);
        if (status === "open" && (next || openLane(run, core.ctx(run)))) {
          tell(agent, told + hint(agent), id);
          rouse(agent);
        } else {
          workflows.tasks.finish(id);
          show(agent, told);
        }
      }
      for (const { skipped, text } of owed) if (!skipped) tell(agent, text, id);
      core.append({ k: "told", t: core.deps.now(), run: id });
    }
  }
  // Those that ran when the app ended are started again without this.
  void core.ready.then(() => tellAll(() => {}));

  /** Has the agent told what comes of that decision. */
  function after(runId: string, decide: () => string): void {
    core.together(() => {
      const text = decide();
      // Who decides in the window may be on their phone when the next thing waits for them.
      core.append({ k: "owed", t: core.deps.now(), run: runId, text: text + hint(core.byId(runId)!.agent) });
    });
    tellAll();
  }

  return {
    show,
    tell: after,
    /** The same for what the agent is to do now: it wakes for it. */
    call(runId: string, decide: () => string): void {
      after(runId, decide);
      wake(core.byId(runId)!.agent);
    },
    /** `skip` gives the name of the step. */
    skip(runId: string, skip: () => string, text: string): void {
      core.together(() => core.append({ k: "owed", t: core.deps.now(), run: runId, skipped: skip(), text }));
      clearTimeout(timer);
      timer = setTimeout(tellAll, MORE_SKIPS_MS);
    },
  };
}
