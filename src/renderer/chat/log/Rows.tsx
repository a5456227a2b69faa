import { memo, useMemo } from "react";
import type { ChatRow } from "../row";
import { type RowActions, RowView } from "../rows/RowView";
import { type Chunk as Lot, liveRows } from "./chunks";

/** A row's height before it was ever drawn. */
const GUESS_PX = 72;

interface ChunkProps {
  rows: readonly ChatRow[];
  agentId: string;
  agentName: string;
  /** The ids of those that are still going on. */
  live: string;
  actions: RowActions;
}

const Chunk = memo(function Chunk({ rows, agentId, agentName, live, actions }: ChunkProps) {
  const going = live.split("\n");
  return (
    <div className="rows" style={{ containIntrinsicBlockSize: `auto ${rows.length * GUESS_PX}px` }}>
      {rows.map((row) => (
        <RowView
          key={row.id}
          row={row}
          agentId={agentId}
          agentName={agentName}
          live={going.includes(row.id)}
          actions={actions}
        />
      ))}
    </div>
  );
});

interface RowsProps {
  /** What is drawn of them. */
  chunks: readonly Lot[];
  rows: readonly ChatRow[];
  agentId: string;
  agentName: string;
  busy: boolean;
  actions: RowActions;
}

/** The rows of a conversation, each drawn again only when it changes. */
export const Rows = memo(function Rows({ chunks, rows, agentId, agentName, busy, actions }: RowsProps) {
  const live = useMemo(() => (busy ? liveRows(rows) : new Set<string>()), [busy, rows]);
  return chunks.map((chunk) => {
    const going = live.size ? chunk.rows.flatMap(({ id }) => (live.has(id) ? id : [])) : [];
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
