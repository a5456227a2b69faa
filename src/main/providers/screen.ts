// What a program's terminal shows, in one record that everybody asks.
import type { IBufferCell, IBufferLine, Terminal } from "@xterm/headless";

export interface Screen {
  /** The visible rows without trailing blanks. */
  readonly text: string;
  /** From 0, in cells. A program that draws a cursor of its own moves the terminal's along. */
  readonly cursor: { readonly row: number; readonly column: number };
  /** For each row that ends in grey words: where in its text they begin. So programs show what nobody typed. */
  readonly grey: { readonly [row: number]: number };
}

/** No program, or one that has drawn nothing yet. */
export const BLANK: Screen = { text: "", cursor: { row: 0, column: 0 }, grey: {} };

/** The terminals' helpers get its text (`terminalHost.ts`): it may use nothing from outside. */
export function lookAt({ buffer, rows }: Terminal): Screen {
  const PALETTE_GREY = 8;
  const { active } = buffer;
  const cursor = { row: active.cursorY, column: active.cursorX };
  let cell: IBufferCell | undefined;

  /** Where the line's grey end begins, or -1. The letter under the cursor has other colours. */
  function greyEnd(line: IBufferLine, cursorAt: number): number {
    let from = -1;
    for (let column = line.length - 1; column >= 0; column--) {
      cell = line.getCell(column, cell)!;
      if (!cell.getChars().trim()) continue;
      const isGrey = cell.isDim() || (cell.isFgPalette() && cell.getFgColor() === PALETTE_GREY);
      if (!isGrey && (from < 0 || (column !== cursorAt && !cell.isInverse()))) break;
      from = column;
    }
    return from;
  }

  const grey: Record<number, number> = {};
  const texts: string[] = [];
  for (let row = 0; row < rows; row++) {
    const line = active.getLine(active.viewportY + row);
    const text = line?.translateToString(true) ?? "";
    texts.push(text);
    if (!line || !text) continue;
    const from = greyEnd(line, row === cursor.row ? cursor.column : -1);
    if (from >= 0) grey[row] = line.translateToString(false, 0, from).length;
  }
  return { text: texts.join("\n"), cursor, grey };
}
