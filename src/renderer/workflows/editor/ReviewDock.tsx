/*
 * Draws a strip of buttons under a draft, each opening a panel above it: what differs from the
 * saved workflow, where the run waits for the person, what to note before saving, and past saves.
 * One state value names the open panel, so opening one closes another. The counts on the buttons
 * and the preview rows are worked out by the caller and passed in; the panels read the rest from
 * `view`. Nothing here changes the draft.
 */
import { type ReactNode, useRef, useState } from "react";
import { showUnseen } from "../../../shared/unseen";
import { counted } from "../../../shared/words";
import { stepName } from "../../../shared/workflows/definition";
import type { DraftView } from "../../../shared/workflows/drafts";
import { QuietButton } from "../../ui/Controls";
import { useDismiss } from "../../ui/popups";
import { KIND_LABEL } from "../flow/stepWords";
import { askRows, type PreviewRow, type ReviewCounts, stopsLine } from "./askPreview";
import { History } from "./History";
import { SkillChips } from "./SkillChips";

interface ReviewDockProps {
  view: DraftView;
  folder: string | undefined;
  rows: readonly PreviewRow[];
  counts: ReviewCounts;
}

type Panel = "changes" | "asks" | "notes" | "history";

/** What to look at before a draft is saved, along its lower edge. */
export function ReviewDock({ view, folder, rows, counts }: ReviewDockProps) {
  // Undefined while no panel is open.
  const [open, setOpen] = useState<Panel>();
  const dock = useRef<HTMLDivElement>(null);
  // The ref spans the strip as well as the panel, and dismissing closes whichever panel is open.
  useDismiss(dock, open !== undefined, () => setOpen(undefined));
  const { changes, notes, stops } = counts;

  // Pressing the button of the open panel closes it. Without a `count` no tag is drawn, as for
  // History; a count of 0 is drawn but not lit, so `lit` marks only something there is to look at.
  const button = (panel: Panel, label: string, count?: number, lit = false) => (
    <QuietButton aria-expanded={open === panel} onClick={() => setOpen(open === panel ? undefined : panel)}>
      {label} {count !== undefined && <span className={`tag ${lit && count > 0 ? "lit" : ""}`}>{count}</span>}
    </QuietButton>
  );
  return (
    <div ref={dock} className="review-dock">
      {open === "changes" && <Changes view={view} count={changes} />}
      {open === "asks" && <Asks rows={rows} />}
      {open === "notes" && <Notes view={view} count={notes} />}
      {open === "history" && (
        <DockPanel title="History" about="saved through the builder">
          <History folder={folder} id={view.workflow.id} empty="Nothing saved through the builder yet." />
        </DockPanel>
      )}
      <div className="across strip" role="group" aria-label="Review of the workflow">
        <span className="faint">Review</span>
        {button("changes", "Changes", changes, true)}
        {button("asks", "Asks you", stops)}
        {button("notes", "Notes", notes, true)}
        {view.saved && button("history", "History")}
        <span className="cut summary">{summary(view, changes)}</span>
      </div>
    </div>
  );
}

/**
 * The order of the cases matters: a new draft is reported as new before its differences are
 * considered, and only a draft that differs from a saved one gets the count.
 */
function summary({ diff, saved, workflow }: DraftView, changes: number): ReactNode {
  if (diff.isNew) return "New workflow, not saved.";
  if (diff.same) return "Nothing differs from the saved one.";
  // The words "over" and the name appear only where waysOf in Proposal offers Replace. For a
  // built-in workflow the line ends at "to save".
  const over = saved && saved.scope !== "built-in" ? ` over ${workflow.name}` : "";
  return (
    <>
      <b>{counted(changes, "change")}</b> to save{over}.
    </>
  );
}

/**
 * The frame that the four panels share. "Asks you" doubles as the key for a clearer spoken label,
 * so rewording that title means changing the comparison too.
 */
const DockPanel = ({ title, about, children }: { title: string; about: string; children: ReactNode }) => (
  <section className="panel" aria-label={title === "Asks you" ? "What asks you" : title}>
    <h4>
      {title} <span className="faint">{about}</span>
    </h4>
    {children}
  </section>
);

/**
 * For a new draft the list of differences is left out, since there is nothing to compare with; the
 * heading says so, and the `when` line is shown if there is one. For an unchanged draft a single
 * sentence stands in for the list.
 */
