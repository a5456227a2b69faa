/*
 * Draws a pack as a chip with icon, count and label, and under it, while open, its rows through
 * the `draw` it is given.
 */
import { type ReactNode, useState } from "react";
import { Caret } from "../../ui/Icons";
import type { ChatRow, PackRow } from "../row";

/** Rows folded into one chip; `draw` draws one of them as the chat would. */
export function PackView({ pack, draw }: { pack: PackRow; draw(row: ChatRow): ReactNode }) {
  const { place, label, icon, count, items } = pack;
  // `pack.open` counts only when the chip is mounted. After that the person's clicks decide, and a
  // changed value neither opens nor closes it.
  const [open, setOpen] = useState(pack.open);
  return (
    <div className={`lay-pack ${place}`} data-label={label} data-row={pack.id}>
      <button
        type="button"
        className="inline text-s text-muted lifts brightens lay-chip"
        title={`${count} ${label}`}
        aria-expanded={open}
        onClick={() => setOpen(!open)}
      >
        <span aria-hidden="true">{icon}</span>
        <b className="text-plain nums">{count}</b> <span className="cut">{label}</span>
        <Caret open={open} className="tc-caret" />
      </button>
      {open && <div className="stack lay-body">{items.map(draw)}</div>}
    </div>
  );
}
