/*
 * Puts a builder's draft on screen: its name, status and save buttons go through a portal into the
 * `bar` element, while the step editor and the review dock stay in place. The draft comes in as
 * `view`, and what editing it returns goes back up through `onView`, so the parent holds the
 * current one. Saving and editing both send `view.at` along with the draft's agent and folder. A
 * press on a save button is first kept in state and sent by an effect, which lets an edit that is
 * still being checked finish first.
 */
import { useEffect, useMemo, useState } from "react";
import { createPortal } from "react-dom";
import { errText } from "../../../bridge/errors";
import type { DraftView, SaveWay } from "../../../shared/workflows/drafts";
import type { WorkflowEntry } from "../../../shared/workflows/entries";
import { folderName } from "../../state/projects";
import { QuietButton, Wrong } from "../../ui/Controls";
import { qm } from "../../ui/qm";
import { useAttempt } from "../../ui/useAttempt";
import { previewOf, reviewSummary } from "./askPreview";
import { NameEdit } from "./NameEdit";
import { ReviewDock } from "./ReviewDock";
import { StepEditor } from "./StepEditor";

interface ProposalProps {
  /** The builder's one bar, which takes the draft's name and its buttons. */
  bar: Element;
  /** Stands before the name. */
  lead?: string;
  /** What came of the builder's work. */
  status: string;
  agentId: string;
  folder: string | undefined;
  view: DraftView;
  onSaved(entry: WorkflowEntry): void;
  /** The draft as it is now; without one it is gone. */
  onView(view?: DraftView): void;
}

interface Way {
  how: SaveWay;
  label: string;
  /** Nothing can be saved that way now. */
  why?: string;
}

/**
 * Over a saved workflow that isn't built-in, the draft may replace it or become a copy; in other
 * cases the choice is between the project and everything. The order matters, because the first way
 * is drawn as the primary button. With no folder the project way is still listed, but its `why`
 * disables it and becomes its tooltip.
 */
function waysOf({ saved }: DraftView, folder: string | undefined): Way[] {
  if (saved && saved.scope !== "built-in") {
    const place = saved.scope === "global" ? "for everything" : "in project";
    return [
      { how: "replace", label: `Replace ${place}` },
      { how: "copy", label: "Save as new" },
    ];
  }
  const here = folder ? folderName(folder) : "a project";
  return [
    { how: "project", label: `Save to ${here}`, why: folder ? undefined : "Open a project first" },
    { how: "global", label: "Save for everything" },
  ];
}

/**
 * Without `saved` there is nothing to replace. A built-in one gets its own words, just as waysOf
 * treats it apart and offers no Replace for it.
 */
function placeOf({ saved }: DraftView): string {
  if (!saved) return "new · not saved";
  if (saved.scope === "built-in") return "replaces the built-in Standard";
  return `replaces ${saved.scope === "global" ? "the one kept for everything" : "the one in this project"}`;
}

/** The builder's draft: what it is, its steps to change, and the only buttons that save it. */
export function Proposal({ bar, lead, status, agentId, folder, view, onSaved, onView }: ProposalProps) {
  const { workflow, stale, at } = view;
  const { busy, error, setError, attempt } = useAttempt();
  // Set by StepEditor through `onWaits`. Both values block renaming, but "mend" also turns the
  // save buttons off, while "check" leaves them on and makes a press wait.
  const [waits, setWaits] = useState<"check" | "mend">();
  // The way of saving that was pressed and not yet sent.
  const [pressed, setPressed] = useState<SaveWay>();
  const rows = useMemo(() => previewOf(workflow), [workflow]);
  const counts = useMemo(() => reviewSummary(view, rows), [view, rows]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: who presses right behind a change means the draft with it
  useEffect(() => {
    // During a check the press stays in state; the effect runs again when `waits` changes and
    // decides then.
    if (!pressed || waits === "check") return;
    // Cleared before the call, so one press sends one save at most. If the check ended in "mend",
    // the press is dropped here and nothing is saved.
    setPressed(undefined);
    if (!waits) void attempt(async () => onSaved(await qm.workflows.saveProposal(agentId, folder, pressed, at)));
  }, [pressed, waits]);
  const rename = async (name: string) => {
    setError("");
    try {
      // Sends the whole workflow with just the name swapped, and passes on the view that comes
      // back.
      onView(await qm.workflows.editProposal(agentId, folder, { ...workflow, name }, at));
    } catch (failure) {
      setError(errText(failure));
      // Thrown on after it is shown, because NameEdit keeps its form open only if this promise
      // rejects.
      throw failure;
    }
  };
  // The empty `onView()` reports the draft as gone, and is reached only once discarding has
  // succeeded.
  const discard = () => attempt(() => qm.workflows.discardProposal(agentId).then(() => onView()));
  return (
    <div className="grow stack proposal">
      {createPortal(
        <>
          <NameEdit name={workflow.name} lead={lead} disabled={busy || !!waits} onSave={rename} />
          <span className="tag">Draft</span>
          <span className="faint cut-whole">
            {status} · {placeOf(view)}
          </span>
          <span className="at-end choices">
            {waysOf(view, folder).map(({ how, label, why }, i) => (
              <button
                key={how}
                type="button"
                className={`btn small ${i === 0 ? "primary" : ""}`}
                disabled={busy || stale || waits === "mend" || why !== undefined}
                title={why}
                onClick={() => setPressed(how)}
              >
                {label}
              </button>
            ))}
            <QuietButton disabled={busy} onClick={() => void discard()}>
              Discard draft
            </QuietButton>
          </span>
        </>,
        bar,
      )}
      {stale && (
        <Wrong>
          The saved workflow changed after this was proposed. Ask the builder to look at it again; saving is off until
          it does.
        </Wrong>
      )}
      <Wrong>{error}</Wrong>
      <StepEditor {...{ agentId, folder, view, onView }} marks={counts.marks} onWaits={setWaits} />
      <ReviewDock view={view} folder={folder} rows={rows} counts={counts} />
    </div>
  );
}
