/*
 * Lists the kept looks with the system look on top, sets the selected one beside the one in force,
 * and lets the person switch, rename or delete. The versions come from the shared looks state and
 * aren't edited here: every action is a call, and the list follows when that state changes. Local
 * state holds just the pick, the open name form, the deletion waiting for a yes, and the note
 * about the last switch. From the pick and the versions, each render works out which look is shown
 * and passes it down.
 */
import { useState } from "react";
import type { LookVersion, Swatch } from "../../../shared/looks/state";
import { counted } from "../../../shared/words";
import { useChatModState } from "../../state/looks";
import { moveFocus } from "../../ui/arrowKeys";
import { Button, DangerButton, Field, MainButton, SmallButton } from "../../ui/Controls";
import { momentLabel } from "../../ui/days";
import { OutlineIcon } from "../../ui/Icons";
import { comesBack, withKeyboard } from "../../ui/keyboard";
import { qm } from "../../ui/qm";
import { run } from "../../ui/toasts";
import { Thumb } from "./Thumb";
import "./pane.css";

const SYSTEM = "system";
/** A kept look's number, or the window as it comes. */
type Which = typeof SYSTEM | number;

/**
 * Stands in wherever no version brings colours of its own, first of all for the system look.
 */
const SYSTEM_SWATCH: Swatch = { bg: "#12101a", panel: "#1a1726", accent: "#f2c230", paper: "#f6f6fa" };

/**
 * An empty name falls back to the number, as in "v3"; no version at all means the system look.
 */
const labelOf = (version?: LookVersion): string => (version ? version.name || `v${version.n}` : "system look");

/**
 * A time of 0 means that none was recorded, and mustn't be shown as a date.
 */
const when = (at: number): string => (at ? momentLabel(at) : "before versions were numbered");

/**
 * Counts in thousands, not 1024s: 999 gives "999 B", 1000 gives "1.0 kB" and 1530 gives "1.5 kB".
 */
const sizeOf = (bytes: number): string => (bytes < 1000 ? `${bytes} B` : `${(bytes / 1000).toFixed(1)} kB`);

interface OptionProps {
  /**
   * Missing for the system look, here and in the actions.
   */
  version?: LookVersion;
  inForce: boolean;
  selected: boolean;
  onPick(): void;
}

function Option({ version, inForce, selected, onPick }: OptionProps) {
  // A reason takes the place of the date, and an unknown author drops out together with the dot.
  const about = version
    ? [version.by, version.why || when(version.at)].filter(Boolean).join(" · ")
    : "No agent changes";
  // Only the selected row can be reached with Tab; the list around it moves the focus between rows
  // by key.
  return (
    <button
      type="button"
      role="option"
      aria-selected={selected}
      aria-current={selected || undefined}
      tabIndex={selected ? 0 : -1}
      className="list-row"
      onClick={onPick}
    >
      <Thumb swatch={version?.swatch ?? SYSTEM_SWATCH} />
      <span className="words">
        <span className="cut">
          <strong>{version ? labelOf(version) : "System look"}</strong>
          {version?.name && <em className="note"> v{version.n}</em>}
        </span>
        <small className="cut">{about}</small>
      </span>
      {inForce && <span className="pill">in force</span>}
    </button>
  );
}

/**
 * The date stands here even if there is a reason, which pushes it out of the list's row.
 */
function Facts({ version: { n, name, by, at, why, cssBytes, rules, widgets } }: { version: LookVersion }) {
  return (
    <dl className="facts">
      <dt>Version</dt>
      <dd>{[`v${n}`, name].filter(Boolean).join(" · ")}</dd>
      <dt>Written by</dt>
      <dd>
        {by || "not recorded"} · {when(at)}
      </dd>
      {why && (
        <>
          <dt>Why</dt>
          <dd>{why}</dd>
        </>
      )}
      <dt>Changes</dt>
      <dd className="look-changes">
        <span className="pill">CSS {sizeOf(cssBytes)}</span>
        <span className="pill">{counted(rules, "layout rule")}</span>
        <span className="pill">{counted(widgets, "widget")}</span>
      </dd>
    </dl>
  );
}

/** A new name for a version. Esc closes the form, and nothing around it. */
function Naming({ version, onClose }: { version: LookVersion; onClose(): void }) {
  // Read once, when the form mounts. The pane keys the form by version number, so another version
  // never starts with this one's text.
  const [name, setName] = useState(version.name);
  return (
    <form
      ref={withKeyboard}
      className="beside"
      onSubmit={(event) => {
        event.preventDefault();
        // The form closes without waiting for this call, and the old name stays in the list until
        // the shared state has the new one. An emptied field is sent as it is.
        void run(() => qm.chatModRename(version.n, name));
        onClose();
      }}
      onKeyDown={(event) => {
        if (event.key !== "Escape") return;
        event.preventDefault();
        event.stopPropagation();
        onClose();
      }}
    >
      <Field
        aria-label={`Name for v${version.n}`}
        placeholder={`v${version.n}`}
        maxLength={40}
        value={name}
        onChange={setName}
      />
      <button type="submit" className="btn">
        Save
      </button>
      <button type="button" className="btn quiet" onClick={onClose}>
        Cancel
      </button>
    </form>
  );
}

interface ActionsProps {
  version?: LookVersion;
  inForce: boolean;
  naming: boolean;
  /** It waits for a word whether it is meant. */
  deleting: boolean;
  /**
   * True puts the question, false takes it back.
   */
  onDeleting(deleting: boolean): void;
  onRename(): void;
  onSwitch(): void;
}

