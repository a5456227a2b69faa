/*
 * Shows repositories as a row of chips, with those that `chipsOf` leaves over in a popup that can
 * be filtered. Which one is picked belongs to the parent: a click on a chip or on a popup entry
 * goes up through `onPick` and comes back as `picked`. Only the popup's being open and its filter
 * text live here.
 */
import { useState } from "react";
import type { ChildRepo } from "../../shared/code";
import { moveFocus } from "../ui/arrowKeys";
import { Field, QuietButton } from "../ui/Controls";
import { Caret } from "../ui/Icons";
import { withKeyboard } from "../ui/keyboard";
import { Popup } from "../ui/Popup";
import { chipsOf } from "./repos";

/**
 * An empty branch name is shown as "no commits". The count is compared with 0 first, since React
 * would draw a bare 0 as text.
 */
function Branch({ repo: { branch, dirty } }: { repo: ChildRepo }) {
  return (
    <small>
      <span className="cut">⎇ {branch || "no commits"}</span>
      {dirty > 0 && (
        <span className="count plain" title={`${dirty} uncommitted`}>
          {dirty}
        </span>
      )}
    </small>
  );
}

interface RepoStripProps {
  /**
   * Names have to differ within the list: they are the React keys, and a pick is told by name
   * alone.
   */
  repos: readonly ChildRepo[];
  picked: string;
  /**
   * Also called for the chip that is already pressed, with the same name again.
   */
  onPick(name: string): void;
}

/** Picks one of the repositories in a folder that is none itself. */
export function RepoStrip({ repos, picked, onPick }: RepoStripProps) {
  const [open, setOpen] = useState(false);
  const [filter, setFilter] = useState("");
  const { shown, more } = chipsOf(repos, picked);
  // "  Web " becomes "web", so case and outer spaces don't matter. An empty filter lets everything
  // through, as each name includes the empty string.
  const wanted = filter.trim().toLowerCase();
  const passing = more.filter((repo) => repo.name.toLowerCase().includes(wanted));

  return (
    <div className="ruled across repo-strip" role="group" aria-label="Repositories in this folder">
      {shown.map((repo) => (
        <button
          key={repo.name}
          type="button"
          className="lifts stack repo-chip"
          aria-pressed={repo.name === picked}
          title={repo.name}
          onClick={() => onPick(repo.name)}
        >
          <b className="cut">{repo.name}</b>
          <Branch repo={repo} />
        </button>
      ))}
      {more.length > 0 && (
        <span className="pop-anchor">
          <QuietButton
            aria-haspopup="dialog"
            aria-expanded={open}
            onClick={() => {
              // Closing by Escape-like ways or by a pick leaves the text in place, so it is
              // cleared here, before the popup can show again with an old filter.
              setFilter("");
              setOpen(!open);
            }}
          >
            +{more.length} more <Caret />
          </QuietButton>
          {open && (
            <Popup label="More repositories" className="end repos-more" onClose={() => setOpen(false)}>
              <div onKeyDown={(event) => event.key.startsWith("Arrow") && moveFocus(event, "input, .menu-item")}>
                <Field
                  ref={withKeyboard}
                  placeholder="Filter repositories"
                  aria-label="Filter repositories"
                  value={filter}
                  onChange={setFilter}
                />
                {passing.map((repo) => (
                  <button
                    key={repo.name}
                    type="button"
                    className="menu-item way"
                    onClick={() => {
                      // The popup is closed here, as a pick does not close it by itself.
                      setOpen(false);
                      onPick(repo.name);
                    }}
                  >
                    <b className="cut">{repo.name}</b>
                    <Branch repo={repo} />
                  </button>
                ))}
                {passing.length === 0 && <p className="note">No repository matches</p>}
              </div>
            </Popup>
          )}
        </span>
      )}
    </div>
  );
}
