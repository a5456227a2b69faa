/*
 * Shows a dialog with the app's shortcuts, narrowed by a typed query and by one chosen place.
 * findShortcuts does the narrowing on each render; the rows are then grouped in the order of
 * PLACES, and a place without rows draws no heading. The shortcut for notes is listed only once
 * the app has confirmed that its key works.
 */
import { useEffect, useState } from "react";
import { Field, Keys } from "../ui/Controls";
import { withKeyboard } from "../ui/keyboard";
import { DialogHead, Modal } from "../ui/Modal";
import { qm } from "../ui/qm";
import { findShortcuts, PLACES, type Place } from "../ui/shortcuts";
import "./overlays.css";

/** Not every desktop lets an app hear a key from anywhere. */
function useNotesKey(): boolean {
  // Starts as false and stays so when the question fails, so the sheet does not promise a key
  // before it is known to work.
  const [works, setWorks] = useState(false);
  useEffect(() => void qm.notes.shortcut().then(setWorks, () => {}), []);
  return works;
}

/** All shortcuts of the app, by the place they work in. */
export function ShortcutsSheet({ onClose }: { onClose(): void }) {
  const [query, setQuery] = useState("");
  // Undefined stands for all places, which is also what the "All" button sets and compares itself
  // with.
  const [place, setPlace] = useState<Place>();
  const notesKey = useNotesKey();
  // Drops the row with the id "notes" while its key is not known to work; other rows pass
  // untouched.
  const rows = findShortcuts(query, place).filter(({ id }) => id !== "notes" || notesKey);
  // Places without a match stay in as empty groups. They are skipped when drawing, and the note
  // about no match appears when every group is empty.
  const groups = PLACES.map((name) => [name, rows.filter((row) => row.place === name)] as const);
  return (
    <Modal label="Keyboard shortcuts" className="stack shortcuts" onClose={onClose}>
      <DialogHead title="Keyboard shortcuts" onClose={onClose} />
      <div className="ruled across filters">
        <Field
          ref={withKeyboard}
          aria-label="Find a shortcut"
          placeholder="Find a shortcut…"
          value={query}
          onChange={setQuery}
        />
        <div className="wraps chips" role="group" aria-label="Where it works">
          {[undefined, ...PLACES].map((name) => (
            <button
              key={name ?? "All"}
              type="button"
              className="brightens sinks"
              aria-pressed={name === place}
              onClick={() => setPlace(name)}
            >
              {name ?? "All"}
            </button>
          ))}
        </div>
      </div>
      <div className="scrolls sheet fade-below">
        {groups.map(
          ([name, found]) =>
            found.length > 0 && (
              <section key={name} aria-label={name}>
                <h3 className="text-s text-quiet">{name}</h3>
                <ul className="keys-list">
                  {found.map((row) => (
                    <li className="across" key={row.id}>
                      <span>{row.text}</span>
                      <span className="combos">
                        {row.keys.map((combo) => (
                          <Keys key={combo} combo={combo} />
                        ))}
                      </span>
                    </li>
                  ))}
                </ul>
              </section>
            ),
        )}
        {groups.every(([, found]) => !found.length) && <p className="note">No shortcut matches.</p>}
      </div>
    </Modal>
  );
}
