import { noticesOf } from "../../shared/workflows/notices";
import type { Run } from "../../shared/workflows/run";
import { useAgent } from "../state/agents";

/** What the person has to know of a task besides what it asks them; `cut` to a line each. */
export function TaskNotices({ run, cut }: { run: Run; cut?: boolean }) {
  const base = useAgent(run.agent)?.base ?? undefined;
  return noticesOf(run, base).map((notice) => (
    <p key={notice} className={`text-ask task-notice ${cut ? "cut" : ""}`} title={notice}>
      {notice}
    </p>
  ));
}
