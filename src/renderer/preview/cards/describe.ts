// What one call of the agents' browser tool did, in words.

import { isWebUrl } from "../../../shared/webAddress";
import { clipped, counted } from "../../../shared/words";
import { shortUrl } from "../../chat/cards/mcp/headline";

/** One call of the tool in a command line: its sub-command, and what that was given. */
export interface BrowserCall {
  cmd: string;
  /**
   * Words after the sub-command. Options are already taken out, except for "wait", which keeps
   * them all.
   */
  args: readonly string[];
}

/** What the controls of a page are called, by the references that a snapshot gave them. */
export type Refs = Readonly<Record<string, string>>;

export interface StepSentence {
  verb: string;
  target?: string;
  detail?: string;
  /** The web address that was opened. */
  link?: string;
  /** Where a screenshot was saved. */
  file?: string;
}

/**
 * Of the describers below, only snapshot reads the result.
 */
type Describe = (args: readonly string[], refs: Refs, result?: string) => StepSentence;

/**
 * Empty strings leave no key behind, so "" can be passed for a part that isn't there: say("Read
 * the page", "", "3 controls") has a verb and a detail but no target.
 */
const say = (verb: string, target = "", detail = ""): StepSentence => ({
  verb,
  ...(target && { target }),
  ...(detail && { detail }),
});
const quoted = (text: string) => `“${clipped(text, 60)}”`;
const short = (text: string) => clipped(text, 70);
const refOf = (written: string) => /^@(e\d+)$/.exec(written)?.[1];

/** A control as the page calls it; anything else that names one, as a selector, stays as it was written. */
function named(written = "", refs: Refs): string {
  const ref = refOf(written);
  if (!ref) return short(written);
  // An empty name also ends up as "element e5", so no empty quotes are shown.
  return refs[ref] ? quoted(refs[ref]) : `element ${ref}`;
}

/**
 * Unlike named, it neither quotes nor clips, as the result is tested against SECRET and set into
 * "in …". An empty name stays empty here, and within then adds no detail.
 */
function plain(written = "", refs: Refs): string {
  const ref = refOf(written);
  return ref ? (refs[ref] ?? `element ${ref}`) : written;
}

const within = (field: string) => field && `in ${field}`;
/**
 * The \b keeps "shipping" from matching, while "PIN code" does.
 */
const SECRET = /pass|secret|token|pin\b/i;

const only =
  (verb: string): Describe =>
  () =>
    say(verb);

const onControl =
  (verb: string): Describe =>
  ([first], refs) =>
    say(verb, named(first, refs));

const open: Describe = ([address = ""]) =>
  isWebUrl(address) ? { ...say("Opened", shortUrl(address)), link: address } : say("Opened", short(address));

const type: Describe = ([first, ...rest], refs) => {
  const field = plain(first, refs);
  const text = SECRET.test(field) ? "••••••" : rest.length && quoted(rest.join(" "));
  return say("Typed", text || "", within(field));
};

/**
 * Number("") would be 0, so a missing or blank word is made NaN, which the callers' isFinite
 * checks turn down.
 */
const numberOf = (word = "") => (word.trim() ? Number(word) : Number.NaN);

function screenOf(width: number): string {
  if (width < 600) return "phone";
  return width < 1024 ? "tablet" : "desktop";
}

const set: Describe = ([what, ...values]) => {
  if (what === "device") return say("Resized to", values.join(" "));
  if (what !== "viewport") return say("Changed a browser setting", what);
  const [width, height] = [numberOf(values[0]), numberOf(values[1])];
  // "set viewport 390 844" becomes "390 × 844" with "phone"; if either number is missing, neither
  // is shown.
  return Number.isFinite(width) && Number.isFinite(height)
    ? say("Resized to", `${width} × ${height}`, screenOf(width))
    : say("Resized the page");
};

const wait: Describe = (args, refs) => {
  // Undefined means that the option is absent, "" that it stands last without a value. The checks
  // below therefore compare with undefined.
  const after = (option: string) => (args.includes(option) ? (args[args.indexOf(option) + 1] ?? "") : undefined);
  const [text, url, ms] = [after("--text"), after("--url"), numberOf(args[0])];
  if (text !== undefined) return say("Waited for", quoted(text));
  if (url !== undefined) return say("Waited for the address", short(url));
  if (args.includes("--load")) return say("Waited for the page to load");
  // 1500 reads "1.5 s", 500 reads "500 ms".
  if (Number.isFinite(ms)) return say("Waited", ms >= 1000 ? `${ms / 1000} s` : `${ms} ms`);
  return say("Waited for", named(args[0], refs));
};

