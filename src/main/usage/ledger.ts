// The usage ledger: a file of entries, of which only sums are kept in mind.

import { inTurn } from "../../shared/inTurn";
import { type LedgerEvent, ledgerEvent } from "../agents/doing/ledger";
import { jsonLog } from "../base/files";
import { GrowingFile, type Line } from "../base/growingFile";
import { createBooks } from "./books";
import { createSpending } from "./spending";

/** Few enough bytes that adding up their entries keeps nobody waiting. */
const PIECE = 128 * 1024;

export function createLedger(path: string, mode: number) {
  const log = jsonLog(path, mode);
  let file = new GrowingFile(path, PIECE);
  const turn = inTurn();
  const empty = () => ({ books: createBooks(), spending: createSpending() });
  let sums = empty();
  /** What a full disk kept out of the file. */
  const unsaved: LedgerEvent[] = [];

  function add(event: LedgerEvent) {
    sums.books.add(event);
    sums.spending.add(event);
  }

  function addLine({ text }: Line) {
    let event: LedgerEvent | undefined;
    try {
      event = ledgerEvent(JSON.parse(text));
    } catch {
      // A damaged line costs only itself.
    }
    if (event) add(event);
  }

  function restart() {
    sums = empty();
    unsaved.forEach(add);
  }

  function saveRest() {
    if (unsaved.length === 0) return;
    log.append(...unsaved);
    unsaved.length = 0;
    // They are in the sums, and would be read once more.
    file = new GrowingFile(path, PIECE);
    restart();
  }

  /** The sums with all that was recorded until now. Years of entries are read in pieces, and only once. */
  const read = () =>
    turn(async () => {
      try {
        saveRest();
      } catch {
        // The disk is still full.
      }
      try {
        await file.readOn(restart, (lines) => lines.forEach(addLine));
      } catch {
        // The next reading tries again.
      }
      return sums;
    });

  return {
    record(event: LedgerEvent): void {
      try {
        log.append(event);
        if (unsaved.length > 0) void read();
      } catch {
        unsaved.push(event);
        add(event);
      }
    },
    read,
  };
}
