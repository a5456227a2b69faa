// What became of each message that was said to an agent's program, as far as the agent's record keeps it.

export type Fate =
  /** Its program ended before taking it up: the next one is told. */
  | "waits"
  /** Stands in the program's box. */
  | "typed"
  /** Its Enter was pressed. */
  | "entered"
  /** The program seems not to have it: it is said again. */
  | "missed"
  /** The program has it; a hook of the person's may still refuse it. */
  | "taken"
  /** In the program's queue or in a turn: its conversation knows more. */
  | "kept"
  /** Out of the program again, where it began no turn. */
  | "returned"
  /** Out of the program again, whose conversation still ends with it. */
  | "stopped";

export interface KeptSaid {
  readonly id: string;
  readonly text: string;
  readonly fate: Fate;
  /** When it was stopped, and its place in the conversation where that is known. */
  readonly stop?: { at: number; item?: string };
}

const IN_PROGRAM = new Set<Fate>(["entered", "taken", "kept"]);

/** The program has it, as far as anybody knows. */
export const isInProgram = ({ fate }: Pick<KeptSaid, "fate">): boolean => IN_PROGRAM.has(fate);

/** What the next program is told first. */
export const undeliveredIn = <Of extends KeptSaid>(said: readonly Of[] = []): Of[] =>
  said.filter(({ fate }) => fate === "waits");

/** The shell commands that it was told. */
export function shellCommands<Of extends KeptSaid>(said: readonly Of[] = []): Of[] {
  const told = said.filter(isInProgram);
  // The same words may have been said to the agent since; of a command said twice one is enough.
  const isSaid = (command: string, from: number) =>
    told.some(({ text }, at) => at > from && (text === command || text === withoutMark(command)));
  return told.filter(({ text }, at) => text.startsWith("!") && !isSaid(text, at));
}

/** Its queue keeps them without their mark. */
export const shellLines = (said?: readonly KeptSaid[]): string[] =>
  shellCommands(said).map(({ text }) => withoutMark(text));
const withoutMark = (text: string) => text.slice(1).trim();
