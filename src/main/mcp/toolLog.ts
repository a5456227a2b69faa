// Which tools agents called, a line each, for 30 days; nothing of what a tool was asked.
import { appendFileSync, renameSync, rmSync, writeFileSync } from "node:fs";
import { isRecord } from "../../shared/clean";
import { inTurn } from "../../shared/inTurn";
import { DAY } from "../../shared/times";
import { jsonLog } from "../base/files";
import { GrowingFile, type Line } from "../base/growingFile";
import { createCallCounts, DAYS, type ToolNote } from "./callCounts";

const PRIVATE = 0o600;
/** Few enough bytes that their lines keep nobody waiting. */
const PIECE = 64 * 1024;

function noteOf({ text }: Line): ToolNote | undefined {
  try {
    const note: unknown = JSON.parse(text);
    if (!isRecord(note) || typeof note.tool !== "string" || !Number.isFinite(note.t)) return undefined;
    const [agent = "", project = "", provider = ""] = [note.agent, note.project, note.provider].map(String);
    return { t: note.t as number, agent, project, provider, tool: note.tool };
  } catch {
    return undefined;
  }
}

export type ToolLog = ReturnType<typeof createToolLog>;

export function createToolLog(file: string, now: () => number = Date.now) {
  const log = jsonLog(file, PRIVATE);
  const growing = new GrowingFile(file, PIECE);
  const counts = createCallCounts();
  const turn = inTurn();

  /** A damaged line goes with the old ones, and is no reason to write the file anew. */
  const isOld = (line: Line, oldest: number, damaged = true) => {
    const note = noteOf(line);
    return note ? note.t < oldest : damaged;
  };

  /** The oldest calls stand first. */
  function beginsOld(oldest: number): boolean {
    const first = new GrowingFile(file, PIECE);
    first.look();
    if (first.size === 0) return false;
    for (const lines of first.lines()) return lines.some((line) => isOld(line, oldest, false));
    return false;
  }

  async function prune(): Promise<void> {
    const oldest = now() - DAYS * DAY;
    if (!beginsOld(oldest)) return;
    const next = `${file}.tmp`;
    rmSync(next, { force: true });
    writeFileSync(next, "", { mode: PRIVATE });
    const keep = (lines: Line[]) =>
      appendFileSync(
        next,
        lines
          .filter((line) => !isOld(line, oldest))
          .map(({ text }) => `${text}\n`)
          .join(""),
      );
    const old = new GrowingFile(file, PIECE);
    await old.readOn(() => {}, keep);
    // What was noted meanwhile; from here on nothing can come between.
    old.look();
    for (const lines of old.lines()) keep(lines);
    renameSync(next, file);
  }

  return {
    add: (note: Omit<ToolNote, "t">) => log.append({ t: now(), ...note }),
    /** Drops what is older than 30 days. */
    prune: () => turn(prune),
    /** How often each tool and server was called in the last 30 days. */
    usage: (nameOf: (agent: string) => string | undefined) =>
      turn(async () => {
        await growing.readOn(counts.clear, (lines) => {
          for (const line of lines) {
            const note = noteOf(line);
            if (note) counts.add(note);
          }
        });
        return counts.report(now(), nameOf);
      }),
  };
}
