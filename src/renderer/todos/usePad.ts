// A project's scratch pad while it is shown: its rows, and the file that follows them.

import { useCallback, useEffect, useRef, useState } from "react";
import { errText } from "../../bridge/errors";
import { inTurn } from "../../shared/inTurn";
import { type PadRow, padFromRows, padRows } from "../../shared/todos/pad";
import { keepTyped } from "../ui/keepTyped";
import { qm } from "../ui/qm";
import { together } from "../ui/together";

export interface Row extends PadRow {
  id: number;
}

let lastId = 0;
export const newRow = (row: Partial<PadRow> = {}): Row => ({ title: "", done: false, notes: "", ...row, id: ++lastId });

export const isBlank = ({ title }: PadRow): boolean => title.trim() === "";

/** The last row is there to type into. */
const withBlank = (rows: readonly Row[]): readonly Row[] => {
  const last = rows.at(-1);
  return last && isBlank(last) ? rows : [...rows, newRow()];
};

/** The pad as it is now. Rows that say the same stay the same, and with them the keyboard, also in a blank one. */
export function renewed(before: readonly Row[], after: readonly PadRow[]): readonly Row[] {
  const left = [...before];
  const rows = after.map((row) => {
    const text = padFromRows([row]);
    const at = left.findIndex((one) => padFromRows([one]) === text);
    return at < 0 ? newRow(row) : left.splice(at, 1)[0]!;
  });
  // One may have been begun or emptied just now. When others went, only the last is there to type into.
  const blanks = left.every(isBlank) ? left : left.filter(isBlank).slice(-1);
  for (const blank of blanks) {
    const above = before[before.indexOf(blank) - 1];
    rows.splice(blank === before.at(-1) ? rows.length : rows.indexOf(above!) + 1, 0, blank);
  }
  return withBlank(rows);
}

interface Typed {
  folder: string;
  text: string;
}

/** `rows` is undefined until the pad has come. */
export function usePad(folder: string, lists: readonly string[], onError: (message: string) => void) {
  const [rows, setRows] = useState<readonly Row[]>();
  const [busy, setBusy] = useState(false);
  const latest = useRef({ lists, onError });
  latest.current = { lists, onError };
  const shown = useRef(folder);
  /** By project: its pad's text as it was read or written last. */
  const known = useRef(new Map<string, string>());
  const typed = useRef<Typed>(undefined);
  const sent = useRef<Typed>(undefined);
  const written = useRef<Typed>(undefined);
  const [next] = useState(inTurn);

  const fail = useCallback((error: unknown) => latest.current.onError(errText(error)), []);

  const write = useCallback(async (waiting: Typed) => {
    const { folder, text } = waiting;
    try {
      const pad = await qm.todos.padSet(folder, text, known.current.get(folder));
      written.current = waiting;
      // What was typed since doesn't have the rows of others: its own save brings them.
      const isNewest = typed.current === waiting;
      known.current.set(folder, isNewest ? pad : text);
      if (!isNewest || shown.current !== folder) return;
      const [own, all] = [text, pad].map((each) => padRows(each, latest.current.lists));
      const others = all!.slice(own!.length).map(newRow);
      // Before the row that may be typed into just now.
      if (others.length) setRows((now = []) => withBlank(now.toSpliced(-1, 0, ...others)));
    } catch (error) {
      // The next time it may work.
      if (sent.current === waiting) sent.current = undefined;
      throw error;
    }
  }, []);

  /** Writes what still waits, to the project that it was typed for. One after the other: each goes by what the last gave. */
  const save = useCallback(() => {
    const waiting = typed.current;
    if (!waiting || waiting === sent.current) return next.rest();
    sent.current = waiting;
    return next(() => write(waiting));
  }, [next, write]);

  const load = useCallback(async () => {
    const before = typed.current;
    const text = await qm.todos.padGet(folder);
    const isOnTheWay = typed.current?.folder === folder && typed.current !== written.current;
    // What is typed meanwhile is saved with it, and then the pad comes again.
    if (shown.current !== folder || isOnTheWay || typed.current !== before) return;
    known.current.set(folder, text);
    setRows((now = []) => renewed(now, padRows(text, latest.current.lists)));
  }, [folder]);

  useEffect(() => {
    shown.current = folder;
    setRows(undefined);
    load().catch(fail);
    const stop = qm.onPads(() => void load().catch(fail));
    return together(stop, () => void save().catch(fail));
  }, [folder, load, save, fail]);

  return {
    rows,
    /** The pad is being turned into tasks, or back: what is typed now would get lost. */
    busy,
    change(next: readonly Row[]) {
      const all = withBlank(next);
      setRows(all);
      typed.current = { folder, text: padFromRows(all) };
      keepTyped("pad", () => void save().catch(fail));
    },
    /** Has the main process change the pad, and shows it anew. Gives how many tasks that was about. */
    async run(action: (folder: string) => Promise<number>): Promise<number | undefined> {
      setBusy(true);
      try {
        await save();
        const count = await action(folder);
        await load();
        return count;
      } catch (error) {
        fail(error);
        return undefined;
      } finally {
        setBusy(false);
      }
    },
  };
}
