/*
 * Draws a call of an MCP server's tool as a card with a headline, a short preview of the answer
 * and the details on demand. `McpCard` gets the verb and target from `mcpHeadline` and the preview
 * from `resultPreview`, and passes the preview on to the view for its kind. The details are
 * mounted only while they are open, and show the arguments and the whole answer. A call that
 * `unmade` has a word for gets no preview, so its result isn't told as something done.
 */
import { type CSSProperties, type ReactNode, useMemo, useState } from "react";
import type { McpName } from "../../../../shared/mcp/tools";
import { spanLabel } from "../../../../shared/times";
import { Code } from "../../../text/code/Code";
import { Picture, type ShowPicture } from "../../../text/pictures/pictures";
import { Copy } from "../../../ui/Copy";
import { qm } from "../../../ui/qm";
import { run } from "../../../ui/toasts";
import type { ToolRun } from "../../row";
import { output } from "../tools/builtIn";
import { Output } from "../tools/pieces";
import type { CallState } from "../tools/readCall";
import { toldAs, unmade } from "../tools/verbs";
import { mcpHeadline } from "./headline";
import { serverColor, serverName } from "./mcpNames";
import { type Preview, previewNote, resultNote, resultPreview, resultSections, type Section } from "./results";
import "./mcp.css";

/** Opens in the person's own browser. */
const WebLink = ({ url, children }: { url: string; children: ReactNode }) => (
  <button type="button" role="link" className="mcp-link" title={url} onClick={() => run(() => qm.openExternal(url))}>
    {children}
  </button>
);

/**
 * Empty cells pass, so a gap doesn't change how a column looks: "1,200", "-3.5" and "" together
 * count as numbers, while a single "n/a" makes the whole column text.
 */
const isNumeric = (rows: readonly string[][], col: number) =>
  rows.every((row) => /^(?:[+-]?\d[\d,.]*)?$/.test(row[col]!));

/**
 * `rows` may hold just the beginning of the answer, with `total` counting all of it: 5 rows of 12
 * end in "and 7 more". Column names serve as keys, so they have to differ from one another.
 */
function PreviewTable({ cols, rows, total }: Preview & { kind: "table" }) {
  const looks = cols.map((_, i) => (isNumeric(rows, i) ? "num" : undefined));
  return (
    <div className="mcp-table">
      <table className="data">
        <thead>
          <tr>
            {cols.map((col, i) => (
              <th key={col} scope="col" className={looks[i]}>
                {col}
              </th>
            ))}
          </tr>
        </thead>
        <tbody>
          {rows.map((row, i) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: an answer's rows never move
            <tr key={i}>
              {row.map((cell, col) => (
                <td key={cols[col]} className={looks[col]} title={cell}>
                  {cell}
                </td>
              ))}
            </tr>
          ))}
        </tbody>
      </table>
      {total > rows.length && <p className="tc-quiet">and {total - rows.length} more</p>}
    </div>
  );
}

/**
 * Picks the view by `kind`; each kind carries its own fields, so they can be read only after the
 * check.
 */
function PreviewView({ preview }: { preview: Preview }) {
  if (preview.kind === "table") return <PreviewTable {...preview} />;
  if (preview.kind === "pairs") {
    return (
      <dl className="mcp-pairs">
        {preview.pairs.map(([name, value]) => (
          <div key={name}>
            <dt>{name}</dt>
            <dd>{value}</dd>
          </div>
        ))}
      </dl>
    );
  }
  // Tables and pairs have returned by now, which leaves the kind that has `items`. As with tables,
  // `total` may be more than what is listed.
  const { items, total } = preview;
  return (
    <ul className="wraps mcp-list">
      {items.map((item, i) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: an answer's items never move
        <li key={i}>{item}</li>
      ))}
      {total > items.length && <li className="tc-quiet">and {total - items.length} more</li>}
    </ul>
  );
}

/**
 * A section may lack a title or text, and then has no empty element for it. `zsh` is passed on as
 * `shell`, other languages as they are.
 */
function SectionView({ title, text, code }: Section) {
  return (
    <section className="mcp-section">
      {title && <h4>{title}</h4>}
      {text && <pre className="as-written">{text}</pre>}
      {code.map(({ lang, text }, i) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: an answer's code never moves
        <Code key={i} text={text} language={lang === "zsh" ? "shell" : lang} />
      ))}
    </section>
  );
}

/**
 * Becomes a link only if the value is a web address from end to end; with a space or words around
 * it, it stays text. Strings are shown without quotes, other values as JSON.
 */
