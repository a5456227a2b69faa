/*
 * Lists the workflows for the open folder next to the detail of the one shown. Entries are loaded
 * on mount and again on each workflow notice, while the folder, default and off switches come from
 * shared state and preferences. The shown entry is not stored: it is worked out on each render
 * from the picked key, so it survives reloads and falls back when its entry is gone. Starting the
 * builder goes through one shared attempt, whose busy flag and error reach both the top bar and
 * the detail. Switches write preferences directly and need no reload.
 */
import { type KeyboardEvent, useCallback, useEffect, useState } from "react";
import { errText } from "../../../bridge/errors";
import { counted } from "../../../shared/words";
import type { WorkflowEntry } from "../../../shared/workflows/entries";
import { allOffHere, defaultWorkflow, isOffHere, withAllOff, withOff } from "../../../shared/workflows/prefs";
import type { Run } from "../../../shared/workflows/run";
import { changeWorkflows, useSetting } from "../../state/preferences";
import { useFolder } from "../../state/projects";
import { MenuItem, SmallButton, SmallMainButton, Switch, TextField, Wrong } from "../../ui/Controls";
import { Caret } from "../../ui/Icons";
import { withKeyboard } from "../../ui/keyboard";
import { List, Row } from "../../ui/List";
import { oneAtATime } from "../../ui/oneAtATime";
import { DropMenu } from "../../ui/Popup";
import { qm } from "../../ui/qm";
import { useAttempt } from "../../ui/useAttempt";
import { ImportMenu } from "./ImportMenu";
import { goneSkills, keyOf, type OpenBuilder, SCOPE_LABEL } from "./scopes";
import { WorkflowDetail } from "./WorkflowDetail";
import "./editor.css";

const NEW = (
  <>
    + New workflow <Caret />
  </>
);

interface WorkflowListProps {
  runs: readonly Run[];
  /** The key of the one to show first. */
  initial?: string;
  onBuilder: OpenBuilder;
}

/** The workflows that the open project can use. */
export function WorkflowList({ runs, initial, onBuilder }: WorkflowListProps) {
  // Turns a null folder into undefined, the form that the components below declare.
  const folder = useFolder() ?? undefined;
  const prefs = useSetting("workflows");
  // Undefined until the first answer, which is how "Loading…" is told apart from an empty list.
  const [entries, setEntries] = useState<readonly WorkflowEntry[]>();
  // A key of scope and id. The initial value is read only on mount, so a later change of the prop
  // has no effect unless the component is mounted anew.
  const [picked, setPicked] = useState(initial);
  const { busy: starting, error, setError, attempt } = useAttempt();
  /** Why the list didn't come; it does as soon as that is over. */
  const [unread, setUnread] = useState("");

  // Handles its own failure and does not reject, so callers may drop its promise. It changes with
  // the folder, which also makes the effect below run again.
  const load = useCallback(async () => {
    try {
      const next = await qm.workflows.definitions(folder);
      // Agents report all the time, which mostly changes nothing here.
      setEntries((now) => (JSON.stringify(now) === JSON.stringify(next) ? now : next));
      // Also needed when the entries came back unchanged, since the failure may have been in
      // between.
      setUnread("");
    } catch (failure) {
      // The entries from the last good answer stay on screen, with this sentence above the detail.
      setUnread(errText(failure));
    }
  }, [folder]);
  // Loads once and then listens. The returned function ends the listening on unmount or when the
  // folder changes, so notices don't go on loading the old folder.
  useEffect(() => {
    void load();
    return qm.onWorkflows(oneAtATime(load));
  }, [load]);

  // Both the top bar and the detail start the builder through this, so a start from one disables
  // the buttons of the other.
  const start: OpenBuilder = (first, editing) => attempt(() => onBuilder(first, editing));
  const defaultId = defaultWorkflow(prefs, folder);
  // Three choices in order: the picked key, then the default if its file could be read, then the
  // first entry. After the picked "project:a" is deleted, no key matches and the default shows. An
  // empty list leaves this undefined.
  const shown =
    entries?.find((entry) => keyOf(entry) === picked) ??
    entries?.find(({ id, workflow }) => workflow && id === defaultId) ??
    entries?.[0];
  return (
    <div className="tall workflow-list">
      <div className="room-side">
        <TopBar
          folder={folder}
          starting={starting}
          onStart={(first) => void start(first)}
          onImported={(entry) => {
            // The new entry is not in the list yet, so until the reload brings it the fallback
            // above decides what shows.
            setPicked(keyOf(entry));
            void load();
          }}
        />
        {folder && <Workspace folder={folder} off={allOffHere(prefs, folder)} />}
        <List label="Workflow list">
          {entries?.map((entry) => (
            <Entry
              key={keyOf(entry)}
              entry={entry}
              folder={folder}
              shown={entry === shown}
              isDefault={entry.id === defaultId}
              onPick={() => setPicked(keyOf(entry))}
            />
          ))}
        </List>
      </div>
      <div className="grow workflow-detail">
        <Wrong>{error || unread}</Wrong>
        {shown ? (
          <WorkflowDetail
            key={keyOf(shown)}
            entry={shown}
            folder={folder}
            isDefault={shown.id === defaultId}
            runs={runs}
            starting={starting}
            onBuilder={start}
            onChanged={() => {
              // The request worked, so the sentence of an earlier failure goes before the reload.
              setError("");
              return load();
            }}
            onError={setError}
          />
        ) : (
          <p className="faint">{entries ? "There are no workflows. Press New workflow to make one." : "Loading…"}</p>
        )}
      </div>
    </div>
  );
}

