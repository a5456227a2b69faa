import { baseName } from "../../../../shared/paths";
import { clipped, oneLine } from "../../../../shared/words";

// Command lines in words.

const unquote = (word: string) => word.replace(/^(["'])(.*)\1$/s, "$2");
/**
 * The quoted forms stand first, so "a b.txt" stays one word; \S+ alone would break it at the
 * space.
 */
const WORD = /"[^"]*"|'[^']*'|\S+/g;
/**
 * The > must follow a space or the start, and a bare name can't begin with &, so neither 2>&1 nor
 * >&2 passes for a file.
 */
const TARGET = /(?:^|\s)>>?\s*("[^"]*"|'[^']*'|[^\s;&|<>]+)/;
/** A here-document with all its lines; the first group is the opener. */
const HEREDOC =
  /(<<-?[ \t]*["']?(\w+)["']?)[^\n]*(?:\n(?![ \t]*\2[ \t]*(?:\n|$))[^\n]*)*(?:\n[ \t]*\2[ \t]*(?=\n|$))?/g;
/**
 * Without this cut, `cat <<EOF` would have <<EOF as an operand and be told as a file that was
 * read.
 */
const OPENER = /<<-?[ \t]*["']?\w+["']?.*$/s;

const GIT: Readonly<Record<string, string>> = {
  status: "Checked git status",
  diff: "Looked at the changes",
  log: "Read the git history",
  add: "Staged changes",
  commit: "Committed",
  push: "Pushed",
  pull: "Pulled",
  checkout: "Switched branch",
  branch: "Looked at branches",
  merge: "Merged",
  stash: "Stashed changes",
  show: "Looked at a commit",
};

interface Call {
  command: string;
  program: string;
  args: string[];
  operands: string[];
  /** The file that the output goes to. */
  target?: string;
}

/**
 * Undefined, false and an empty string all mean that the rule has nothing to say, which lets rules
 * end in a plain `&&`.
 */
type Sentence = string | undefined | false;

/** What stands without dashes, less the values of options that take one. */
function operandsOf(args: readonly string[], withValue: readonly string[] = []): string[] {
  // A lone "-" is kept as an operand. With GREP_VALUES, `-g '*.ts' foo src` leaves foo and src,
  // since the word after -g is its value.
  return args.filter((arg, i) => (arg === "-" || !arg.startsWith("-")) && !withValue.includes(args[i - 1] ?? ""));
}

const GREP_VALUES = ["-e", "-A", "-B", "-C", "-m", "--include", "--exclude", "-g", "--type"];

function search({ args }: Call): Sentence {
  const [pattern, ...places] = operandsOf(args, GREP_VALUES);
  if (pattern === undefined) return undefined;
  const where = places.length > 1 ? `${places.length} places` : places[0];
  return `Searched for “${clipped(pattern, 40)}”${where ? ` in ${where}` : ""}`;
}

function printed({ args, operands }: Call): Sentence {
  const [, from, to] = /^(\d+)(?:,(\d+))?p$/.exec(operands[0] ?? "") ?? [];
  // Only a plain print is told: -n as a word of its own, a script like 10,40p or 7p, and a file
  // after it. Other sed calls fall back to the command.
  if (!from || operands.length < 2 || !args.includes("-n")) return undefined;
  return `Read ${to ? `lines ${from}–${to}` : `line ${from}`} of ${operands.at(-1)}`;
}

function ranPackage({ command, program, args }: Call): Sentence {
  const words = args.filter((arg) => !arg.startsWith("-")).join(" ");
  // Has to come before the unit tests: `npx playwright test` also holds the word "test".
  if (/\b(?:playwright|e2e)\b/.test(words) || command.includes("playwright")) return "Ran the end-to-end tests";
  if (["pytest", "vitest", "jest"].includes(program) || /\b(?:tests?|vitest|jest)\b/.test(words))
    return "Ran the tests";
  if (/\b(?:build|dist|pack)\b/.test(words)) return "Built the project";
  // Looks at the first word alone, so "add" or "i" further on doesn't count as installing.
  if (/\b(?:install|add|i)\b/.test(words.split(" ")[0]!)) return "Installed packages";
  return /\b(?:typecheck|tsc|lint)\b/.test(words) && "Checked types";
}

const onFirst = (verb: string, otherwise: string) => (call: Call) => `${verb} ${call.operands[0] ?? otherwise}`;
/**
 * Takes the last operand because `head -n 20 a.c` leaves both 20 and a.c.
 */
const edge = (end: string) => (call: Call) => call.operands.length > 0 && `Read the ${end} of ${call.operands.at(-1)}`;
const wrote = ({ target }: Call) => target && `Wrote ${target}`;
const ranScript = ({ operands: [script] }: Call) => script && !script.startsWith("-") && `Ran ${script}`;

const RULES: Readonly<Record<string, (call: Call) => Sentence>> = {
  cat: (call) => {
    const { operands } = call;
    const files = operands.length > 1 ? `${operands.length} files` : operands[0];
    // Writing goes first: in `cat a > b` the operands are a, > and b, which would otherwise read
    // as 3 files.
    return wrote(call) || (files && `Read ${files}`);
  },
  echo: wrote,
  printf: wrote,
  tee: ({ operands: [file] }) => file && `Wrote ${file}`,
  sed: printed,
  head: edge("start"),
  tail: edge("end"),
  grep: search,
  rg: search,
  egrep: search,
  ls: onFirst("Listed", "the folder"),
  find: ({ operands: [place] }) => `Found files${place ? ` under ${place}` : ""}`,
  mkdir: onFirst("Created", "a folder"),
  rm: onFirst("Deleted", "files"),
  cp: onFirst("Copied", "files"),
  mv: onFirst("Moved", "files"),
  curl: onFirst("Fetched", "a page"),
  wget: onFirst("Fetched", "a page"),
  git: ({ args }) => {
    // Skips leading options: `git --no-pager log -3` gives log. With no such word the empty string
    // isn't in GIT, so no sentence comes out.
    const word = args.find((arg) => !arg.startsWith("-")) ?? "";
    return Object.hasOwn(GIT, word) && GIT[word];
  },
  npm: ranPackage,
  pnpm: ranPackage,
  yarn: ranPackage,
  npx: ranPackage,
  bun: ranPackage,
  pytest: ranPackage,
  vitest: ranPackage,
  jest: ranPackage,
  tsc: () => "Checked types",
  python: ranScript,
  python3: ranScript,
  node: ranScript,
};

/** What one simple command did, or undefined when no rule knows it. */
function summarizeOne(command: string): string | undefined {
  const [first, ...args] = (command.match(WORD) ?? []).map(unquote);
  const program = baseName(first ?? "");
  const target = TARGET.exec(command)?.[1];
  const call = { command, program, args, operands: operandsOf(args), target: target && unquote(target) };
  // hasOwn keeps inherited names out: a program called "constructor" would otherwise find a
  // function that is no rule.
  return (Object.hasOwn(RULES, program) && RULES[program]!(call)) || undefined;
}

/** A title for a shell command. */
export function bashTitle(input: Record<string, unknown>): string {
  const { command, description } = input;
  if (typeof description === "string" && description.trim()) return description.trim();
  const whole = typeof command === "string" ? command.trim() : "";
  // Here-documents go before the split, or && and line breaks inside their bodies would make extra
  // parts. Empty parts are dropped so that "+n more" doesn't count them.
  const parts = whole
    .replace(HEREDOC, "$1")
    .replace(/^cd\s+(?:"[^"]*"|'[^']*'|\S+?)\s*(?:&&|;)\s*/, "")
    .split(/\s*(?:&&|;|\n)\s*/)
    .filter(Boolean);
  // Cuts at the first single |, as what follows only handles the output; the lookarounds leave ||
  // alone.
  const first = (parts[0] ?? "")
    .replace(/\s*(?<!\|)\|(?!\|).*$/s, "")
    .replace(OPENER, "")
    .trim();
  const sentence = summarizeOne(first);
  if (sentence) return parts.length > 1 ? `${sentence} (+${parts.length - 1} more)` : sentence;
  // Uses the whole command, with its cd and here-document, not just the part that no rule knew.
  return clipped(oneLine(whole), 72) || "a command";
}
