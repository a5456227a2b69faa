// Passwords and keys among a server's arguments. Each is known by the option or the name before it, so that its mask keeps
// the value wherever it stands after an edit.
import { Refusal } from "../../../shared/refusal";
import { MASK, maskUrl, unmaskUrl } from "./secretAddress";

const SECRET_OPTION = /^--?[\w.-]*(?:token|key|secret|password)$/i;
const SECRET_VARIABLE = /^([\w.-]*(?:token|key|secret|password)=)(.+)$/is;
const VARIABLE = /^([\w.-]+=)?(.*)$/s;
const HEADER_OPTION = /^(?:-H|--headers?)$/;
const HEADER = /^([\w-]+:\s*)(.+)$/s;

/** What a shell is to run stands behind it, as one argument. */
const SHELL_OPTION = /^(?:-[a-z]*c|\/c|-command)$/i;
const SHELL_WORD = /(?:"[^"]*"|'[^']*'|[^\s"'])+/g;

/** An argument, or a word of the line that a shell is to run. */
interface Word {
  /** Its place among the arguments, and in that argument. */
  at: number;
  from: number;
  text: string;
}

interface Hidden extends Word {
  /** What stands before the value: "--token=", "API_KEY=", "Authorization: ". */
  before: string;
  value: string;
  masked: string;
  /** By what the person knows it. */
  name: string;
}

type Found = Pick<Hidden, "before" | "value" | "masked" | "name">;

function foundIn(option: string, value: string): Found | undefined {
  if (!value) return undefined;
  if (SECRET_OPTION.test(option)) return { before: "", value, masked: MASK, name: option };
  const [, before, named] = (HEADER_OPTION.test(option) && HEADER.exec(value)) || SECRET_VARIABLE.exec(value) || [];
  if (before && named) return { before, value: named, masked: MASK, name: before.replace(/[:=\s]+$/, "") };
  const [, variable = "", address] = VARIABLE.exec(value)!;
  const masked = maskUrl(address!);
  if (!masked.includes(MASK)) return undefined;
  return { before: variable, value: address!, masked, name: variable.slice(0, -1) || "the address" };
}

function wordsIn(args: readonly unknown[]): Word[] {
  return args.flatMap((arg, at): Word[] => {
    if (typeof arg !== "string") return [];
    if (!SHELL_OPTION.test(String(args[at - 1]))) return [{ at, from: 0, text: arg }];
    return [...arg.matchAll(SHELL_WORD)].map(({ 0: word, index }) => {
      const inner = unquoted(word);
      return { at, from: index + (word.length - inner.length) / 2, text: inner };
    });
  });
}

const unquoted = (word: string): string => /^(["'])([^"']*)\1$/.exec(word)?.[2] ?? word;

function hiddenIn(args: readonly unknown[]): Hidden[] {
  const words = wordsIn(args);
  return words.flatMap((word, n) => {
    const { text } = word;
    const [, start = "", option = "", rest = ""] = /^((--?[\w.-]+)=)(.*)$/s.exec(text) ?? [];
    if (start) {
      const found = foundIn(option, rest);
      return found ? [{ ...word, ...found, before: start + found.before }] : [];
    }
    // What looks like the next option is one: the last one had no value.
    const found = text.startsWith("--") ? undefined : foundIn(words[n - 1]?.text ?? "", text);
    return found ? [{ ...word, ...found }] : [];
  });
}

function rewritten(args: readonly unknown[], hidden: readonly Hidden[], value: (one: Hidden) => string): unknown[] {
  const next = [...args];
  // From the end on, so that the places before keep their numbers.
  for (const one of hidden.toReversed()) {
    const { at, from, text, before } = one;
    const arg = String(next[at]);
    next[at] = arg.slice(0, from) + before + value(one) + arg.slice(from + text.length);
  }
  return next;
}

export const secretArgs = (args: unknown): string[] =>
  Array.isArray(args) ? hiddenIn(args).map(({ value }) => unquoted(value)) : [];

export const maskArgs = (args: readonly unknown[]): unknown[] =>
  rewritten(args, hiddenIn(args), ({ masked }) => masked);

/** A header among arguments that stand without quotes: it ends before the next option. */
const HEADER_IN_LINE = /(\s(?:-H|--headers?)[ =][\w-]+:\s*)\S.*?(?=\s--?\w|$)/gi;

/** The same for a command line, as a program prints it. */
export const maskLine = (line: string): string =>
  String(maskArgs(["-c", line.replace(HEADER_IN_LINE, `$1${MASK}`)])[1]);

/** The value that belongs to a mask, of those alike; none where it can't be told which. */
function valueFor(one: Hidden, sent: readonly Hidden[], kept: readonly Hidden[], alike: (each: Hidden) => string) {
  const now = sent.filter((each) => alike(each) === alike(one));
  const before = kept.filter((each) => alike(each) === alike(one)).map(({ value }) => value);
  // As many as there were: each keeps its own.
  return before.length === now.length || new Set(before).size === 1
    ? (before[now.indexOf(one)] ?? before[0])
    : undefined;
}

/** Puts back what stood behind the masks. */
export function unmaskArgs(sent: readonly unknown[], old: unknown): unknown[] {
  const kept = Array.isArray(old) ? hiddenIn(old) : [];
  const masks = hiddenIn(sent).filter(({ value }) => value.includes(MASK));
  const stray = wordsIn(sent).find(
    ({ text, at, from }) => text.includes(MASK) && !masks.some((one) => one.at === at && one.from === from),
  );
  if (stray) throw new Refusal(`Type a value for ${stray.text}: there is none to keep.`);

  const asShown = ({ name, masked }: Hidden) => `${name} ${masked}`;
  const without = (all: readonly Hidden[], others: readonly Hidden[]) =>
    all.filter((one) => !others.some((other) => asShown(other) === asShown(one)));
  return rewritten(sent, masks, (one) => {
    const isSame = kept.some((each) => asShown(each) === asShown(one));
    // An address that was changed belongs to one that is no longer there as it was.
    const value = isSame
      ? valueFor(one, masks, kept, asShown)
      : valueFor(one, without(masks, kept), without(kept, masks), ({ name }) => name);
    if (one.value !== MASK) return unmaskUrl(one.value, value);
    if (value === undefined) throw new Refusal(`Type a value for ${one.name}: there is none to keep.`);
    return value;
  });
}