function Argument({ value }: { value: unknown }) {
  const text = typeof value === "string" ? value : JSON.stringify(value);
  return /^https?:\/\/\S+$/.test(text) ? <WebLink url={text}>{text}</WebLink> : text;
}

/** All that went in and came out. */
function Details({ run: { input, result } }: { run: ToolRun }) {
  // Leaves out arguments that hold nothing, but keeps `false` and 0, which do tell something.
  const given = Object.entries(input).filter(([, value]) => value !== undefined && value !== null && value !== "");
  const sections = useMemo(() => resultSections(result?.text ?? ""), [result]);
  // One titled section is enough to lay the answer out in sections with a button to copy it whole.
  // Without a title the text goes to `Output` undivided, which is also told whether it is an
  // error.
  return (
    <>
      {given.length > 0 && (
        <dl className="mcp-pairs mcp-given">
          {given.map(([name, value]) => (
            <div key={name}>
              <dt>{name}</dt>
              <dd>
                <Argument value={value} />
              </dd>
            </div>
          ))}
        </dl>
      )}
      {result &&
        (sections.some(({ title }) => title) ? (
          <div className="spaced mcp-answer">
            {sections.map((section, i) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: an answer's sections never move
              <SectionView key={i} {...section} />
            ))}
            <Copy text={result.text} label="Copy result" />
          </div>
        ) : (
          <Output text={result.text} error={result.isError} />
        ))}
    </>
  );
}

interface McpCardProps extends McpName {
  run: ToolRun;
  state: CallState;
  onImage: ShowPicture;
}

/** A call of an MCP server's tool: the server as a device, and what it did in words. */
export function McpCard({ run, server, tool, state, onImage }: McpCardProps) {
  const [open, setOpen] = useState(false);
  const { input, result, sec } = run;
  const how = unmade(run);
  // A call that wasn't made can carry an error too; `how` keeps it from being called failed.
  const failed = state === "failed" && !how;
  const { verb, target, link } = useMemo(() => mcpHeadline(tool, input), [tool, input]);
  // The result as far as it may be told as done: undefined for a call that wasn't made, even if
  // there is a text.
  const told = how ? undefined : result;
  // An error's text isn't taken apart for a preview, since the card shows it through `output`
  // instead.
  const preview = useMemo(() => (told && !failed ? resultPreview(told.text) : undefined), [told, failed]);
  // False when the seconds aren't known, which React draws as nothing.
  const time = state === "running" ? "running…" : sec !== undefined && spanLabel(sec);
  // "denied" or "unfinished" takes the place of the time. A call that still asks shows neither
  // word nor time.
  const stands = how ? how !== "asks" && how : time;
  // A failure comes first, then what the preview has to say, then a note on the text. That text is
  // empty while there is no answer and for a call that wasn't made.
  const note = useMemo(() => {
    if (failed) return "failed";
    return preview ? previewNote(preview) : resultNote(told?.text ?? "");
  }, [failed, preview, told]);

  // `how` goes before `state` in the class, as it does in the words. The output of a failed or
  // denied call stands on the card only while the details are closed, because they show the same
  // result and it would appear twice.
  return (
    <article
      className={`tc mcp ${how ?? state}`}
      data-row={run.id}
      style={{ "--server": serverColor(server) } as CSSProperties}
    >
      <div className="baseline tc-head">
        <span className="dot" aria-hidden="true" />
        <span className="cut tag mcp-server" title={`MCP server: ${server}`}>
          {serverName(server)}
        </span>
        <span className="fill cut tc-line">
          <b>{toldAs(verb, how)}</b>{" "}
          {link ? <WebLink url={link}>{target}</WebLink> : <span className="tc-quiet">{target}</span>}
        </span>
        <span className="act-fact tc-state">{stands}</span>
      </div>
      {preview && <PreviewView preview={preview} />}
      {(failed || how === "denied") && !open && output(run)}
      <p className="baseline note mcp-meta">
        <button type="button" className="note tc-more" aria-expanded={open} onClick={() => setOpen(!open)}>
          {open ? "Hide details" : "Details"}
        </button>
        <span className="cut">{[tool, note].filter(Boolean).join(" · ")}</span>
      </p>
      {open && <Details run={run} />}
      {run.images?.map((src, i) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a result's pictures never move
        <Picture key={i} src={src} label={`${tool} result`} onOpen={(address) => onImage(address)} />
      ))}
    </article>
  );
}
