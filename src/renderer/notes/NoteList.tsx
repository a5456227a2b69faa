/*
 * Draws a drop-down menu with a row for each note, where the title opens it and the cross deletes
 * it. It holds no state: the notes, the open one and both actions come from the caller.
 */
import type { NoteInfo } from "../../shared/notes/notes";
import { MenuItem } from "../ui/Controls";
import { OutlineIcon } from "../ui/Icons";
import { DropMenu } from "../ui/Popup";

interface NoteListProps {
  notes: readonly NoteInfo[];
  /**
   * When undefined, no row is marked as the current one.
   */
  open?: string;
  onOpen(id: string): void;
  /**
   * Gets the whole note, since the caller's question names the title and the deletion needs the
   * id.
   */
  onDelete(note: NoteInfo): void;
}

/** The menu with the project's notes. */
export function NoteList({ notes, open, onOpen, onDelete }: NoteListProps) {
  return (
    <DropMenu
      label="Notes"
      menuLabel="Notes of this project"
      hint="Notes · Your notes in this project: open one or delete it"
      className="icon-btn"
      place="drop end notes-list"
      button={<OutlineIcon name="list" />}
    >
      {(close) =>
        notes.map((note) => (
          <div key={note.id} className="across notes-row">
            <MenuItem
              className="shrinks menu-item"
              aria-current={note.id === open}
              onClick={() => {
                // Choosing a note closes the menu first; the cross beside it makes no such call.
                close();
                onOpen(note.id);
              }}
            >
              <span className="cut">{note.title}</span>
            </MenuItem>
            <button
              type="button"
              className="icon-btn small"
              aria-label={`Delete ${note.title}`}
              onClick={() => onDelete(note)}
            >
              <OutlineIcon name="cross" size={12} />
            </button>
          </div>
        ))
      }
    </DropMenu>
  );
}
