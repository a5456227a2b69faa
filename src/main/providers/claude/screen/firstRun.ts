// What Claude Code asks the first time it runs in a config folder. Most of it can't be skipped.
import type { ScreenMenu } from "../../provider";
import type { Screen } from "../../screen";
import { boxBelow, isBlank, isRule, linesOf, OPTION } from "./screenShapes";

/**
 * Recognizes five setup screens by their fixed wording and turns each into a menu. firstRunScreen
 * cuts the screen into lines and hands them to one reader after the other, with a search that
 * ignores wording which no longer counts. The first result wins, and null means that no reader
 * matched. Options come from plainList, from numbered rows or from the reader itself, and menu
 * fills in what a reader leaves out. Nothing is kept between calls, and no key is pressed here.
 */
const KEY_HINT = /\b(?:enter|esc) to /i;

/** A list without numbers: behind the title block and the blank lines below it, up to the next gap. */
function plainList(lines: readonly string[], from: number): { options: string[]; highlighted: number } {
  // A start below 0 skips both loops and gives an empty list, which the callers turn down because
  // they want at least two options.
  let at = from < 0 ? lines.length : from;
  while (at < lines.length && !isBlank(lines[at]!)) at++;
  while (at < lines.length && isBlank(lines[at]!)) at++;
  const rows: string[] = [];
  for (; at < lines.length; at++) {
    const line = lines[at]!;
    if (isBlank(line) || isRule(line) || /^\s*╌{8,}/.test(line) || KEY_HINT.test(line)) break;
    rows.push(line.trim());
  }
  const highlighted = Math.max(
    0,
    rows.findIndex((row) => row.startsWith("❯")),
  );
  // The cursor stands before the tick, so it has to go first: "❯ ✔ Dark mode" becomes "✔ Dark
  // mode", then "Dark mode".
  return { options: rows.map((row) => row.replace(/^❯\s*/, "").replace(/^✔\s*/, "").trim()), highlighted };
}

type Reader = (lines: readonly string[], last: (words: string) => number) => ScreenMenu | null;

const menu = (title: string, rest: Partial<ScreenMenu>): ScreenMenu => ({
  title,
  context: "",
  options: [],
  highlighted: 0,
  hint: "",
  ...rest,
});

const block = (lines: readonly string[], joiner = "\n") =>
  lines
    .map((line) => line.trim())
    .filter(Boolean)
    .join(joiner);

const hintBelow = (lines: readonly string[], from: number, instead: string) =>
  lines.find((line, at) => at >= from && /enter to/i.test(line))?.trim() ?? instead;

const theme: Reader = (lines, last) => {
  const title = "Choose the text style that looks best with your terminal";
  const at = last(title);
  const list = plainList(lines, at);
  if (list.options.length < 2) return null;
  const hint = hintBelow(lines, at, "Enter to choose");
  // The hint decides whether Esc is offered. The wording used when none is found names no Esc, so
  // that menu can't be cancelled either.
  return menu(title, { ...list, hint, ...(/esc to/i.test(hint) ? {} : { cancellable: false }) });
};

const apiKey: Reader = (lines, last) => {
  const title = "Detected a custom API key in your environment";
  const at = last(title);
  const question = last("Do you want to use this API key?");
  const list = plainList(lines, question);
  if (at < 0 || question < at || list.options.length < 2) return null;
  const hint = hintBelow(lines, question, "Enter to confirm · Esc to cancel");
  // Its answers are a plain yes and no.
  return menu(title, { ...list, context: block(lines.slice(at + 1, question + 1)), hint });
};

const login: Reader = (lines, last) => {
  const at = last("Select login method:");
  const list = lines.slice(at + 1);
  const rows = list.flatMap((line, from) => {
    const row = line.match(OPTION);
    if (!row) return [];
    // A long one goes on in the next lines.
    const more = list.slice(from + 1);
    // A label runs on to the next blank line, option or key hint. With none of them below, end is
    // -1 and the rest of the screen belongs to it.
    const end = more.findIndex((next) => isBlank(next) || OPTION.test(next) || KEY_HINT.test(next));
    const rest = block(more.slice(0, end < 0 ? undefined : end), " ");
    return [{ cursor: row[2] !== "", label: `${row[5]!.trim()} ${rest}`.trim() }];
  });
  // Without the title, at is -1 and the rows came from the whole screen, so they count only after
  // this check.
  if (at < 0 || rows.length < 2) return null;
  const rule = lines.findLastIndex((line, row) => row < at && isRule(line));
  // Rows drawn only with dots, stars and blocks would end up as noise in the context, which is
  // joined into one line.
  const above = lines.slice(rule + 1, at).filter((line) => !/^[\s.*░▓█▄]+$|^\s*Welcome to Claude Code/.test(line));
  return menu("Select login method", {
    context: block(above, " "),
    options: rows.map((row) => row.label),
    highlighted: Math.max(
      0,
      rows.findIndex((row) => row.cursor),
    ),
    hint: "Enter to select",
    ...(list.some((line) => /\besc to cancel\b/i.test(line)) ? {} : { cancellable: false }),
  });
};

const browserLogin: Reader = (_lines, last) => {
  if (last("Paste code here if prompted") < 0 && last("Browser didn't open? Use the url below to sign in") < 0)
    return null;
  return menu("Sign in to Claude Code", {
    context:
      "Claude Code opened a page in your browser to sign in; if it did not, it shows an address in the terminal. " +
      "Finish there, and paste the code the page gives you into the terminal.",
    cancellable: false,
    terminalOnly: true,
  });
};

const security: Reader = (lines, last) => {
  const at = last("Security notes:");
  const end = lines.findIndex((line, row) => row > at && /press enter to continue/i.test(line));
  if (at < 0 || end < 0) return null;
  return menu("Security notes", {
    context: block(lines.slice(at + 1, end)),
    options: ["Continue (Enter)"],
    hint: "Press Enter to continue",
    cancellable: false,
  });
};

export function firstRunScreen(screen: Screen): ScreenMenu | null {
  const lines = linesOf(screen);
  const last = (words: string) => {
    const at = lines.findLastIndex((line) => line.includes(words));
    // Wording above an input box or a rule is treated as absent. With the title in row 5 and a
    // rule in row 9 the result is -1, so a reader may rely on finding no rule below its title.
    return boxBelow(lines, at) || lines.slice(at + 1).some(isRule) ? -1 : at;
  };
  for (const read of [theme, apiKey, login, browserLogin, security]) {
    const found = read(lines, last);
    if (found) return found;
  }
  return null;
}
