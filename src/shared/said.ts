// What became of each message that was said to an agent's program, as far as the agent's record keeps it.
import { isCompaction } from "./queue";

export type Fate =
  /** Undelivered: its program ended first, and the next one gets it. */
  | "waits"
  /** Stands in the program's input box. */
  | "typed"
  /** Its Enter was pressed. */
  | "entered"
  /** The program seems not to have got it: it is said again. */
  | "missed"
  /** The program has it; a hook of the person's may still refuse it. */
  | "taken"
  /** In the program's queue or in a turn: its conversation knows more. */
  | "kept"
  /** Back from the program, where it began no turn. */
  | "returned"
  /** Back from the program, whose conversation still ends with it. */
  | "stopped";

export interface KeptSaid {
  readonly id: string;
  readonly text: string;
  readonly fate: Fate;
  /** When Enter was pressed on the message since it last came back, or on the one that says it again. */
  readonly enteredAt?: number;
  /** When the message was stopped, and its item in the conversation where that is known. */
  readonly stop?: { at: number; item?: string };
}

const IN_PROGRAM = new Set<Fate>(["entered", "taken", "kept"]);

/** The program has the message, as far as anybody knows. */
export const isInProgram = ({ fate }: Pick<KeptSaid, "fate">): boolean => IN_PROGRAM.has(fate);

/** The messages that the next program gets first. */
export const undeliveredIn = <Of extends KeptSaid>(said: readonly Of[] = []): Of[] =>
  said.filter(({ fate }) => fate === "waits");

/** The last "/compact" that the program got. */
export const lastCompaction = <Of extends KeptSaid>(said: readonly Of[] = []): Of | undefined =>
  said.findLast((message) => isInProgram(message) && isCompaction(message.text));

/** The shell commands that the program got. */
export function shellCommands<Of extends KeptSaid>(said: readonly Of[] = []): Of[] {
  const inProgram = said.filter(isInProgram);
  // The same words may have been a message since; of a command said twice one is enough.
  const isRepeated = (command: string, from: number) =>
    inProgram.some(({ text }, at) => at > from && (text === command || text === withoutMark(command)));
  return inProgram.filter(({ text }, at) => text.startsWith("!") && !isRepeated(text, at));
}

/** The same commands as the program's queue keeps them: without "!". */
export const shellLines = (said?: readonly KeptSaid[]): string[] =>
  shellCommands(said).map(({ text }) => withoutMark(text));
const withoutMark = (text: string) => text.slice(1).trim();
