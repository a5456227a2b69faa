// What tells one prompt of an agent's program from another that looks alike. An answer names the prompt that was read.
import type { AskQuestion, TerminalMenu } from "./events";

/** A panel without options stays the same while its figures change. */
export const menuKey = ({ title, context, options }: TerminalMenu): string =>
  JSON.stringify([title, options.length ? context : "", options]);

const TICK = /^\[[✔ ]\] /;
export const withoutTick = (option: string): string => option.replace(TICK, "");

/** Undefined for an option that can't be ticked. */
export const isTicked = (option: string): boolean | undefined =>
  TICK.test(option) ? !option.startsWith("[ ]") : undefined;

/** An option as it stands once it was chosen: a tick in it changes, all else stays. */
export const chosen = (option: string): string => option.replace(TICK, (tick) => (tick === "[ ] " ? "[✔] " : "[ ] "));

/** The same for a list in which something was ticked: it need not be read again. */
export const listKey = (menu: TerminalMenu): string => menuKey({ ...menu, options: menu.options.map(withoutTick) });

/** The same questions sent again keep their answers; changed ones don't. */
export const questionsKey = (questions: readonly AskQuestion[]): string =>
  JSON.stringify(
    questions.map(({ question, multiSelect, options }) => [question, multiSelect, options.map(({ label }) => label)]),
  );
