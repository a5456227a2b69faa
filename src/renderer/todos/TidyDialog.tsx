/*
 * Leads one tidy of a board through a single state: working while titles are read, preview,
 * applying, then done or error. The effect asks for the plan and follows its progress; apply sends
 * back the same plan that was previewed, and undo is offered once that has succeeded. Body picks
 * what to draw for the state, and Preview lays the plan out in four groups. Closing the dialog
 * during the read cancels it.
 */
import { type ReactNode, useEffect, useState } from "react";
import { errText } from "../../bridge/errors";
import { grouped } from "../../shared/amounts";
import { baseName } from "../../shared/paths";
import type { TidyPlan, TidyResult } from "../../shared/todos/cleanup";
import { counted } from "../../shared/words";
import { Button, MainButton, Wrong } from "../ui/Controls";
import { DialogHead, Modal } from "../ui/Modal";
import { qm } from "../ui/qm";
import "./tidy.css";

/**
 * The most items a group lists. Of 8 items it shows 5 and then "and 3 more".
 */
const EXAMPLES = 5;

/**
 * Each step carries just the data it needs, so a plan can't be applied before it is there. The
 * plan stays through "applying" to keep the preview in view, and the result stays after an undo.
 */
type State =
  | { at: "working"; done: number; total: number }
  | { at: "preview" | "applying"; plan: TidyPlan }
  | { at: "done"; result: TidyResult; undone: boolean }
  | { at: "error"; message: string };

const START: State = { at: "working", done: 0, total: 0 };

/**
 * What was read doesn't count: a plan that read 300 titles and proposes nothing is empty.
 */
const isEmpty = ({ remove, nest, label, move }: TidyPlan) => [remove, nest, label, move].every(({ length }) => !length);

/** Shows what a small model would tidy on a project's board. Nothing changes before the person applies it. */
export function TidyDialog({ folder, onClose }: { folder: string; onClose(): void }) {
  const [state, setState] = useState<State>(START);
  // Shared by apply and undo. The error takes the place of the plan or result, so neither can be
  // tried again from there.
  const fail = (error: unknown) => setState({ at: "error", message: errText(error) });

  // One read for each folder. When the folder changes, the cleanup ends the old read before the
  // next begins.
  useEffect(() => {
    let closed = false;
    let reading = true;
    // Clears what an earlier folder left on show.
    setState(START);
    const deaf = qm.onTidyProgress(({ folder: of, done, total }) => {
      // Progress comes with its folder, and that of others is dropped. A late event must not throw
      // a finished preview back to "working" either.
      if (of === folder) setState((now) => (now.at === "working" ? { at: "working", done, total } : now));
    });
    // Success and failure both become a State first, so the last step runs in either case and
    // marks the read as over.
    qm.todos
      .tidyPlan(folder)
      .then<State, State>(
        (plan) => ({ at: "preview", plan }),
        (error) => ({ at: "error", message: errText(error) }),
      )
      .then((read) => {
        // Set even when the dialog has closed; only the drawing is skipped then, or the answer for
        // an old folder would replace the state of the new one.
        reading = false;
        if (!closed) setState(read);
      });
    // Cancels only a read that still runs. Its failure is swallowed because no dialog is left to
    // show it.
    return () => {
      closed = true;
      deaf();
      if (reading) void qm.todos.tidyCancel(folder).catch(() => {});
    };
  }, [folder]);

  const apply = (plan: TidyPlan) => {
    setState({ at: "applying", plan });
    qm.todos.tidyApply(folder, plan).then((result) => setState({ at: "done", result, undone: false }), fail);
  };
  // Puts the same result back with undone set, which swaps the text and takes the Undo button
  // away.
  const undo = (result: TidyResult) => {
    qm.todos.tidyUndo(folder).then(() => setState({ at: "done", result, undone: true }), fail);
  };

  const plan = state.at === "preview" || state.at === "applying" ? state.plan : undefined;
  // An empty plan is not offered: the summary and the Apply button both hang on this.
  const offered = plan && !isEmpty(plan) ? plan : undefined;
  // Decides between "Close" and "Cancel". An empty preview counts as over, since there is nothing
  // left to call off.
  const isOver = state.at === "done" || state.at === "error" || (plan && !offered);
  return (
    <Modal label="Tidy the board" className="tidy" onClose={onClose}>
      <DialogHead title="Tidy the board" onClose={onClose}>
        {state.at === "preview" && <span className="faint text-s num">{grouped(state.plan.read)} todos read</span>}
      </DialogHead>
      <div className="spaced tidy-body">
        <Body state={state} />
      </div>
      <div className="dialog-foot">
        {offered && (
          <span className="note">
            Apply will remove {grouped(offered.remove.length)}, nest {grouped(offered.nest.length)}, label{" "}
            {grouped(offered.label.length)}, move {grouped(offered.move.length)}.
          </span>
        )}
        {state.at === "done" && !state.undone && <Button onClick={() => undo(state.result)}>Undo</Button>}
        <Button onClick={onClose}>{isOver ? "Close" : "Cancel"}</Button>
        {offered && (
          <MainButton disabled={state.at === "applying"} onClick={() => apply(offered)}>
            Apply
          </MainButton>
        )}
      </div>
    </Modal>
  );
}

