import { useContext, useEffect, useRef, useState } from "react";
import type { Todo, TodoBoard } from "../../../shared/todos/board";
import { counted } from "../../../shared/words";
import { useTodos } from "../../state/todos";
import { Markdown } from "../../text/markdown/Markdown";
import { Ago } from "../../ui/Ago";
import { AskContext } from "../../ui/AskContext";
import { type Choice, LinkButton, MainButton, Tabs } from "../../ui/Controls";
import { focusOn } from "../../ui/keyboard";
import { Detail } from "../../ui/Room";
import { historyLines } from "../activity";
import { useChange } from "../change";
import { Doing } from "../Doing";
import { TaskLabels } from "../labels/TaskLabels";
import { isDone } from "../todoView";
import { AskAgentBox } from "./AskAgentBox";
import { Overview } from "./Overview";
import { Subtasks } from "./Subtasks";
import { useDraft } from "./useDraft";
import "./detail.css";

interface TodoDetailProps {
  task: Todo;
  board: TodoBoard;
  onOpen(id: string): void;
  onClose(): void;
}

type Tab = "Overview" | "Subtasks" | "Activity" | "How" | "Ask";
/**
 * One shared empty list, so a task without parts hands on the same array at each render and not a
 * fresh one.
 */
const NONE: readonly Todo[] = [];

/** One task beside the board, with all that is known of it. */
export function TodoDetail({ task, board, onOpen, onClose }: TodoDetailProps) {
  const { id, list, labels = [], doneHow, doneFiles = [], doneCommits = [] } = task;
  const change = useChange();
  const parts = useTodos((known) => known.parts.get(id)) ?? NONE;
  // Undefined both for a task with no parent and for a parent that the store doesn't know. Either
  // way the "part of" link is left out.
  const umbrella = useTodos(({ byId }) => (task.parent ? byId.get(task.parent) : undefined));
  // The tab picked last, which need not be among the tabs now. With "How" picked and the task
  // reopened, Overview shows, and How is back when the task is done again, unless another tab was
  // picked meanwhile.
  const [tab, setTab] = useState<Tab>("Overview");
  const title = useDraft({
    id,
    text: task.title,
    name: "title",
    by: task.updatedBy.name,
    needed: true,
    // The promise tells useDraft whether the board took the title. On false it keeps the typed
    // text as unsaved.
    onSave: (text) => change((todos, folder) => todos.update(folder, id, { title: text })),
  });

  const panel = useRef<HTMLDivElement>(null);
  // Opened by keyboard, or from another task that it takes the place of: the keyboard comes along.
  useEffect(() => {
    // Looked at once, on mounting. A lost focus lands on the body, and :focus-visible tells a card
    // reached by keyboard from one that was merely clicked. Focus anywhere else is left alone.
    const active = document.activeElement;
    if (active === document.body || active?.matches("dialog, .board :focus-visible"))
      focusOn(panel.current!.closest("aside")!.querySelector<HTMLElement>("[role=tab][aria-selected=true]"));
  }, []);

  const done = isDone(task);
  const lines = historyLines(task);
  // Being done comes first: a reopened task may still carry files or commits from the last time,
  // and these then stay hidden.
  const hasHow = done && (doneHow !== undefined || doneFiles.length > 0 || doneCommits.length > 0);
  // A tab with its count in bold, as "Subtasks 3". A count of 0 is shown, too.
  const number = (name: Tab, count: number): Choice<Tab> => ({
    value: name,
    label: (
      <>
        {name} <b>{count}</b>
      </>
    ),
  });
  // A task that is itself a part gets no Subtasks tab, so parts go one level deep here. This asks
  // for task.parent and not for umbrella, so it holds even where the parent isn't found.
  const tabs: Choice<Tab>[] = [
    { value: "Overview", label: "Overview" },
    ...(task.parent ? [] : [number("Subtasks", parts.length)]),
    number("Activity", lines.length),
    ...(hasHow ? [{ value: "How", label: "How" } as const] : []),
    { value: "Ask", label: "Ask" },
  ];
  // A tab may go while it shows.
  const shown = tabs.some(({ value }) => value === tab) ? tab : "Overview";

  // Enter in the title only leaves the field; leaving it is what saves. The body of a tab is
  // mounted just while that tab shows, so switching tabs unmounts the one before.
  return (
    <Detail
      label="Task detail"
      closeLabel="Close detail"
      onClose={onClose}
      line={
        <>
          todo#{id} · {list}
          {umbrella && (
            <>
              {" · part of "}
              <LinkButton onClick={() => onOpen(umbrella.id)}>{umbrella.title}</LinkButton>
            </>
          )}
        </>
      }
      title={
        <>
          <textarea
            className="task-title grow-box"
            rows={1}
            aria-label="Task title"
            {...title}
            // A title is one line, however long.
            onKeyDown={(event) => event.key === "Enter" && event.currentTarget.blur()}
          />
          <div className="across task-chips">
            <Standing task={task} />
            <TaskLabels
              board={board}
              names={labels}
              onChange={(names) => void change((todos, folder) => todos.update(folder, id, { labels: names }))}
            />
          </div>
        </>
      }
      tabs={<Tabs<Tab> label="Task sections" value={shown} choices={tabs} onChange={setTab} />}
      foot={<Ends task={task} parts={parts.length} onClose={onClose} />}
    >
      <div ref={panel} className="breaks gap-l stack task-panel" role="tabpanel" aria-label={shown}>
        {shown === "Overview" && <Overview task={task} board={board} hasParts={parts.length > 0} />}
        {shown === "Subtasks" && <Subtasks id={id} parts={parts} onOpen={onOpen} />}
        {shown === "Activity" && (
          <ol className="spaced gap-s text-s activity">
            {lines.map(({ text, at, key, app }, i) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: a history only grows
              <li key={i} className={app ? "app" : key ? "key" : ""}>
                {text}{" "}
                <small className="smaller unwrapped">
                  · <Ago at={at} />
                </small>
              </li>
            ))}
          </ol>
        )}
        {shown === "How" && <How task={task} />}
        {shown === "Ask" && <AskAgentBox task={task} />}
      </div>
    </Detail>
  );
}

