/*
 * A button that names the label filtered by, with a menu to pick another and a way on to the label
 * manager. One state says which of the two popups is open, so they can't both show. The filter
 * itself belongs to the caller, who hears of a choice through onPick.
 */
import { useState } from "react";
import type { TodoBoard } from "../../../shared/todos/board";
import { moveFocus } from "../../ui/arrowKeys";
import { MenuItem } from "../../ui/Controls";
import { OutlineIcon } from "../../ui/Icons";
import { withKeyboard } from "../../ui/keyboard";
import { Popup } from "../../ui/Popup";
import { colorOf, LabelChip } from "./LabelChip";
import { LabelManager } from "./LabelManager";

interface LabelFilterProps {
  board: TodoBoard;
  /** The label whose tasks show. */
  active?: string;
  /**
   * Called without a label, it means that any label will do.
   */
  onPick(label?: string): void;
}

/** How many tasks have each label. */
function countsOf({ todos }: TodoBoard): ReadonlyMap<string, number> {
  // Counts over all tasks of the board it is given, whatever their status. Tasks with "bug" and
  // with "bug, ui" give bug 2 and ui 1; labels that no task has are missing, so readers fall back
  // to 0.
  const counts = new Map<string, number>();
  for (const name of todos.flatMap(({ labels = [] }) => labels)) counts.set(name, (counts.get(name) ?? 0) + 1);
  return counts;
}

/** Shows one label's tasks; from here the labels are managed. */
export function LabelFilter({ board, active, onPick }: LabelFilterProps) {
  const { labels = [] } = board;
  // Undefined is closed. The button closes whichever popup is open, and the manager's way back
  // sets "menu" again.
  const [open, setOpen] = useState<"menu" | "manager">();
  const close = () => setOpen(undefined);
  const pick = (label?: string) => {
    close();
    onPick(label);
  };
  // Counting goes through every task, so it is done only while a popup is there to show the
  // numbers.
  const counts = open ? countsOf(board) : new Map<string, number>();
  return (
    <span className="pop-anchor">
      <button
        type="button"
        className="filter"
        aria-pressed={active !== undefined}
        aria-haspopup="menu"
        aria-expanded={open !== undefined}
        onClick={() => (open ? close() : setOpen("menu"))}
      >
        {active === undefined ? "Label" : <LabelChip name={active} color={colorOf(labels, active)} />}
        <OutlineIcon name="chevron" size={12} />
      </button>
      {open === "menu" && (
        <Popup label="Filter by label" role="menu" className="label-menu" onClose={close}>
          <div ref={withKeyboard} onKeyDown={(event) => moveFocus(event, "button")}>
            <MenuItem role="menuitemradio" aria-checked={active === undefined} onClick={() => pick()}>
              Any label
            </MenuItem>
            {labels.map(({ name, color }) => (
              <MenuItem key={name} role="menuitemradio" aria-checked={name === active} onClick={() => pick(name)}>
                <LabelChip name={name} color={color} />
                <span className="end">{counts.get(name) ?? 0}</span>
              </MenuItem>
            ))}
            <hr className="menu-line" />
            <MenuItem onClick={() => setOpen("manager")}>Manage labels…</MenuItem>
          </div>
        </Popup>
      )}
      {open === "manager" && (
        <LabelManager labels={labels} counts={counts} onBack={() => setOpen("menu")} onClose={close} />
      )}
    </span>
  );
}
