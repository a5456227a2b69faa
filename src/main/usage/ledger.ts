// The usage ledger: a file of entries, of which only sums are kept in mind.

import { inTurn } from "../../shared/inTurn";
import { type LedgerEvent, ledgerEvent } from "../agents/doing/ledger";
import { timeZone } from "../base/clock";
import { jsonLog } from "../base/files";
import { GrowingFile, type Line } from "../base/growingFile";
import { quietly } from "../base/saving";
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
  /** Where the days of the sums begin and end; empty when all is to be read anew. */
  let zone = timeZone();
  /** What a full disk kept out of the file. */
  const unsaved: LedgerEvent[] = [];
  let isBehind = false;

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

  function save() {
    log.append(...unsaved);
    unsaved.length = 0;
    // What was held back is in the sums, and would be read once more.
    if (isBehind) zone = "";
    isBehind = false;
  }

  return {
    record(event: LedgerEvent): void {
      unsaved.push(event);
      quietly(save);
      if (unsaved.length === 0) return;
      isBehind = true;
      add(event);
    },
    /** The sums with all that was recorded until now. Years of entries are read in pieces, and only once. */
    read: () =>
      turn(async () => {
        if (zone !== timeZone()) {
          zone = timeZone();
          file = new GrowingFile(path, PIECE);
          restart();
        }
        try {
          await file.readOn(restart, (lines) => lines.forEach(addLine));
        } catch {
          // The next reading tries again.
        }
        return sums;
      }),
  };
}