function Actions({ version, inForce, naming, deleting, onDeleting, onRename, onSwitch }: ActionsProps) {
  // The look in force is never offered for deletion. Should it come into force while the question
  // is open, say through the Undo below, the usual buttons return.
  if (version && deleting && !inForce)
    return (
      <div className="look-actions" role="group" aria-label="Delete">
        <span className="grow cut">Delete {labelOf(version)} for good?</span>
        <DangerButton
          onClick={() => {
            // The question closes first, so the usual buttons are back even if the removal fails.
            onDeleting(false);
            void run(() => qm.chatModRemove(version.n));
          }}
        >
          <OutlineIcon name="trash" size={14} /> Delete
        </DangerButton>
        <Button ref={withKeyboard} onClick={() => onDeleting(false)}>
          Keep it
        </Button>
      </div>
    );
  // The system look can only be switched to. The version in force can be renamed but not deleted,
  // and its main button is disabled and just says so.
  return (
    <div className="look-actions">
      <MainButton disabled={inForce} onClick={onSwitch}>
        <OutlineIcon name="tick" size={14} /> {inForce ? "In force" : `Switch to ${labelOf(version)}`}
      </MainButton>
      {version && !naming && (
        <Button ref={comesBack} onClick={onRename}>
          <OutlineIcon name="pen" size={14} /> Rename
        </Button>
      )}
      {version && !inForce && (
        <button ref={comesBack} type="button" className="btn danger soft" onClick={() => onDeleting(true)}>
          <OutlineIcon name="trash" size={14} /> Delete
        </button>
      )}
    </div>
  );
}

/** The looks that were kept, and the way from one to another. */
export function LooksPane() {
  const { draft, draftBy, versions } = useChatModState();
  const [picked, setPicked] = useState<Which>();
  const [naming, setNaming] = useState(false);
  // Holds which look is meant, not just that one is, so the question shows only beside that look.
  const [deleting, setDeleting] = useState<Which>();
  const [note, setNote] = useState<{ text: string; back: Which }>();

  // No active version means that the system look is in force.
  const active = versions.find((version) => version.active);
  // False before the first pick, and again once the picked version is deleted.
  const exists = picked === SYSTEM || versions.some(({ n }) => n === picked);
  // Without a valid pick, the first version not in force is shown, so there is something to
  // compare. With v3 in force and v2 and v1 after it, that is v2; if v3 is the only one, it is the
  // system look.
  const which = exists ? picked : (versions.find((version) => !version.active)?.n ?? SYSTEM);
  const version = versions.find(({ n }) => n === which);
  const inForce = version ? version.active : !active;

  // A name form or an open question belongs to the look it was opened for, so another pick closes
  // both.
  const pick = (to: Which) => {
    setPicked(to);
    setNaming(false);
    setDeleting(undefined);
  };
  const change = async (to: Which) => {
    // Both looks are those of the render in which the button was pressed, so the note still names
    // the one left behind after the state has moved on. From v2 to v3 it reads "Switched to v3. v2
    // is saved." and goes back to 2. The text takes the target from the shown version, so `to`
    // must be the look that is shown.
    const text = `Switched to ${version ? labelOf(version) : "the system look"}. ${active ? labelOf(active) : "The system look"} is saved.`;
    const back = active?.n ?? SYSTEM;
    // It stays the one that is looked at, now in force.
    setPicked(to);
    await run(async () => {
      // The note appears only if the call reports success; otherwise an earlier note stays, with
      // its own way back.
      if (await qm.chatModSwitch(to)) setNote({ text, back });
    });
  };

  return (
    <>
      <h3>Looks</h3>
      <p>
        Every look you keep is saved here under a number. Pick one to compare it with the look in force, and switch back
        to it any time: the look you leave is saved first.
      </p>
      {draft && (
        <p className="look-waits">
          A new look from {draftBy ?? "an agent"} is waiting for Keep or Undo. Switching drops it.
        </p>
      )}
      <div className="looks">
        <div
          className="stack look-list"
          role="listbox"
          aria-label="Kept looks"
          tabIndex={-1}
          onKeyDown={(event) => moveFocus(event, "[role=option]")}
        >
          <Option inForce={!active} selected={which === SYSTEM} onPick={() => pick(SYSTEM)} />
          {versions.map((one) => (
            <Option
              key={one.n}
              version={one}
              inForce={one.active}
              selected={which === one.n}
              onPick={() => pick(one.n)}
            />
          ))}
        </div>
        <div className="stack look-shown">
          <div className="halves look-pair">
            <figure className="shrinks">
              <figcaption className="note cut">In force · {active ? labelOf(active) : "system"}</figcaption>
              <Thumb swatch={active?.swatch ?? SYSTEM_SWATCH} big />
            </figure>
            <figure className="shrinks">
              <figcaption className="note cut">Selected · {version ? labelOf(version) : "system"}</figcaption>
              <Thumb swatch={version?.swatch ?? SYSTEM_SWATCH} big />
            </figure>
          </div>
          {!version && <p>The app as it comes: no colours, layout rules or widgets from an agent.</p>}
          {version && naming && <Naming key={version.n} version={version} onClose={() => setNaming(false)} />}
          {version && !naming && <Facts version={version} />}
          <Actions
            version={version}
            inForce={inForce}
            naming={naming}
            deleting={deleting === which}
            onDeleting={(asks) => setDeleting(asks ? which : undefined)}
            onRename={() => setNaming(true)}
            onSwitch={() => void change(which!)}
          />
        </div>
      </div>
      {note && (
        <p className="across look-note" role="status">
          <span className="grow">{note.text}</span>
          <SmallButton
            onClick={() => {
              // Removed first, so this Undo can't be pressed twice. It calls the switch directly
              // and not through change, so going back leaves no new note and the selection stays.
              setNote(undefined);
              void run(() => qm.chatModSwitch(note.back));
            }}
          >
            Undo
          </SmallButton>
        </p>
      )}
    </>
  );
}
