import { Fragment, memo, useMemo } from "react";
import { chatParts } from "../parts";
import type { ChatRow, ShownRow } from "../row";
import { PackView } from "../rows/PackView";
import { type RowActions, RowView } from "../rows/RowView";
import { type Chunk as Lot, liveRows } from "./chunks";

/** A row's height before it was ever drawn, and what each character of a reply adds to that. */
const GUESS_PX = 72;
const CHARACTER_PX = 0.7;

/** Rather too much than too little: a conversation opens at its end, and what is drawn first is what stands there. */
const guess = (rows: readonly ShownRow[]) =>
  rows.reduce((sum, row) => sum + GUESS_PX + (row.kind === "assistant" ? row.text.length * CHARACTER_PX : 0), 0);

const HAS_MARGIN: ReadonlySet<ChatRow["kind"]> = new Set(["user", "tool", "group", "card"]);

const Margins = (row: { agentId: string; rowId: string; before: boolean }) =>
  chatParts().map(({ Margin }, i) => {
    // biome-ignore lint/suspicious/noArrayIndexKey: the table never changes
    return Margin && <Margin key={i} {...row} />;
  });

interface ChunkProps {
  rows: readonly ShownRow[];
  agentId: string;
  agentName: string;
  /** The ids of those that are still going on. */
  live: string;
  actions: RowActions;
}

const Chunk = memo(function Chunk({ rows, agentId, agentName, live, actions }: ChunkProps) {
  const going = live.split("\n");
  const draw = (row: ChatRow) => (
    <Fragment key={row.id}>
      {row.kind === "user" && <Margins agentId={agentId} rowId={row.id} before />}
      <RowView row={row} agentId={agentId} agentName={agentName} live={going.includes(row.id)} actions={actions} />
      {HAS_MARGIN.has(row.kind) && <Margins agentId={agentId} rowId={row.id} before={false} />}
    </Fragment>
  );
  return (
    <div className="rows" data-lot="" style={{ containIntrinsicBlockSize: `auto ${Math.round(guess(rows))}px` }}>
      {rows.map((row) => (row.kind === "pack" ? <PackView key={row.id} pack={row} draw={draw} /> : draw(row)))}
    </div>
  );
});

interface RowsProps {
  /** What is drawn of them. */
  chunks: readonly Lot[];
  rows: readonly ShownRow[];
  agentId: string;
  agentName: string;
  busy: boolean;
  actions: RowActions;
}

/** The rows of a conversation, each drawn again only when it changes. */
export const Rows = memo(function Rows({ chunks, rows, agentId, agentName, busy, actions }: RowsProps) {
  const live = useMemo(() => (busy ? liveRows(rows) : new Set<string>()), [busy, rows]);
  return chunks.map((chunk) => {
    const ids = live.size ? chunk.rows.flatMap((row) => (row.kind === "pack" ? row.items : row)) : [];
    const going = ids.flatMap(({ id }) => (live.has(id) ? id : []));
    return (
      <Chunk
        key={chunk.id}
        rows={chunk.rows}
        agentId={agentId}
        agentName={agentName}
        live={going.join("\n")}
        actions={actions}
      />
    );
  });
});
