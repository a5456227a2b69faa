/** A task named in a text, as "todo#12". */
interface TodoRef {
  /** The digits as they are written. */
  id: string;
  start: number;
  end: number;
}

// A bare "#12" is mostly a pull request or an issue elsewhere.
const REF = /(?<![\p{L}\p{N}_#])todo ?#(\d{1,6})(?![\p{L}\p{N}_#])/giu;

export const findTodoRefs = (text: string): TodoRef[] =>
  [...text.matchAll(REF)].map(({ 0: written, 1: id, index }) => ({
    id: id!,
    start: index,
    end: index + written.length,
  }));
