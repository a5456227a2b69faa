// The person's changes to the builder's draft: on screen at once, and checked by the main process after each pause.
import { useCallback, useEffect, useMemo, useRef, useState } from "react";
import { errText } from "../../../bridge/errors";
import type { WorkflowDef } from "../../../shared/workflows/definition";
import type { DraftView } from "../../../shared/workflows/drafts";
import { oneAtATime } from "../../ui/oneAtATime";
import { qm } from "../../ui/qm";

const PAUSE_MS = 350;

export interface DraftEdits {
  agentId: string;
  folder: string | undefined;
  view: DraftView;
  /** Why the draft can't be saved as it shows: a change isn't checked yet, or was refused. */
  onWaits(waits?: "check" | "mend"): void;
  /** The draft as it is now. */
  onView(view: DraftView): void;
}

/** What wasn't taken yet. */
interface Waiting {
  /** Of the draft that the person changes: when the builder has handed in another since, the edit is refused. */
  at: number;
  workflow?: WorkflowDef;
  timer?: ReturnType<typeof setTimeout>;
}

export function useDraftEdits({ agentId, folder, view, onWaits, onView }: DraftEdits) {
  const [workflow, setWorkflow] = useState(view.workflow);
  const [problem, setProblem] = useState("");
  const waiting = useRef<Waiting>({ at: view.at });
  const tell = useRef({ onWaits, onView });
  tell.current = { onWaits, onView };

  const take = useCallback((next: DraftView) => {
    waiting.current = { at: next.at };
    setWorkflow(next.workflow);
    setProblem("");
    tell.current.onWaits();
    tell.current.onView(next);
  }, []);

  const send = useMemo(
    () =>
      oneAtATime(async () => {
        const { workflow: sent, at } = waiting.current;
        if (!sent) return;
        try {
          const next = await qm.workflows.editProposal(agentId, folder, sent, at);
          if (waiting.current.workflow === sent) take(next);
          else waiting.current.at = next.at;
        } catch (error) {
          if (waiting.current.workflow !== sent) return;
          setProblem(errText(error));
          tell.current.onWaits("mend");
        }
      }),
    [agentId, folder, take],
  );

  // What the main process made of an accepted change, or what the builder handed in; a refused change stays to be mended.
  useEffect(() => {
    if (waiting.current.workflow) return;
    waiting.current.at = view.at;
    setWorkflow(view.workflow);
  }, [view]);

  useEffect(
    () => () => {
      if (waiting.current.timer === undefined) return;
      clearTimeout(waiting.current.timer);
      void send();
    },
    [send],
  );

  const change = useCallback(
    (next: WorkflowDef) => {
      setWorkflow(next);
      clearTimeout(waiting.current.timer);
      const timer = setTimeout(() => {
        waiting.current.timer = undefined;
        void send();
      }, PAUSE_MS);
      waiting.current = { ...waiting.current, workflow: next, timer };
      tell.current.onWaits("check");
    },
    [send],
  );

  const undo = useCallback(async () => {
    clearTimeout(waiting.current.timer);
    try {
      take(await qm.workflows.undoProposalEdits(agentId, folder));
    } catch (error) {
      setProblem(errText(error));
    }
  }, [agentId, folder, take]);

  return { workflow, problem, change, undo };
}
