import { useEffect, useState } from "react";
import type { HistoryEntry, SaveWay } from "../../../shared/workflows/drafts";
import { momentLabel } from "../../ui/days";
import { oneAtATime } from "../../ui/oneAtATime";
import { qm } from "../../ui/qm";

const HOW: Record<SaveWay, string> = {
  project: "saved to the project",
  global: "saved for everything",
  replace: "replaced the saved one",
  copy: "saved as a copy",
};

interface HistoryProps {
  folder: string | undefined;
  id: string;
  /** Said when nothing was saved yet. */
  empty?: string;
}

/** What was saved to a workflow through the builder, newest first. */
export function History({ folder, id, empty }: HistoryProps) {
  const [entries, setEntries] = useState<readonly HistoryEntry[]>([]);
  useEffect(() => {
    let stopped = false;
    const load = oneAtATime(async () => {
      const found = await qm.workflows.history(folder, id).catch(() => []);
      if (!stopped) setEntries(found);
    });
    void load();
    const stop = qm.onWorkflows(() => void load());
    return () => {
      stopped = true;
      stop();
    };
  }, [folder, id]);
  if (entries.length === 0) return empty ? <p className="faint">{empty}</p> : null;
  return (
    <section className="text-s saved-history" aria-label={`History of ${id}`}>
      <h4>History</h4>
      <ul>
        {entries.map(({ at, how, summary }) => (
          <li key={at}>
            <time className="faint">{momentLabel(at)}</time> {HOW[how]}: {summary}
          </li>
        ))}
      </ul>
    </section>
  );
}
