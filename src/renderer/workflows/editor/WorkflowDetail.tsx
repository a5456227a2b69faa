/*
 * Shows one workflow entry beside the list: its facts, what can be done with it, and its steps on
 * a canvas. An entry whose file gave no workflow gets its problems listed instead. Renaming,
 * copying and deleting run through one helper that reports a failure to the parent, or asks the
 * parent to reload after success. The delete question takes the place of the action buttons while
 * it is open, and the request behind it goes through that same helper. Editing is handed to the
 * parent's builder callback, and the default is written to the preferences without passing through
 * the helper.
 */
import { useState } from "react";
import { errText } from "../../../bridge/errors";
import { counted } from "../../../shared/words";
import type { WorkflowDef } from "../../../shared/workflows/definition";
import type { WorkflowEntry } from "../../../shared/workflows/entries";
import { withDefault } from "../../../shared/workflows/prefs";
import type { Run } from "../../../shared/workflows/run";
import { changeWorkflows } from "../../state/preferences";
import { folderName } from "../../state/projects";
import { runsThisWeek } from "../../state/runs/runStats";
import { Button, DangerButton, MainButton, Wrong } from "../../ui/Controls";
import { Caret } from "../../ui/Icons";
import { withKeyboard } from "../../ui/keyboard";
import { PathText } from "../../ui/PathText";
import { MenuButton } from "../../ui/Popup";
import { qm } from "../../ui/qm";
import { FlowCanvas } from "../flow/FlowCanvas";
import { History } from "./History";
import { NameEdit } from "./NameEdit";
import { goneSkills, type OpenBuilder, SCOPE_LABEL } from "./scopes";

interface WorkflowDetailProps {
  entry: WorkflowEntry;
  /**
   * Undefined while no project is open; the builder, the default and the copy to a project all
   * need it.
   */
  folder: string | undefined;
  isDefault: boolean;
  /**
   * Runs of other workflows are in here too; they are filtered by id below.
   */
  runs: readonly Run[];
  /** The builder is on its way. */
  starting: boolean;
  onBuilder: OpenBuilder;
  /**
   * Called after a request succeeded, and awaited, so a caller that waits for the request also
   * waits for the reload.
   */
  onChanged(): Promise<unknown>;
  onError(sentence: string): void;
}

/**
 * Splits on whether the entry has a workflow. The part with state and handlers is a component of
 * its own, so its hook is not called conditionally and it can count on a workflow being there.
 */
export function WorkflowDetail(props: WorkflowDetailProps) {
  const { entry } = props;
  const { id, file, problems = [], workflow } = entry;
  if (workflow) return <Workflow {...props} workflow={workflow} />;
  return (
    <div className="stack facts-column">
      <h3>
        {id}.json <span className="tag">Has problems</span>
      </h3>
      <p>This file cannot be used until these are fixed:</p>
      <ul aria-label="Problems" className="problems">
        {problems.map((problem) => (
          <li key={problem}>{problem}</li>
        ))}
      </ul>
      {file && (
        <code>
          <PathText path={file} />
        </code>
      )}
    </div>
  );
}

function Workflow(props: WorkflowDetailProps & { workflow: WorkflowDef }) {
  const { entry, workflow, folder, isDefault, runs, onChanged, onError } = props;
  const { id, scope, file, overrides, skills } = entry;
  const [deleting, setDeleting] = useState(false);
  // Stays undefined without a folder, which drops "for …" from the default tag and turns the copy
  // label into "Copy to a project".
  const here = folder && folderName(folder);
  const gone = goneSkills(entry);
  const them = gone.length === 1 ? "it" : "them";
  // Matched by id alone, so runs count whichever scope the workflow was kept in. A run with no
  // workflow never matches, because an entry has an id.
  const recent = runsThisWeek(
    runs.filter((run) => run.workflow?.id === id),
    Date.now(),
  ).length;

  /** Whatever came of it shows in the list or over it. */
  const act = async (request: () => Promise<unknown>) => {
    // Only the request is inside the try. After a failure the code below is skipped, so an open
    // delete question stays open for another attempt and nothing is reloaded.
    try {
      await request();
    } catch (failure) {
      onError(errText(failure));
      // Thrown again after it is reported, so that a caller holding the promise, such as the name
      // field, can tell that the request failed.
      throw failure;
    }
    setDeleting(false);
    // Last, because a reload may take this entry off the list and this component with it.
    await onChanged();
  };
  // For buttons that don't wait for the outcome. The failure has already gone to onError, so the
  // empty catch only keeps the promise from being reported as unhandled.
  const doing = (request: () => Promise<unknown>) => void act(request).catch(() => {});
  return (
    <>
      <div className="stack facts-column">
        <header>
          <NameEdit name={workflow.name} onSave={(name) => act(() => qm.workflows.rename(folder, id, scope, name))} />
          <span className="tag">{SCOPE_LABEL[scope]}</span>
          {isDefault && <span className="tag">Default{here && ` for ${here}`}</span>}
        </header>
        {workflow.when && <p>When: {workflow.when}</p>}
        <p className="faint">{recent === 0 ? "No runs this week." : `${counted(recent, "run")} this week.`}</p>
        {overrides && (
          <p className="note">
            This one is used instead of the {overrides === "built-in" ? "built-in Standard" : "one kept for everything"}{" "}
            with the same id.
          </p>
        )}
        {gone.length > 0 && (
          <Wrong>
            <b>
              {gone.length === 1
                ? "1 skill this workflow names is not in the library:"
                : `${gone.length} skills this workflow names are not in the library:`}
            </b>{" "}
            {gone.join(", ")}. Agents are told to skip {them}. Fix the file, or add the skill in the Library.
          </Wrong>
        )}
        {file && (
          <code className="file" title="Right-click to reveal this file" data-reveal={file}>
            <PathText path={file} />
          </code>
        )}
        {deleting ? (
          <Delete
            folder={folder}
            entry={entry}
            name={workflow.name}
            onDelete={doing}
            onCancel={() => setDeleting(false)}
          />
        ) : (
          <Actions {...props} here={here} onAct={doing} onDelete={() => setDeleting(true)} />
        )}
        {scope !== "built-in" && <History folder={folder} id={id} />}
      </div>
      <FlowCanvas steps={workflow.steps} skillStates={skills} />
    </>
  );
}

