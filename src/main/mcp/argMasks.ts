// Passwords and keys among a server's arguments. Each is known by the option or the name before it, so that its mask keeps
// the value wherever it stands after an edit.
import { MASK, maskUrl, unmaskUrl } from "../../shared/mcp/address";
import { Refusal } from "../../shared/refusal";

const SECRET_OPTION = /^--?[\w.-]*(?:token|key|secret|password)$/i;
const SECRET_VARIABLE = /^([\w.-]*(?:token|key|secret|password)=)(.+)$/is;
const VARIABLE = /^([\w.-]+=)?(.*)$/s;
const HEADER_OPTION = /^(?:-H|--headers?)$/;
const HEADER = /^([\w-]+:\s*)(.+)$/s;

interface Hidden {
  /** Its place among the arguments. */
  at: number;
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

function hiddenIn(args: readonly unknown[]): Hidden[] {
  return args.flatMap((arg, at) => {
    if (typeof arg !== "string") return [];
    const [, start = "", option = "", rest = ""] = /^((--?[\w.-]+)=)(.*)$/s.exec(arg) ?? [];
    if (start) {
      const found = foundIn(option, rest);
      return found ? [{ ...found, at, before: start + found.before }] : [];
    }
    const last = args[at - 1];
    // What looks like the next option is one: the last one had no value.
    const found = arg.startsWith("--") ? undefined : foundIn(typeof last === "string" ? last : "", arg);
    return found ? [{ ...found, at }] : [];
  });
}

const rewritten = (args: readonly unknown[], hidden: readonly Hidden[], value: (one: Hidden) => string): unknown[] => {
  const next = [...args];
  for (const one of hidden) next[one.at] = one.before + value(one);
  return next;
};

export const secretArgs = (args: unknown): string[] =>
  Array.isArray(args) ? hiddenIn(args).map(({ value }) => value) : [];

export const maskArgs = (args: readonly unknown[]): unknown[] =>
  rewritten(args, hiddenIn(args), ({ masked }) => masked);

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
  const stray = sent.find((arg, at) => String(arg).includes(MASK) && !masks.some((one) => one.at === at));
  if (stray !== undefined) throw new Refusal(`Type a value for ${stray}: there is none to keep.`);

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