function Body({ state }: { state: State }) {
  switch (state.at) {
    case "working": {
      const { done, total } = state;
      // The total is 0 until the first progress comes; the check avoids a division by zero and
      // leaves the numbers out of the text. At 30 of 120 the bar stands at 25.
      return (
        <>
          <progress aria-label="Titles read" max={100} value={total ? Math.round((100 * done) / total) : 0} />
          <p role="status">
            {total ? `Reading titles ${done} of ${total}.` : "Reading titles…"} Nothing has been changed.
          </p>
        </>
      );
    }
    case "preview":
    case "applying":
      return <Preview plan={state.plan} />;
    case "done":
      return <p role="status">{state.undone ? <Undone /> : <Done result={state.result} />}</p>;
    case "error":
      return <Wrong>{state.message}</Wrong>;
  }
}

const Undone = () => (
  <>
    <strong>Undone.</strong> The board is as it was before the tidy.
  </>
);

/**
 * The counts come from the result of applying, not from the plan. Of the backup's path only the
 * last part shows.
 */
const Done = ({ result: { removed, nested, labelled, moved, backup } }: { result: TidyResult }) => (
  <>
    <strong>Tidied.</strong> Removed {grouped(removed)}, nested {grouped(nested)}, labelled {grouped(labelled)}, moved{" "}
    {grouped(moved)}. The old board is kept as <code>{baseName(backup)}</code>.
  </>
);

/**
 * Only shows the plan; items can't be left out one by one, as Apply takes it whole.
 */
function Preview({ plan }: { plan: TidyPlan }) {
  const { remove, nest, label, move } = plan;
  if (isEmpty(plan)) {
    return <p>Nothing to tidy: no message the app wrote, no repeated work, no task without a kind.</p>;
  }
  // Past the check above, all four groups are drawn, an empty one with a 0. The nest hint counts
  // different parents: three tasks under two parents give 2.
  return (
    <>
      <Group
        tone="remove"
        glyph="✕"
        title="Remove echoes and chores"
        hint="Messages the app wrote and chores, not work"
        items={remove.map(({ id, title }) => ({ key: id, text: title }))}
      />
      <Group
        tone="nest"
        glyph="↳"
        title="Nest the same work under one parent"
        hint={counted(new Set(nest.map(({ parent }) => parent)).size, "parent")}
        items={nest.map(({ id, title, parentTitle }) => ({ key: id, text: `${title}: under ${parentTitle}` }))}
      />
      <Group
        tone="label"
        glyph="#"
        title="Label each task with its kind"
        hint="feature, bug, research, design, test, release"
        items={label.map(({ id, title, label: kind }) => ({ key: id, text: `${title}: ${kind}` }))}
      />
      <Group
        tone="move"
        glyph="→"
        title="Move out of one-off lists"
        hint="Lists with fewer than five tasks that are not an area"
        items={move.map(({ id, title, from, to }) => ({ key: id, text: `${title}: ${from} → ${to}` }))}
      />
      <p className="note">
        Your own hand-written todos and anything an agent is working on now are left alone. A copy of the board is made
        first.
      </p>
    </>
  );
}

interface GroupProps {
  tone: "remove" | "nest" | "label" | "move";
  glyph: string;
  title: string;
  hint: ReactNode;
  /**
   * The key is the task's id, which also shows as "#id" before the text.
   */
  items: readonly { key: string; text: string }[];
}

/**
 * The number counts all items while the list holds the first few. An empty group has nothing to
 * fold out.
 */
function Group({ tone, glyph, title, hint, items }: GroupProps) {
  return (
    <section className={`tidy-group ${tone}`} aria-label={title}>
      <span className="centred tile" aria-hidden="true">
        {glyph}
      </span>
      <div className="stack words">
        <strong>{title}</strong>
        <small>{hint}</small>
      </div>
      <span className="num">{grouped(items.length)}</span>
      {items.length > 0 && (
        <details>
          <summary className="text-s text-quiet brightens">Show examples</summary>
          <ul>
            {items.slice(0, EXAMPLES).map(({ key, text }) => (
              <li key={key}>
                <span className="faint num">#{key}</span> {text}
              </li>
            ))}
            {items.length > EXAMPLES && <li className="faint">and {grouped(items.length - EXAMPLES)} more</li>}
          </ul>
        </details>
      )}
    </section>
  );
}
