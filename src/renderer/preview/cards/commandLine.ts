// Reads shell command lines for what they do with the agents' browser tool.
import { type BrowserCall, isSubCommand } from "./describe";

/** Behind a line such as "cat <<EOF" stands text for the command, up to that word: where it ends. */
function pastText(command: string, lineStart: number, lineEnd: number): number {
  const mark = /<<-?\s*(["']?)(\w+)\1/.exec(command.slice(lineStart, lineEnd))?.[2];
  const end = mark ? `${command}\n`.indexOf(`\n${mark}\n`, lineEnd) : -1;
  return end < 0 ? lineEnd : end + mark!.length + 1;
}

/** The commands of a command line, each as the words that a shell would see. */
function segments(command: string): string[][] {
  const commands: string[][] = [];
  let words: string[] = [];
  let word: string | undefined;
  let quote = "";
  let lineStart = 0;
  const add = (text: string) => {
    word = (word ?? "") + text;
  };
  const endWord = () => {
    if (word !== undefined) words.push(word);
    word = undefined;
  };
  const endCommand = () => {
    endWord();
    if (words.length) commands.push(words);
    words = [];
  };
  for (let at = 0; at < command.length; at++) {
    const sign = command[at]!;
    const next = command[at + 1];
    if (sign === "\\" && quote !== "'" && next !== undefined) {
      // At a line's end it only says that the line goes on.
      if (next !== "\n") add(next);
      at++;
    } else if (quote) {
      if (sign === quote) quote = "";
      else add(sign);
    } else if (sign === "'" || sign === '"') {
      quote = sign;
      add("");
    } else if (sign === "\n") {
      endCommand();
      at = pastText(command, lineStart, at);
      lineStart = at + 1;
    } else if (sign === ";" || sign === "|") endCommand();
    else if (sign === "&" && next === "&") {
      endCommand();
      at++;
    } else if (/\s/.test(sign)) endWord();
    else add(sign);
  }
  endCommand();
  return commands;
}

/** Without what sends the output elsewhere. */
const withoutRedirects = (words: readonly string[]) =>
  words.filter((word, at) => !/^(?:\d*>|&>)/.test(word) && !(at > 0 && /^(?:\d*>>?|&>)$/.test(words[at - 1]!)));

const WITH_VALUE = new Set(
  "--session --cdp --profile --state --config --session-name --download-path --user-agent --screenshot-format --screenshot-quality --color-scheme".split(
    " ",
  ),
);

function takesNext(option: string, next = ""): boolean {
  if (option === "--headed") return next === "true" || next === "false";
  if (option === "--restore") return !next.startsWith("-") && !isSubCommand(next);
  return WITH_VALUE.has(option);
}

const PROGRAM = /(?:^|\/)agent-browser(?:@[\w.-]+)?$/;

function readCall([program = "", ...words]: readonly string[]): BrowserCall[] {
  if (!PROGRAM.test(program)) return [];
  const given: string[] = [];
  for (let at = 0; at < words.length; at++) {
    const word = words[at]!;
    if (word.startsWith("-")) {
      if (takesNext(word, words[at + 1])) at++;
    } else if (word === "wait" && !given.length) return [{ cmd: word, args: words.slice(at + 1) }];
    else given.push(word);
  }
  const [cmd, ...args] = given;
  return cmd ? [{ cmd, args }] : [];
}

/** Without settings for its environment, and without the program that fetches the tool. */
function bare(words: readonly string[]): readonly string[] {
  const start = words.findIndex((word) => !/^[a-z_]\w*=/i.test(word));
  const command = start < 0 ? [] : words.slice(start);
  if (command[0] !== "npx") return command;
  const tool = command.findIndex((word, at) => at > 0 && !word.startsWith("-"));
  return tool < 0 ? [] : command.slice(tool);
}

const ALL_GIVEN = ["{", "$@", "$*"];

/** Every call of the tool in a command line, also through variables and functions that the line itself defines. */
export function browserCalls(command: string): BrowserCall[] {
  // Few commands are about it, and all of a conversation are looked at.
  if (!command.includes("agent-browser")) return [];
  const shorthands = new Map<string, readonly string[]>();
  /** A function whose body begins on the next line. */
  let begun: string | undefined;
  const define = (name: string, words: readonly string[]) => {
    const body = words.filter((word) => !ALL_GIVEN.includes(word));
    begun = body.length ? undefined : name;
    shorthands.set(name, body);
  };
  return segments(command).flatMap((segment) => {
    const words = withoutRedirects(segment);
    const [first = ""] = words;
    const variable = words.length === 1 && /^([a-z_]\w*)=(.+)$/is.exec(first);
    const isFunction = /^(\w+)\(\)\{?$/.exec(first);
    if (variable) shorthands.set(variable[1]!, segments(variable[2]!)[0] ?? []);
    else if (isFunction) define(isFunction[1]!, words.slice(1));
    else if (begun) define(begun, words);
    else {
      const expanded = words.flatMap((word, at) => {
        const name = /^\$(?:(\w+)|\{(\w+)\})$/.exec(word);
        const called = name ? (name[1] ?? name[2]!) : at === 0 && word;
        return (called && shorthands.get(called)) || [word];
      });
      return readCall(bare(expanded));
    }
    return [];
  });
}
