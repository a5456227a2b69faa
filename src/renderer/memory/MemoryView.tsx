/*
 * Shows a project's notes by day, and lets the person add, filter and forget them. The list is
 * only ever replaced whole, by load, which runs at the start, for another agent and at each memory
 * event. Saving and forgetting don't change it themselves: their result shows with the next load.
 * The filters work on the loaded list while rendering and ask for nothing.
 */
import { type FormEvent, useCallback, useEffect, useState } from "react";
import type { MemoryNote } from "../../shared/chat";
import { counted } from "../../shared/words";
import { Check, Chips, Field, QuietButton, Wrong } from "../ui/Controls";
import { clockLabel } from "../ui/days";
import { qm } from "../ui/qm";
import { Empty } from "../ui/Room";
import { Days, TabPage } from "../ui/TabPage";
import { run } from "../ui/toasts";
import { useAttempt } from "../ui/useAttempt";
import { sinceSent } from "../ui/writing";
import "./memory.css";

/** What the todo board writes down when a task is finished. */
const isLog = ({ text }: MemoryNote) => text.startsWith("Done todo#");

/** The notes that all agents of a project share. */
export function MemoryView({ agentId }: { agentId: string }) {
  // Undefined until the first answer, so that "No notes yet" doesn't show while loading.
  const [notes, setNotes] = useState<readonly MemoryNote[]>();
  const [text, setText] = useState("");
  const { error, attempt } = useAttempt();
  // Kept as picked even when that writer has no note left. The value chosen below decides whether
  // it counts, so the filter is back with the writer's next note.
  const [writer, setWriter] = useState<string>();
  const [noLog, setNoLog] = useState(false);

  // A failed load ends as an empty list, also when notes were shown before.
  const load = useCallback(() => qm.memoryList(agentId).then(setNotes, () => setNotes([])), [agentId]);
  useEffect(() => {
    void load();
    // Agents add notes, and so does the person in another window.
    return qm.onMemory(load);
  }, [load]);

  const save = (event: FormEvent) => {
    event.preventDefault();
    if (!text.trim()) return;
    void attempt(async () => {
      await qm.memoryAdd(agentId, text);
      // Reached only when the note was added; after a failure the text stays. The person may have
      // typed on meanwhile, so this goes by what stands in the field now as well as by what was
      // sent.
      setText((now) => sinceSent(now, text));
    });
  };

  // The chosen writer's last note may have gone.
  const chosen = notes?.some(({ by }) => by === writer) ? writer : undefined;
  // Both filters hold together: with the log hidden, a chosen writer's finished tasks are left out
  // too.
  const shown = (notes ?? []).filter((note) => (!chosen || note.by === chosen) && !(noLog && isLog(note)));
  // Counts all loaded notes, not just those that pass the filters.
  const count = notes ? `${counted(notes.length, "note")} · shared` : "Shared";
  return (
    <TabPage title="Agent Memory" about={`${count} by every agent in this project`}>
      <form className="beside" onSubmit={save}>
        <Field
          aria-label="Add a note"
          placeholder="Tell every agent something, e.g. Run the tests with npm test -- --run"
          value={text}
          onChange={setText}
        />
        <button type="submit" className="btn primary soft" disabled={!text.trim()}>
          Save
        </button>
      </form>
      <Wrong>{error}</Wrong>
      {notes && notes.length > 0 && (
        <div className="filters">
          <Chips label="Written by" all="All" value={chosen} choices={notes.map(({ by }) => by)} onChange={setWriter} />
          <Check label="Hide finished-task log" checked={noLog} onChange={setNoLog} />
        </div>
      )}
      {notes?.length === 0 && (
        <Empty icon="memory" title="No notes yet.">
          Agents save what a later agent should know here.
        </Empty>
      )}
      {notes && notes.length > 0 && shown.length === 0 && <p className="tab-none">Nothing matches.</p>}
      <Days items={shown} timeOf={({ at }) => at}>
        {({ id, text, by, at }) => (
          <article key={id} className="lifts memory-note">
            <span className="centred memory-by" aria-hidden="true">
              {by.slice(0, 1).toUpperCase()}
            </span>
            <div className="grow">
              <p className="as-written">{text}</p>
              <small>
                {by} · {clockLabel(at)}
              </small>
            </div>
            <QuietButton
              aria-label={`Forget: ${text.slice(0, 40)}`}
              onClick={() => run(() => qm.memoryForget(agentId, id))}
            >
              Forget
            </QuietButton>
          </article>
        )}
      </Days>
    </TabPage>
  );
}