/**
 * The pills for where a task stands. A task in progress gets the livelier Doing only if somebody
 * has claimed it, otherwise a plain pill with its status.
 */
function Standing({ task }: { task: Todo }) {
  const { status, claimedBy, stale, needsYou } = task;
  // The class follows the status alone. A stale task changes its word to "unfinished" but keeps
  // the colour of its status, and an open one has no extra class.
  const look = { open: "", doing: "work", blocked: "bad", done: "ok" }[status];
  return (
    <>
      {status === "doing" && claimedBy ? (
        <Doing todo={task} looks={["pill work", "pill ask"]} />
      ) : (
        <span className={`pill ${look}`}>{stale ? "unfinished" : status}</span>
      )}
      {needsYou && status !== "done" && <span className="pill ask">needs you</span>}
    </>
  );
}

/**
 * How the task was done: text, commits, files, each left out when empty. The sha and the file path
 * serve as keys, so neither may occur twice in its list.
 */
function How({ task: { doneHow, doneCommits = [], doneFiles = [] } }: { task: Todo }) {
  return (
    <>
      {doneHow && <Markdown text={doneHow} />}
      {doneCommits.length > 0 && (
        <ul className="done-how" aria-label="Commits">
          {doneCommits.map(({ sha, subject }) => (
            <li key={sha}>
              <code>{sha}</code> {subject}
            </li>
          ))}
        </ul>
      )}
      {doneFiles.length > 0 && (
        <div className="done-how" role="group" aria-label="Files">
          {doneFiles.map((file) => (
            <code key={file}>{file}</code>
          ))}
        </div>
      )}
    </>
  );
}

/**
 * The buttons at the foot. The number of parts is needed only for the wording of the question
 * before removing.
 */
function Ends({ task, parts, onClose }: { task: Todo; parts: number; onClose(): void }) {
  const ask = useContext(AskContext);
  const change = useChange();
  const done = isDone(task);
  const remove = async () => {
    // Parts outlive their umbrella, and the person is told so before agreeing. Without parts the
    // sentence is left out.
    const stay = parts > 0 ? ` Its ${counted(parts, "subtask")} stay as tasks of their own.` : "";
    const sure = await ask({
      title: `Remove “${task.title}”?`,
      body: `It is deleted for you and for the agents.${stay} This cannot be undone.`,
      confirm: "Remove",
      danger: true,
    });
    if (!sure) return;
    // The panel is told to close before the removal is sent, so it needn't show a task that is no
    // longer there. Nothing here waits for the outcome.
    onClose();
    void change((todos, folder) => todos.remove(folder, task.id));
  };
  return (
    <>
      <MainButton onClick={() => void change((todos, folder) => (done ? todos.reopen : todos.done)(folder, task.id))}>
        {done ? "Reopen" : "Mark done"}
      </MainButton>
      <button type="button" className="btn danger soft" onClick={() => void remove()}>
        Remove
      </button>
    </>
  );
}
