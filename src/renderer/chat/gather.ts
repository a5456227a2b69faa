// System events gathered into rows of chips, and what a watched command printed joined to the call that watches it.
import { answeredAt, isOnlyWakeup, jobId, monitorTask } from "./cards/watch/toolAnswers";
import type { ChatRow, NoteRow, ToolRow, ToolRun } from "./row";

const isDelay = ({ run }: ToolRow) => "inSeconds" in run.input;

/** What became of calls after their results. */
class Watches {
  private readonly monitors = new Map<string, ToolRow>();
  private readonly schedules: { id: string; row: ToolRow }[] = [];
  private readonly news = new Map<ChatRow, Partial<ToolRun>>();

  /** Whatever began before `runsSince` went with the program that ran then. */
  constructor(private readonly runsSince: number) {}

  call(row: ToolRow): void {
    const { run } = row;
    const { name, input, result } = run;
    const done = result !== undefined && !result.isError;
    if (name === "Monitor") {
      const { id } = monitorTask(result?.text ?? "");
      if (id) this.monitors.set(id, row);
    } else if (name === "Schedule") {
      if (isOnlyWakeup(run)) this.cancel();
      this.schedules.push({ id: jobId(result?.text ?? ""), row });
    } else if (name === "Unschedule" && done) this.cancel(input.id);
    else if (name === "TaskStop" && done) {
      const monitor = this.monitors.get(String(input.task_id));
      if (monitor) this.tell(monitor, { ended: answeredAt(run) });
    }
    const goesOn = name === "Monitor" || name === "Schedule" || !result;
    if (goesOn && run.at < this.runsSince) this.tell(row, { lost: true });
  }

  /** Whether the event belongs to a call. */
  takes({ event, key, ended, at, detail = "" }: NoteRow): boolean {
    if (event !== "monitor" || !key) return false;
    const row = this.monitors.get(key) ?? (ended && this.wokenBy(key, detail));
    if (!row) return false;
    if (ended) this.tell(row, { ended: at });
    // The program's own word that the time is over, which the card tells anyway.
    else if (!detail.startsWith("[Monitor expired ")) {
      this.tell(row, { firings: [...(this.news.get(row)?.firings ?? []), { at, text: detail }] });
    }
    return true;
  }

  /** The rows with what became of them; those that they were made from stay as they are. */
  applyTo(rows: ChatRow[]): ChatRow[] {
    if (!this.news.size) return rows;
    return rows.map((row) =>
      row.kind === "tool" && this.news.has(row) ? { ...row, run: { ...row.run, ...this.news.get(row) } } : row,
    );
  }

  /** The schedule whose time came: a timetable by its id, a delay by its words. */
  private wokenBy(job: string, prompt: string): ToolRow | undefined {
    const named = this.schedules.find(({ id }) => id === job);
    // The program writes its own words in place of a prompt in angle brackets.
    const isIt = ({ row }: { row: ToolRow }) =>
      isDelay(row) && this.waits(row) && (row.run.input.prompt === prompt || /^<</.test(String(row.run.input.prompt)));
    return (named ?? this.schedules.findLast(isIt))?.row;
  }

  private waits(row: ToolRow): boolean {
    const { ended, cancelled } = this.news.get(row) ?? {};
    return ended === undefined && !cancelled;
  }

  /** Takes back the wake-up it names, or without a name all that wait for a delay. */
  private cancel(id?: unknown): void {
    for (const { id: job, row } of this.schedules) {
      const meant = typeof id === "string" ? job === id : isDelay(row) && this.waits(row);
      if (meant) this.tell(row, { cancelled: true });
    }
  }

  private tell(row: ToolRow, news: Partial<ToolRun>): void {
    this.news.set(row, { ...this.news.get(row), ...news });
  }
}

export function gather(rows: readonly ChatRow[], runsSince = 0): ChatRow[] {
  const out: ChatRow[] = [];
  const watches = new Watches(runsSince);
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
