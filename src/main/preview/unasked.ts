// Which commands of the browser tool an agent runs without asking: those that act on its own page. The tool can do much
// more (start programs, connect elsewhere, read and write files), and a hostile page can talk an agent into it.
import { existsSync, lstatSync, realpathSync } from "node:fs";
import { dirname, extname, resolve, sep } from "node:path";
import { pathToFileURL } from "node:url";
import { BROWSER_COMMAND } from "../../shared/preview";
import { shellWord } from "../../shared/shellWord";
import { webAddress } from "../../shared/webAddress";

/** Flags that only shape what is read. */
const FLAGS = new Set(["-i", "-c", "--interactive", "--compact", "--json", "--full", "--exact", "--annotate"]);
/** The same with a value after them. */
const WITH_VALUE = new Set([
  ...["-d", "--depth", "-s", "--selector", "--text", "--url", "--load", "--fn", "--name", "--timeout", "--filter"],
]);

/** By sub-command: the first words after it that may stand there, or true for any. */
const HARMLESS: Record<string, true | readonly string[]> = {
  ...{ open: true, goto: true, navigate: true, back: true, forward: true, reload: true, close: [""], snapshot: true },
  ...{ click: true, dblclick: true, type: true, fill: true, press: true, hover: true, focus: true, check: true },
  ...{ uncheck: true, select: true, drag: true, scroll: true, scrollintoview: true, wait: true, eval: true },
  ...{ screenshot: true, highlight: true, console: true, errors: true },
  keyboard: ["type", "inserttext"],
  get: ["text", "html", "value", "attr", "title", "url", "count", "box", "styles"],
  is: ["visible", "enabled", "checked"],
  find: ["role", "text", "label", "placeholder", "alt", "title", "testid", "first", "last", "nth"],
  mouse: ["move", "down", "up", "wheel"],
  set: ["viewport", "device", "media"],
  dialog: ["accept", "dismiss", "status"],
  network: ["requests"],
};
const OPENS = new Set(["open", "goto", "navigate"]);
const PICTURES = new Set([".png", ".jpg", ".jpeg"]);

/** The words of one plain command; undefined when a shell would make more of it than words. */
function wordsOf(command: string): string[] | undefined {
  const words: string[] = [];
  let rest = command.trim();
  while (rest) {
    let word = "";
    let part = partOf(rest);
    if (!part) return undefined;
    while (part) {
      word += part.text;
      rest = rest.slice(part.length);
      part = rest && !/^[ \t]/.test(rest) ? partOf(rest) : undefined;
      if (!part && rest && !/^[ \t]/.test(rest)) return undefined;
    }
    words.push(word);
    rest = rest.replace(/^[ \t]+/, "");
  }
  return words;
}

const PART = /^(?:'([^']*)'|"((?:[^"$`\\]|\\[\s\S])*)"|([\p{L}\p{N}_@.,:/=%+-][\p{L}\p{N}_@.,:/=%+#?!-]*))/u;

function partOf(text: string): { text: string; length: number } | undefined {
  const found = PART.exec(text);
  if (!found) return undefined;
  const [{ length }, single, double, bare] = found;
  // There a backslash stands for itself before all but a few signs; a line's end goes with it.
  const escaped = double?.replace(/\\([$`"\\\n])/g, (_, sign: string) => (sign === "\n" ? "" : sign));
  return { text: single ?? escaped ?? bare ?? "", length };
}

interface UnaskedPlaces {
  /** Where the command would run. */
  folder: string;
  /** The agent's own folder. */
  own: string;
  /** A folder that is no project's. */
  neutral: string;
}

/**
 * How a shell command runs that does nothing but act on the agent's page; null for any other. It runs in the neutral folder:
 * in a project npx takes the tool itself, its node and its shell from files that the project brings along.
 */
export function unaskedForm(command: string, { folder, own, neutral }: UnaskedPlaces): string | null {
  const start = `${BROWSER_COMMAND} `;
  if (!command.startsWith(start)) return null;
  // Both outputs reach the agent in any case.
  const words = wordsOf(command.slice(start.length).replace(/\s+2>&1\s*$/, ""));
  const [does = "", ...rest] = words ?? [];
  const may = Object.hasOwn(HARMLESS, does) ? HARMLESS[does] : undefined;
  if (!may) return null;
  const given: string[] = [];
  const run = [does];
  for (let at = 0; at < rest.length; at++) {
    const word = rest[at] as string;
    run.push(word);
    if (WITH_VALUE.has(word)) {
      const value = rest[++at];
      // The tool knows its own flags wherever they stand.
      if (value === undefined || value.startsWith("-")) return null;
      run.push(value);
    } else if (!word.startsWith("-") || /^-\d+$/.test(word)) {
      given.push(word);
      if (OPENS.has(does)) run.splice(-1, 1, addressOf(word, folder));
      if (does !== "screenshot" || !isPath(word)) continue;
      if (!isOwnPicture(word, folder, own)) return null;
      run.splice(-1, 1, resolve(folder, word));
    } else if (!FLAGS.has(word)) return null;
  }
  if (may !== true && !may.includes(given[0] ?? "")) return null;
  // Without a network npx would wait for the registry, though it has the package.
  const line = `npm_config_prefer_offline=true ${BROWSER_COMMAND} ${run.map(shellWord).join(" ")}`;
  return `(cd ${shellWord(neutral)} && ${line})`;
}

/** The tool takes whatever has no scheme for a safe site: a dev server, and also a file. */
function addressOf(word: string, folder: string): string {
  const file = resolve(folder, word);
  return existsSync(file) ? pathToFileURL(file).href : (webAddress(word) ?? word);
}

/** Besides a file's name a screenshot takes the element to picture. */
const isPath = (word: string) => !/^@e\d+$/.test(word);

function isOwnPicture(name: string, folder: string, own: string): boolean {
  const file = resolve(folder, name);
  if (!PICTURES.has(extname(file).toLowerCase())) return false;
  try {
    // A link must not lead out of the agent's folder.
    const place = `${realpathSync(dirname(file))}${sep}`;
    return (
      place.startsWith(`${realpathSync(own)}${sep}`) && !lstatSync(file, { throwIfNoEntry: false })?.isSymbolicLink()
    );
  } catch {
    return false;
  }
}
