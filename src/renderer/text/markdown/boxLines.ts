import type { Token, Tokens } from "marked";

const linesIn = (text: string) => text.split("\n").length - 1;
const isList = (token: Token): token is Tokens.List => token.type === "list";

/** Each part begins where the one before it ended; what a list or quote holds has as many lines as it has itself. */
function follow(parts: readonly Token[], from: number, found: number[]): void {
  let line = from;
  for (const part of parts) {
    // It stands first, wherever its notes are.
    if (part.type === "footnotes") continue;
    if (part.type === "list_item" && part.task) found.push(line);
    follow(isList(part) ? part.items : ((part as Tokens.Generic).tokens ?? []), line, found);
    line += linesIn(part.raw);
  }
}

/** The lines of a text that its checkboxes are drawn from, from top to bottom. */
export function boxLines(tokens: readonly Token[]): number[] {
  const found: number[] = [];
  follow(tokens, 0, found);
  return found;
}
