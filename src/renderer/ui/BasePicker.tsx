/*
 * Shows the branch in use on a button and, once opened, a list of local and remote branches with a
 * box to narrow it. Each opening clears the box and the last error and asks `load` again; the
 * answer is filtered by name, split by kind and cut to a limit for drawing. A pick closes the list
 * after `onPick` has finished, and an error from loading or picking is shown inside the popup.
 */
import { type KeyboardEvent, useEffect, useState } from "react";
import { errText } from "../../bridge/errors";
import type { BranchChoice } from "../../shared/code";
import { showUnseen } from "../../shared/unseen";
import { moveFocus } from "./arrowKeys";
import { Field, MenuItem, SmallButton, Wrong } from "./Controls";
import { OutlineIcon } from "./Icons";
import { withKeyboard } from "./keyboard";
import { lookUp } from "./lookUp";
import { Popup } from "./Popup";
import { useAttempt } from "./useAttempt";

/** The most branches of a kind that the list draws; the search finds the rest. */
const MOST = 200;

interface BasePickerProps {
  /** The branch in use; may be empty. */
  value: string;
  /**
   * The effect below depends on this function, so it has to stay the same between renders. A new
   * one each time would clear the search and load again while the list is open.
   */
  load(): Promise<{ branches: BranchChoice[] }>;
  onPick(name: string): void | Promise<void>;
  label: string;
  /** A sentence at the foot of the list. */
  note: string;
}

/** A button that opens a list of a repository's branches, with a box to find one. */
export function BasePicker({ value, load, onPick, label, note }: BasePickerProps) {
  const [open, setOpen] = useState(false);
  // Undefined until the first answer. It isn't cleared on closing, so a later opening shows the
  // former list until the new one comes.
  const [branches, setBranches] = useState<BranchChoice[]>();
  const [filter, setFilter] = useState("");
  const { error, setError, attempt } = useAttempt();

  useEffect(() => {
    if (!open) return;
    setFilter("");
    setError("");
    // What `lookUp` returns is handed to React as the effect's cleanup, run on closing, on a new
    // `load` and when the picker goes.
    return lookUp(load, (answer) => setBranches(answer.branches), { fail: (failure) => setError(errText(failure)) });
  }, [open, load, setError]);

  const pick = (name: string) =>
    attempt(async () => {
      // Picking the branch in use just closes the list. If `onPick` fails, the line that closes
      // isn't reached, and the list stays open with the error.
      if (name !== value) await onPick(name);
      setOpen(false);
    });

  const onKeyDown = (event: KeyboardEvent) => {
    // To the sides the arrows belong to the caret, and Enter in the box would send the form around the picker.
    if (event.key === "ArrowDown" || event.key === "ArrowUp") moveFocus(event, "input, [role=option]");
    else if (event.key === "Enter" && event.target instanceof HTMLInputElement) event.preventDefault();
  };

  const wanted = filter.trim().toLowerCase();
  // Still undefined while there is no answer, which keeps "Loading…" apart from "No branch
  // matches". An empty search passes every branch.
  const passing = branches?.filter((branch) => branch.name.toLowerCase().includes(wanted));
  const group = (title: string, kind: BranchChoice["kind"]) => {
    const entries = passing?.filter((branch) => branch.kind === kind) ?? [];
    // The branch in use and those checked out must not fall victim to the limit, so they go to the
    // front when the list is cut.
    const isMarked = ({ name, checkedOut }: BranchChoice) => name === value || checkedOut;
    // The limit counts for each kind by itself. Of 250 local branches, 200 are drawn, marked ones
    // first, and the foot says "50 more". Up to 200 the order stays as it was loaded.
    const shown =
      entries.length > MOST
        ? [...entries.filter(isMarked), ...entries.filter((branch) => !isMarked(branch))].slice(0, MOST)
        : entries;
    return (
      entries.length > 0 && (
        <div role="group" aria-label={title}>
          <div className="menu-head">{title}</div>
          {shown.map((branch) => (
            <MenuItem
              key={branch.name}
              role="option"
              aria-selected={branch.name === value}
              onClick={() => void pick(branch.name)}
            >
              <span className="cut mono" title={branch.name}>
                {showUnseen(branch.name)}
              </span>
              <span className="end">
                {branch.name === value ? "in use" : branch.checkedOut ? "checked out" : undefined}
              </span>
            </MenuItem>
          ))}
          {entries.length > MOST && <p className="note">…{entries.length - MOST} more: find one by its name.</p>}
        </div>
      )
    );
  };

  return (
    <span className="base-picker pop-anchor">
      <SmallButton
        aria-label={`${label}: ${value}`}
        aria-haspopup="listbox"
        aria-expanded={open}
        title={label}
        onClick={() => setOpen(!open)}
      >
        <span className="cut mono">{showUnseen(value) || "default"}</span>
        <OutlineIcon name="chevron" size={12} />
      </SmallButton>
      {open && (
        <Popup label={label} className="branches" onClose={() => setOpen(false)}>
          <div onKeyDown={onKeyDown}>
            <Field
              ref={withKeyboard}
              aria-label="Find a branch"
              placeholder="Find a branch…"
              value={filter}
              onChange={setFilter}
            />
            <div role="listbox" aria-label="Branches">
              {group("Local", "local")}
              {group("Remote", "remote")}
            </div>
            {passing?.length === 0 && <p className="note">No branch matches.</p>}
            {!branches && !error && <p className="note">Loading…</p>}
            <Wrong>{error}</Wrong>
            <p className="note">{note}</p>
          </div>
        </Popup>
      )}
    </span>
  );
}