function Changes({ view, count }: { view: DraftView; count: number }) {
  const { diff, workflow } = view;
  const about = diff.isNew ? "a new workflow" : diff.same ? "none" : String(count);
  // Looks the step up in the draft by id and gives an empty string if it isn't there. A step that
  // runs "npm test" with the gate "pass" gets its kind's label, then "runs: npm test", then "must
  // pass". Removed steps can't use this, as the draft no longer holds them; their kind comes from
  // the diff.
  const detailOf = (id: string) => {
    const step = workflow.steps.find((one) => one.id === id);
    const runs = step?.run ? ` · runs: ${showUnseen(step.run)}` : "";
    return step ? ` · ${KIND_LABEL[step.kind]}${runs}${step.gate === "pass" ? " · must pass" : ""}` : "";
  };
  return (
    <DockPanel title="Changes" about={about}>
      {workflow.when && <p className="muted">When: {workflow.when}</p>}
      {diff.same && <p>Nothing differs from the saved one.</p>}
      {!diff.isNew && !diff.same && (
        <ul aria-label="What changes" className="what-changes">
          {diff.name && (
            <li>
              ~ Name: {diff.name.from} → {diff.name.to}
            </li>
          )}
          {diff.when && <li>~ When it fits is reworded</li>}
          {diff.added.map(({ id, name, after }) => (
            <li key={`+${id}`} className="added">
              + <b>{name}</b>
              {detailOf(id)}
              {after && ` (after ${after})`}
            </li>
          ))}
          {diff.changed.map(({ id, name, fields }) => (
            <li key={`~${id}`}>
              ~ <b>{name}</b> · {showUnseen(fields.join(" · "))}
            </li>
          ))}
          {diff.removed.map(({ id, name, kind }) => (
            <li key={`-${id}`} className="removed">
              − <b>{name}</b> · {KIND_LABEL[kind]}
            </li>
          ))}
          {diff.reordered && <li>~ The steps are in a different order</li>}
          {diff.unchanged.length > 0 && (
            <li className="faint">
              {counted(diff.unchanged.length, "step")} unchanged: {diff.unchanged.join(", ")}
            </li>
          )}
        </ul>
      )}
    </DockPanel>
  );
}

function Asks({ rows }: { rows: readonly PreviewRow[] }) {
  // Narrows the preview to the rows to list here, while the heading's line is worked out from the
  // full set. With none left, one line says that nothing waits.
  const asks = askRows(rows);
  return (
    <DockPanel title="Asks you" about={stopsLine(rows)}>
      <ul aria-label="Preview of the workflow">
        {asks.length === 0 && <li>Nothing waits for you.</li>}
        {asks.map(({ id, label, says }) => (
          <li key={id}>
            <b>{label}</b> {says}
          </li>
        ))}
      </ul>
    </DockPanel>
  );
}

/**
 * Takes `count` from the caller instead of counting its own sections, so a new kind of note must
 * be counted there as well, or the panel would say there is nothing to look at and show the note
 * below.
 */
function Notes({ view, count }: { view: DraftView; count: number }) {
  const { skills, commands, workflow, stale, saved, diff } = view;
  // Only skills in the state "granted" are noted; those in other states pass without a word here.
  const granted = Object.keys(skills).filter((id) => skills[id] === "granted");
  const them = granted.length === 1 ? "it" : "them";
  // Steps that use at least one of the granted skills. If there is exactly one, the sentence names
  // it; otherwise it speaks of the steps in general.
  const naming = workflow.steps.filter((step) => step.skills?.some((id) => granted.includes(id)));
  // The bracket appears only if some command is known. Of 3 commands with 1 known, 2 are fresh and
  // it says "2 new"; with all 3 known it says "none is new"; with none known it is left out.
  const fresh = commands.filter(({ known }) => !known).length;
  return (
    <DockPanel title="Notes" about={count === 0 ? "none" : counted(count, "note")}>
      {count === 0 && <p>Nothing to look at before saving.</p>}
      {stale && <p>The saved workflow has changed since this was proposed.</p>}
      {granted.length > 0 && (
        <div role="note" aria-label="Skills not in the playbook">
          {saved && !diff.same && <SkillChips ids={granted} states={skills} />}
          <p>
            <b>
              {granted.length === 1
                ? "1 skill is not enabled for this project."
                : `${granted.length} skills are not enabled for this project.`}
            </b>{" "}
            {naming.length === 1 ? `The ${stepName(naming[0]!)} step lets` : "The steps that name them let"} agents read{" "}
            {them} while the task runs. To use {them} in every task, add {them} to the project's playbook in the
            Library.
          </p>
        </div>
      )}
      {commands.length > 0 && (
        <div role="note" aria-label="Commands">
          <p>
            <b>{counted(commands.length, "command")} would run on your computer</b>, in the agent's worktree, once this
            is saved
            {fresh < commands.length && ` (${fresh === 0 ? "none is new" : `${fresh} new`})`}:
          </p>
          {commands.map(({ text, known }) => (
            <p key={text}>
              <code>{showUnseen(text)}</code>
              {known && " · approved before"}
            </p>
          ))}
          <p className="faint">
            Saving approves exactly these commands for this version of the file. Any later edit asks again.
          </p>
        </div>
      )}
    </DockPanel>
  );
}
