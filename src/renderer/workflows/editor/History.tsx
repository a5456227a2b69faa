/*
 * Lists what was saved to one workflow and looks again when workflows change, so that a save shows
 * up without reopening.
 */
import { useEffect, useState } from "react";
import { type HistoryEntry, SAVED_AS } from "../../../shared/workflows/drafts";
import { momentLabel } from "../../ui/days";
import { lookOn } from "../../ui/lookUp";
import { qm } from "../../ui/qm";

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
    // A failed query gives an empty list, which reads the same as nothing saved yet.
    const ask = () => qm.workflows.history(folder, id).catch(() => []);
    return lookOn(ask, setEntries, qm.onWorkflows);
  }, [folder, id]);
  // Before the first answer the list is empty too, so `empty` may show for a moment. Without it
  // nothing is drawn, not even the heading.
  if (entries.length === 0) return empty ? <p className="faint">{empty}</p> : null;
  return (
    <section className="text-s saved-history" aria-label={`History of ${id}`}>
      <h4>History</h4>
      <ul>
        {entries.map(({ at, how, summary }) => (
          <li key={at}>
            <time className="faint">{momentLabel(at)}</time> {SAVED_AS[how]}: {summary}
          </li>
        ))}
      </ul>
    </section>
  );
}
