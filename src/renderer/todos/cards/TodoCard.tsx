import { type ReactNode, useMemo } from "react";
import type { TodoCallKind } from "../../../shared/mcp/office";
import type { TodoRow } from "../../../shared/todos/line";
import { counted } from "../../../shared/words";
import type { ToolRun } from "../../chat/row";
import { openMessage } from "../../state/agentActions";
import { useTodoBrief } from "../../state/todos";
import { TodoLink } from "../../text/todos/TodoLink";
import { OutlineIcon } from "../../ui/Icons";
import type { IconName } from "../../ui/icons";
import { parseTodoCall } from "./read";
import "./cards.css";

/**
 * Typed over all kinds, so a new kind does not compile until it has an icon here and words in
 * FAILED.
 */
const ICON: Readonly<Record<TodoCallKind, IconName>> = {
  add: "plus",
  list: "list",
  search: "search",
  get: "eye",
  claim: "run",
  done: "tick",
  update: "pencil",
};

/** What the agent could not do, when a call fails. */
const FAILED: Readonly<Record<TodoCallKind, string>> = {
  add: "add a todo",
  list: "list the todos",
  search: "search a todo",
  get: "get a todo",
  claim: "claim a todo",
  done: "finish a todo",
  update: "update a todo",
};

interface ShellProps {
  kind: TodoCallKind;
  /** What the agent did, with which task. */
  did: string;
  what?: ReactNode;
  /**
   * A falsy side leaves out its element too. An element that draws nothing still counts as given:
   * a done card without a message keeps an empty one.
   */
  side?: ReactNode;
  children?: ReactNode;
}

const Shell = ({ kind, did, what, side, children }: ShellProps) => (
  <div className="box todo-card" data-kind={kind}>
    <header className="shrinks">
      <OutlineIcon name={ICON[kind]} size={14} />
      <span className="grow">
        {did} {what}
      </span>
      {side && <small>{side}</small>}
    </header>
    {children}
  </div>
);

/**
 * The first match wins: a row with `on` "Ada" that also needs the person reads "Ada doing", and a
 * blocked one reads "blocked" even if it needs them.
 */
function told({ status, needsYou, on, by }: TodoRow): string {
  if (on) return `${on} doing`;
  if (status === "blocked") return "blocked";
  return needsYou ? "needs you" : by;
}

/**
 * A search also finds finished tasks: done by "Ada" gives "done · Ada", done by nobody named just
 * "done", and other statuses stand as they are.
 */
const found = ({ status, by }: TodoRow) => (status === "done" && by ? `done · ${by}` : status);

/**
 * With `most` at 8, eleven rows give eight lines and "+ 3 more"; exactly eight give no extra line.
 * The colSpan there has to match the number of columns above it.
 */
function Rows({ rows, most, say }: { rows: readonly TodoRow[]; most: number; say(row: TodoRow): string }) {
  if (rows.length === 0) return null;
  return (
    <table>
      <tbody>
        {rows.slice(0, most).map((row) => (
          <tr key={row.id}>
            <td>
              <TodoLink id={row.id} bare />
            </td>
            <td className="title">{row.title}</td>
            <td className="faint">{say(row)}</td>
          </tr>
        ))}
        {rows.length > most && (
          <tr>
            <td className="faint" colSpan={3}>
              + {rows.length - most} more
            </td>
          </tr>
        )}
      </tbody>
    </table>
  );
}

/** Leads to the message that a finished task was finished in. */
function MessageButton({ id }: { id: string }) {
  // The link is looked up by the task's id, as the parsed call carries none. Until the state has
  // one, there is no button.
  const link = useTodoBrief(id)?.link;
  if (!link) return null;
  return (
    <button
      type="button"
      className="small-btn"
      title="Open the message in the chat"
      onClick={() => void openMessage(link)}
    >
      Open message ↗
    </button>
  );
}

const FILES = 4;

/** What the agent did on the todo board, in words. */
export function TodoCard({ run: { name, input, result }, working }: { run: ToolRun; working: boolean }) {
  // Before there is a result the answer counts as empty, so a running call has its input but no
  // new id and no rows.
  const call = useMemo(() => parseTodoCall(name, input, result?.text), [name, input, result]);
  if (!call) return null;
  const { kind } = call;
  // Without a result a call is only told as under way while `working` holds; after that the
  // finished wording is used.
  const pending = !result && working;
  if (result?.isError) {
    return (
      <Shell kind={kind} did={`Could not ${FAILED[kind]}`}>
        <p className="wrong">{result.text}</p>
      </Shell>
    );
  }
  // Switching on the call's own kind narrows it, so each case reads just the fields of that kind.
  // All kinds return, which is why nothing follows the switch.
  switch (call.kind) {
    case "add": {
      // The id comes from the answer. Until one is found there, the plain title stands where the
      // link would be.
      const { id, title, list, notes, needsYou } = call;
      return (
        <Shell
          kind={kind}
          did={pending ? "Adding todo" : "Added todo"}
          what={id ? <TodoLink id={id} /> : <span className="faint">{title}</span>}
          side={list && `to ${list}`}
        >
          {needsYou && <span className="pill ask">needs you</span>}
          {notes && <p>{notes}</p>}
        </Shell>
      );
    }
    case "list": {
      const { rows } = call;
      // Counted over all rows of the answer, not just those drawn: ten rows with three asking give
      // "10 shown · 3 need you", above eight lines and "+ 2 more".
      const asks = rows.filter(({ needsYou }) => needsYou).length;
      const count = rows.length > 0 ? `${rows.length} shown · ${asks} need you` : "nothing open";
      return (
        <Shell kind={kind} did="Listed the todos" side={pending ? "listing…" : count}>
          <Rows rows={rows} most={8} say={told} />
        </Shell>
      );
    }
    case "search": {
      const { rows, query } = call;
      // While the call runs the rows are empty, so this already says "nothing found"; the side
      // shows "searching…" instead until the answer is in.
      const count = rows.length > 0 ? `${rows.length} found` : "nothing found";
      return (
        <Shell
          kind={kind}
          did="Searched the todos"
          what={<span className="faint">“{query}”</span>}
          side={pending ? "searching…" : count}
        >
          <Rows rows={rows} most={6} say={found} />
        </Shell>
      );
    }
    case "get":
    case "claim": {
      const did = call.kind === "get" ? "Read" : pending ? "Taking" : "Took";
      return <Shell kind={kind} did={did} what={<TodoLink id={call.id} />} />;
    }
    case "done": {
      const { id, note, how, files } = call;
      // Six files give the first four names and "+2". With four or fewer this is zero or negative,
      // and nothing is added.
      const more = files.length - FILES;
      return (
        <Shell
          kind={kind}
          did={pending ? "Marking done" : "Marked done"}
          what={<TodoLink id={id} />}
          side={<MessageButton id={id} />}
        >
          {note && <p>{note}</p>}
          {how && <p className="faint">{how}</p>}
          {files.length > 0 && (
            <p className="faint" title={counted(files.length, "file")}>
              {files.slice(0, FILES).join(", ")}
              {more > 0 && ` +${more}`}
            </p>
          )}
        </Shell>
      );
    }
    case "update":
      // The labels can serve as keys because parseTodoCall gives each at most once per call.
      return (
        <Shell kind={kind} did="Updated" what={<TodoLink id={call.id} />}>
          {call.changes.map(([label, value]) => (
            <p key={label}>
              <span className="faint">{label}</span> → {value}
            </p>
          ))}
        </Shell>
      );
  }
}
