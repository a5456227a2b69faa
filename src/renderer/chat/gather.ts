// System events gathered into rows of chips, and what a watched command printed joined to the call that watches it.
import { jobId, monitorTask } from "./cards/watch";
import type { ChatRow, Firing, NoteRow, ToolRun } from "./row";

/** Marks the wake-ups that a call took back: the one it names, or without a name all that wait for a delay. */
function cancel(schedules: readonly { id: string; run: ToolRun }[], id: unknown): void {
  for (const schedule of schedules) {
    const meant = typeof id === "string" ? schedule.id === id : "inSeconds" in schedule.run.input;
    if (meant) schedule.run.cancelled = true;
  }
}

/** Adds to the rows it is given, which no view has seen yet. */
export function gather(rows: readonly ChatRow[]): ChatRow[] {
  const out: ChatRow[] = [];
  const monitors = new Map<string, ToolRun>();
  const schedules: { id: string; run: ToolRun }[] = [];
  const watched = new Map<string, NoteRow>();

  const onCall = (run: ToolRun) => {
    const answer = run.result?.text ?? "";
    if (run.name === "Monitor") {
      const { id } = monitorTask(answer);
      if (id) monitors.set(id, run);
    } else if (run.name === "Schedule") schedules.push({ id: jobId(answer), run });
    else if (run.name === "Unschedule") cancel(schedules, run.input.id);
  };

  for (const row of rows) {
    if (row.kind === "tool") onCall(row.run);
    if (row.kind !== "note") {
      out.push(row);
      continue;
    }
    const { event, key, ended, at, detail = "" } = row;
    const firing: Firing = { at, text: detail };
    const monitor = event === "monitor" && key ? monitors.get(key) : undefined;
    if (monitor) {
      if (ended) monitor.ended = at;
      else monitor.firings = [...(monitor.firings ?? []), firing];
      continue;
    }
    if (ended) continue;
    if (!event) {
      out.push(row);
      continue;
    }
    if (event === "monitor" && key) {
      const chip = watched.get(key);
      if (chip) {
        chip.lines!.push(firing);
        continue;
      }
      row.lines = [firing];
      watched.set(key, row);
    }
    const last = out.at(-1);
    if (last?.kind === "events") last.chips.push(row);
    else out.push({ kind: "events", id: row.id, chips: [row] });
  }
  return out;
}