/**
 * onStart without words opens an empty builder; with words they become the first thing said to it.
 */
interface TopBarProps {
  folder: string | undefined;
  starting: boolean;
  onStart(first?: string): void;
  onImported(entry: WorkflowEntry): void;
}

/**
 * Has two forms: the bar with the menu and the import button, and a text field for describing a
 * workflow. The text is kept here rather than in the field, so it outlasts a switch between the
 * two.
 */
function TopBar({ folder, starting, onStart, onImported }: TopBarProps) {
  const [describing, setDescribing] = useState(false);
  const [text, setText] = useState("");
  const [importing, setImporting] = useState(false);
  // Trimmed once for both the Enter key and the Start button, so a text of blanks alone can't
  // start anything.
  const words = text.trim();
  // Enter starts and Escape goes back to the bar. Enter with blank text, or during a start,
  // reaches the last branch and returns, so the key is left to the field like any other.
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.key === "Enter" && words && !starting) onStart(words);
    else if (event.key === "Escape") setDescribing(false);
    else return;
    // Only for the keys handled above: it keeps Enter from adding a line, and both keys from
    // handlers further up.
    event.preventDefault();
    event.stopPropagation();
  };
  if (describing) {
    return (
      <div className="top-bar describe">
        <TextField
          ref={withKeyboard}
          rows={3}
          aria-label="Describe a workflow"
          placeholder="Describe a workflow to the builder, e.g. every change to billing needs a security review and a second approval"
          disabled={!folder || starting}
          value={text}
          onChange={setText}
          onKeyDown={onKeyDown}
        />
        <SmallMainButton disabled={!folder || starting || !words} onClick={() => onStart(words)}>
          {starting ? "Starting…" : "Start"}
        </SmallMainButton>
        <SmallButton
          disabled={starting}
          onClick={() => {
            // Unlike Escape, which leaves the text for next time, Cancel also empties it.
            setDescribing(false);
            setText("");
          }}
        >
          Cancel
        </SmallButton>
      </div>
    );
  }
  return (
    <div className="top-bar">
      {folder && !starting ? (
        <DropMenu label="New workflow" className="btn small primary" button={NEW}>
          {(close) => (
            <>
              <NewEntry
                label="Describe it to the builder…"
                about="Say what you want; the builder drafts it"
                onPick={() => {
                  // The menu is closed first, because the next line replaces the bar that holds
                  // it.
                  close();
                  setDescribing(true);
                }}
              />
              <NewEntry
                label="Blank workflow"
                about="Open the builder with nothing in it"
                onPick={() => {
                  close();
                  // Called with no argument, so the builder gets no first words.
                  onStart();
                }}
              />
            </>
          )}
        </DropMenu>
      ) : (
        <SmallMainButton disabled title={folder ? undefined : "Open a project to build a workflow"}>
          {starting ? "Starting…" : NEW}
        </SmallMainButton>
      )}
      <span className="pop-anchor">
        <SmallButton aria-expanded={importing} onClick={() => setImporting(!importing)}>
          Import…
        </SmallButton>
        {importing && (
          <ImportMenu
            folder={folder}
            onImported={(entry) => {
              // Closes the import menu before the parent picks the new entry and reloads.
              setImporting(false);
              onImported(entry);
            }}
            onClose={() => setImporting(false)}
          />
        )}
      </span>
    </div>
  );
}

