// What the cards of tool calls share.
import { useContext, useMemo, useState } from "react";
import { diffRows } from "../../../text/diff";
import { Copy } from "../../../ui/Copy";
import { AgentIdContext, openFileEvent } from "../../../ui/links";

/** A file by its name and the folder it lies in; a click opens it. */
export function File({ path }: { path: string }) {
  const agentId = useContext(AgentIdContext);
  const cut = path.lastIndexOf("/") + 1;
  return (
    <button
      type="button"
      className="tc-file"
      title={`${path}\nClick to open`}
      data-reveal={path}
      data-reveal-agent={agentId}
      onClick={() => agentId && openFileEvent(agentId, path)}
    >
      {path.slice(0, cut).replace(/^.*\/(?=[^/]+\/$)/, "…/")}
      <b>{path.slice(cut)}</b>
    </button>
  );
}

const More = ({ open, count, onToggle }: { open: boolean; count: number; onToggle(): void }) => (
  <button type="button" className="note tc-more" onClick={onToggle}>
    {open ? "Show less" : count === 1 ? "Show the whole line" : `Show all ${count} lines`}
  </button>
);

const OUTPUT_LINES = 6;
/** A folded line is cut here: some outputs are one endless line. */
const LINE = 600;

/** What a program colours its output with in a terminal. */
const COLOURS = /\x1b\[[\d;?]*[A-Za-z]/g;

export function Output({ text: raw, error }: { text: string; error?: boolean }) {
  const [open, setOpen] = useState(false);
  const text = useMemo(() => raw.replace(COLOURS, ""), [raw]);
  const lines = useMemo(() => text.split("\n"), [text]);
  if (!text) return null;
  const head = lines.slice(0, OUTPUT_LINES).map((line) => (line.length > LINE ? `${line.slice(0, LINE)}…` : line));
  const more = lines.length > OUTPUT_LINES || lines.some((line) => line.length > LINE);
  return (
    <div className={`tc-result ${error ? "is-error" : ""}`}>
      <pre>{open ? text : head.join("\n")}</pre>
      {more && <More open={open} count={lines.length} onToggle={() => setOpen(!open)} />}
      <Copy text={text} label="Copy output" />
    </div>
  );
}

const DIFF_ROWS = 14;

/** A change: what went, then what came. Lines that both sides have stand back. */
export function Diff({ from, to }: { from: string; to: string }) {
  const [open, setOpen] = useState(false);
  const rows = useMemo(() => diffRows(from, to), [from, to]);
  return (
    <div className="tc-diff">
      <pre className="tc-rows">
        {(open ? rows : rows.slice(0, DIFF_ROWS)).map(({ mark, text, same }, i) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: the rows of a change never move
          <span key={i} className={`${mark === "+" ? "line-added" : "line-removed"} ${same ? "same" : ""}`}>
            <i aria-hidden="true">{mark}</i>
            {`${text}\n`}
          </span>
        ))}
      </pre>
      {rows.length > DIFF_ROWS && <More open={open} count={rows.length} onToggle={() => setOpen(!open)} />}
    </div>
  );
}
