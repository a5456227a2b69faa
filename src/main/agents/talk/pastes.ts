// Remembers the texts that were pasted into the windows' fields: an agent's model is told which words the person typed.
import { exceptLines, isLong } from "../../../shared/pasted";

const MOST = 10_000;
/** A pasted line of this length is also found inside a longer one. */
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
      // The answer to a form holds the lines as JSON.
      const all = [...lines, ...now, ...now.map((line) => JSON.stringify(line).slice(1, -1))];
      lines = new Set(all.filter(Boolean).slice(-MOST));
    },
    /** Puts signs around the words that the person typed. */
    markTyped: (message: string): string => exceptLines(message, isPasted),
  };
}