const NewEntry = ({ label, about, onPick }: { label: string; about: string; onPick(): void }) => (
  <MenuItem className="menu-item kind" onClick={onPick}>
    <span>
      <strong>{label}</strong>
      <small>{about}</small>
    </span>
  </MenuItem>
);

/**
 * The preference stores "off" while the switch shows "on", so the value is turned around both
 * ways: switching on passes false to withAllOff.
 */
const Workspace = ({ folder, off }: { folder: string; off: boolean }) => (
  <div className="ruled across workspace-switch">
    <span>
      <strong className="medium own-line">Workflows in this workspace</strong>
      <small>{off ? "Off here · agents work freely" : "On for agents here"}</small>
    </span>
    <Switch
      label="Workflows in this workspace"
      on={!off}
      onChange={(on) => changeWorkflows((prefs) => withAllOff(prefs, folder, !on))}
    />
  </div>
);

interface EntryProps {
  entry: WorkflowEntry;
  folder: string | undefined;
  shown: boolean;
  isDefault: boolean;
  onPick(): void;
}

/**
 * One row with its own switch. The switch needs a folder to store the choice under and a workflow
 * that could be read, so a broken entry can be opened but not switched.
 */
function Entry({ entry, folder, shown, isDefault, onPick }: EntryProps) {
  const { id, scope, workflow } = entry;
  const prefs = useSetting("workflows");
  const off = isOffHere(prefs, folder, id);
  // Kept apart from the row's own state: it disables the switch, changes the hint and leaves out
  // the "Disabled here" tag, which would otherwise repeat on the rows.
  const allOff = allOffHere(prefs, folder);
  const warnings = goneSkills(entry).length;
  // Parts that don't apply are false or undefined and are filtered out before joining. A built-in
  // default with no missing skills reads "Built in · default"; a broken file reads just "Has
  // problems" unless it has warnings.
  const about = [
    workflow ? SCOPE_LABEL[scope] : "Has problems",
    workflow && isDefault && "default",
    warnings > 0 && counted(warnings, "warning"),
  ];
  // A file that could not be read has no name to show, so its id stands in, as in "review.json".
  const name = workflow?.name ?? `${id}.json`;
  return (
    <div className={`across workflow-row ${off ? "is-off" : ""}`}>
      <Row
        name={name}
        about={about.filter(Boolean).join(" · ")}
        open={shown}
        onOpen={onPick}
        end={off && !allOff && <span className="tag">Disabled here</span>}
      />
      {folder && workflow && (
        <span data-hint={allOff ? "All workflows are off in this workspace" : `${name} for agents in this workspace`}>
          <Switch
            label={`${name} in this workspace`}
            on={!off}
            disabled={allOff}
            onChange={(on) => changeWorkflows((prefs) => withOff(prefs, folder, id, !on))}
          />
        </span>
      )}
    </div>
  );
}
