// What tells one prompt of an agent's program from another that looks alike. An answer names the prompt that was read.
import type { AskQuestion, TerminalMenu } from "./events";

/** A panel without options stays the same while its figures change. */
export const menuKey = ({ title, context, options }: TerminalMenu): string =>
  JSON.stringify([title, options.length ? context : "", options]);

/** The same questions sent again keep their answers; changed ones don't. */
export const questionsKey = (questions: readonly AskQuestion[]): string =>
  JSON.stringify(
    questions.map(({ question, multiSelect, options }) => [question, multiSelect, options.map(({ label }) => label)]),
  );
