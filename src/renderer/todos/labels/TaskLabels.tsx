/*
 * Shows a task's labels as chips that can be taken off, and a menu that adds one of the board's
 * labels or a new one. Chips and menu both call onChange with the whole new list of names; nothing
 * is changed in place.
 */
import { useState } from "react";
import type { TodoBoard } from "../../../shared/todos/board";
import { moveFocus } from "../../ui/arrowKeys";
import { MenuItem } from "../../ui/Controls";
import { withKeyboard } from "../../ui/keyboard";
import { Popup } from "../../ui/Popup";
import { colorOf, LabelChip } from "./LabelChip";

interface TaskLabelsProps {
  board: TodoBoard;
  /** The task's. */
  names: readonly string[];
  /**
   * Gets the full list and not just the difference.
   */
  onChange(names: string[]): void;
}

/** A task's labels, with a menu for another one. */
export function TaskLabels({ board: { labels = [] }, names, onChange }: TaskLabelsProps) {
  const [open, setOpen] = useState(false);
  const close = () => setOpen(false);

  // Both the menu's items and the text field end here. Blank text is ignored and leaves the menu
  // open.
  const add = (typed: string) => {
    const name = typed.trim();
    if (!name) return;
    // The board's spelling wins: with "Bug" on the board, a typed "bug " adds "Bug" and no near
    // twin. A name new to the board goes on as typed, and its chip has the first preset's colour
    // until the board lists it.
    const label = labels.find((one) => one.name.toLowerCase() === name.toLowerCase())?.name ?? name;
    close();
    // A label that the task already has closes the menu without a change, so names stay unique,
    // which the chips' keys rely on.
    if (!names.includes(label)) onChange([...names, label]);
  };
  return (
    <span className="wraps todo-labels" role="group" aria-label="Labels">
      {names.map((name) => (
        <LabelChip
          key={name}
          name={name}
          color={colorOf(labels, name)}
          onTakeOff={() => onChange(names.filter((other) => other !== name))}
        />
      ))}
      <span className="pop-anchor">
        <button
          type="button"
          className="inline lifts brightens todo-label add-label"
          aria-haspopup="menu"
          aria-expanded={open}
          onClick={() => setOpen(!open)}
        >
          + label
        </button>
        {open && (
          <Popup label="Add a label" role="menu" className="label-menu" onClose={close}>
            <div onKeyDown={(event) => moveFocus(event, "button, input")}>
              {labels
                .filter(({ name }) => !names.includes(name))
                .map(({ name, color }) => (
                  <MenuItem key={name} onClick={() => add(name)}>
                    <LabelChip name={name} color={color} />
                  </MenuItem>
                ))}
              <input
                ref={withKeyboard}
                className="field one-line"
                aria-label="New label"
                placeholder="New label"
                onKeyDown={(event) => {
                  if (event.key === "Enter") add(event.currentTarget.value);
                  // Only up and down lead out of the text.
                  if (!/^Arrow(?:Up|Down)$/.test(event.key)) event.stopPropagation();
                }}
              />
            </div>
          </Popup>
        )}
      </span>
    </span>
  );
}
