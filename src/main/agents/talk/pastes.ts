// What was pasted into the fields of the windows. What the person typed there is theirs to an agent's model, and this isn't.
import { exceptLines, isLong } from "../../../shared/pasted";

const MOST = 10_000;
/** So long a line is known inside another one, too. */
const TELLING = 40;

export type Pastes = ReturnType<typeof createPastes>;

export function createPastes() {
  let lines = new Set<string>();
  const isPasted = (line: string) =>
    lines.has(line.trim()) ||
    (line.length >= TELLING && [...lines].some((one) => one.length >= TELLING && line.includes(one)));
  return {
    add(text: string): void {
      if (!isLong(text)) return;
      const now = text.split("\n").map((line) => line.trim());
      // The answer to a form holds them as JSON.
      const all = [...lines, ...now, ...now.map((line) => JSON.stringify(line).slice(1, -1))];
      lines = new Set(all.filter(Boolean).slice(-MOST));
    },
    /** What the person says, with signs around what they typed. */
    markTyped: (message: string): string => exceptLines(message, isPasted),
  };
}