const get: Describe = (args, refs) => {
  if (args[0] === "url") return say("Read the address");
  if (args[0] === "title") return say("Read the title");
  return say("Read", args[1] === undefined ? args.join(" ") : named(args[1], refs));
};

const snapshot: Describe = (_args, _refs, result = "") => {
  // Matching just the first digit counts "ref=e12" once. No result, or one without references,
  // leaves the detail out.
  const controls = result.match(/\bref=e\d/g)?.length;
  return say("Read the page", "", controls ? counted(controls, "control") : "");
};

const screenshot: Describe = (args) => {
  const file = args.find((word) => /[/\\]|\.(?:png|jpe?g|webp)$/i.test(word));
  // "$PWD/shots/a.png" and "./shots/a.png" both become "shots/a.png".
  const own = file?.replace(/^\$(?:PWD|\{PWD\})\//, "").replace(/^\.\//, "");
  return { ...say("Took a screenshot"), ...(own && { file: own }) };
};

const cookies: Describe = ([what]) => {
  if (what === "set") return say("Set a cookie");
  return say(what === "clear" ? "Cleared the cookies" : "Read the cookies");
};

const scroll: Describe = ([way = ""]) =>
  say(`Scrolled ${["up", "down", "left", "right"].includes(way) ? way : "down"}`);

/**
 * The keys also steer how command lines are read: takesNext asks isSubCommand whether the word
 * after "--restore" is its value or the command itself. A new key changes both.
 */
const COMMANDS: Readonly<Record<string, Describe>> = {
  ...{ open, goto: open, navigate: open },
  ...{ back: only("Went back"), forward: only("Went forward"), reload: only("Reloaded"), snapshot },
  ...{ click: onControl("Clicked"), dblclick: onControl("Double-clicked"), rightclick: onControl("Right-clicked") },
  ...{ hover: onControl("Hovered over"), focus: onControl("Focused"), fill: type, type },
  press: (keys) => say("Pressed", keys.join(" ")),
  select: ([first, ...rest], refs) =>
    say("Chose", rest.length ? quoted(rest.join(" ")) : "", within(plain(first, refs))),
  ...{ check: onControl("Ticked"), uncheck: onControl("Unticked"), scroll, scrollintoview: onControl("Scrolled to") },
  drag: ([from, to], refs) => say("Dragged", named(from, refs), to && `to ${named(to, refs)}`),
  upload: () => say("Tried to upload a file", "", "not allowed here"),
  download: () => say("Tried to download a file", "", "not allowed here"),
  ...{ set, screenshot, get, eval: only("Ran a script in the page"), wait },
  ...{ tab: only("Looked at the tab"), window: only("Looked at the tab"), cookies },
  ...{ storage: only("Read the page’s storage"), console: only("Read the console"), errors: only("Read the console") },
  close: only("Closed the browser"),
};

/**
 * With hasOwn, inherited names such as "constructor" don't pass, so describeCall can index
 * COMMANDS after this check.
 */
export const isSubCommand = (word: string): boolean => Object.hasOwn(COMMANDS, word);

/** `result` is what the tool answered, where that is known of this call alone. */
export const describeCall = ({ cmd, args }: BrowserCall, refs: Refs, result?: string): StepSentence =>
  isSubCommand(cmd) ? COMMANDS[cmd]!(args, refs, result) : say(`Ran agent-browser ${cmd}`);

/**
 * From '- button "Save" [ref=e5]' it takes button, Save and e5. The lookahead makes the role a
 * whole word, and a quote escaped by a backslash doesn't end the name.
 */
const CONTROL = /^\s*-\s+(\S+)(?!\S)(?:\s+"((?:\\.|[^"\\])*)")?.*?\bref=(e\d+)/;

/** What a snapshot of a page calls its controls; one without a name goes by its role. */
export function refNames(snapshot: string): Refs {
  const names: Record<string, string> = {};
  if (!snapshot.includes("ref=e")) return names;
  for (const line of snapshot.split("\n")) {
    const [, role, name, ref] = CONTROL.exec(line) ?? [];
    // '- textbox [ref=e7]' gives e7 the name "textbox". A reference that comes twice keeps its
    // last name.
    if (ref) names[ref] = name ?? role!;
  }
  return names;
}