/**
 * Takes over the detail's props and adds what the parent has worked out. onAct gets a function
 * rather than a promise, so the request starts inside the helper that handles its failure.
 */
interface ActionsProps extends WorkflowDetailProps {
  workflow: WorkflowDef;
  here: string | undefined;
  onAct(request: () => Promise<unknown>): void;
  onDelete(): void;
}

/**
 * The buttons for a workflow that could be read. Without a folder, editing and copying to a
 * project are disabled and the default button is absent, while copying for everything and deleting
 * stay possible. Delete here sends no request; it only opens the question.
 */
function Actions({
  entry: { id, scope },
  workflow,
  folder,
  here,
  isDefault,
  starting,
  onBuilder,
  onAct,
  onDelete,
}: ActionsProps) {
  return (
    <div className="choices">
      <MainButton
        disabled={!folder || starting}
        title={folder ? "Open the builder on this workflow" : "Open a project first"}
        onClick={() => void onBuilder(undefined, { id, scope, name: workflow.name })}
      >
        Edit with the builder
      </MainButton>
      {folder && !isDefault && (
        <Button onClick={() => changeWorkflows((prefs) => withDefault(prefs, folder, id))}>
          Make default for {here}
        </Button>
      )}
      <MenuButton
        label="More"
        entries={[
          {
            label: `Copy to ${here ?? "a project"}`,
            disabled: !folder,
            // A copy is addressed by folder and id, with the target scope last; the scope of the
            // source is not sent.
            onPick: () => onAct(() => qm.workflows.duplicate(folder, id, "project")),
          },
          { label: "Copy for everything", onPick: () => onAct(() => qm.workflows.duplicate(folder, id, "global")) },
          { label: "Delete", bad: true, onPick: onDelete },
        ]}
      >
        More <Caret />
      </MenuButton>
    </div>
  );
}

interface DeleteProps {
  folder: string | undefined;
  entry: WorkflowEntry;
  name: string;
  onDelete(request: () => Promise<unknown>): void;
  onCancel(): void;
}

/** Without its file, Standard doesn't come back. */
function question({ id, scope }: WorkflowEntry, name: string): string {
  // The built-in case comes first, so the text about a file is used only for workflows of the
  // other scopes.
  if (scope === "built-in") {
    return `Delete ${name}? It is built in, so it will not come back. Copy it first if you may want it again.`;
  }
  // Empty for other ids: "review" in the project scope gives "Delete review.json? This cannot be
  // undone." and nothing more.
  const standard = id === "standard" ? " The built-in Standard goes with it, from every project and for good." : "";
  return `Delete ${id}.json? This cannot be undone.${standard}`;
}

/**
 * Asks before deleting, and hands the request on unstarted. A built-in entry is sent as "global",
 * since the request is made with either "project" or "global". Cancel holds the keyboard ref, not
 * the button that deletes.
 */
const Delete = ({ folder, entry, name, onDelete, onCancel }: DeleteProps) => (
  <div className="stack box delete-workflow" role="alertdialog" aria-label={`Delete ${name}`}>
    <p>{question(entry, name)}</p>
    <div className="choices">
      <DangerButton
        onClick={() =>
          onDelete(() => qm.workflows.remove(folder, entry.id, entry.scope === "project" ? "project" : "global"))
        }
      >
        Delete
      </DangerButton>
      <Button ref={withKeyboard} onClick={onCancel}>
        Cancel
      </Button>
    </div>
  </div>
);
