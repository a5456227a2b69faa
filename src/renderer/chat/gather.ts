// System events gathered into rows of chips, and what a watched command printed joined to the call that watches it.
import { jobId, monitorTask } from "./cards/watch";
import type { ChatRow, NoteRow, ToolRow, ToolRun } from "./row";

/** What became of calls after their results. */
class Watches {
  private readonly monitors = new Map<string, ToolRow>();
  private readonly schedules: { id: string; row: ToolRow }[] = [];
  private readonly news = new Map<ChatRow, Partial<ToolRun>>();

  call(row: ToolRow): void {
    const { name, input, result } = row.run;
    if (name === "Monitor") {
      const { id } = monitorTask(result?.text ?? "");
      if (id) this.monitors.set(id, row);
    } else if (name === "Schedule") this.schedules.push({ id: jobId(result?.text ?? ""), row });
    else if (name === "Unschedule") this.cancel(input.id);
  }

  /** Whether the event belongs to a call. */
  takes({ event, key, ended, at, detail = "" }: NoteRow): boolean {
    const row = event === "monitor" && key ? this.monitors.get(key) : undefined;
    if (!row) return false;
    const firings = this.news.get(row)?.firings ?? [];
    this.tell(row, ended ? { ended: at } : { firings: [...firings, { at, text: detail }] });
    return true;
  }

  /** The rows with what became of them; those that they were made from stay as they are. */
  applyTo(rows: ChatRow[]): ChatRow[] {
    if (!this.news.size) return rows;
    return rows.map((row) =>
      row.kind === "tool" && this.news.has(row) ? { ...row, run: { ...row.run, ...this.news.get(row) } } : row,
    );
  }

  /** Takes back the wake-up it names, or without a name all that wait for a delay. */
  private cancel(id: unknown): void {
    for (const { id: job, row } of this.schedules) {
      if (typeof id === "string" ? job === id : "inSeconds" in row.run.input) this.tell(row, { cancelled: true });
    }
  }

  private tell(row: ToolRow, news: Partial<ToolRun>): void {
    this.news.set(row, { ...this.news.get(row), ...news });
  }
}

export function gather(rows: readonly ChatRow[]): ChatRow[] {
  const out: ChatRow[] = [];
  const watches = new Watches();
  /** The first chip of each watched task whose call isn't among the rows. */
  const chips = new Map<string, NoteRow>();

  for (const row of rows) {
    if (row.kind === "tool") watches.call(row);
    if (row.kind !== "note" || (!row.event && !row.ended)) {
      out.push(row);
      continue;
    }
    if (watches.takes(row) || row.ended) continue;
    const { event, key, at, detail = "" } = row;
    const watched = event === "monitor" && key;
    const first = watched && chips.get(key);
    if (first) {
      first.lines!.push({ at, text: detail });
      continue;
    }
    const chip = watched ? { ...row, lines: [{ at, text: detail }] } : row;
    if (watched) chips.set(key, chip);
    const last = out.at(-1);
    if (last?.kind === "events") last.chips.push(chip);
    else out.push({ kind: "events", id: row.id, chips: [chip] });
  }
  return watches.applyTo(out);
}
