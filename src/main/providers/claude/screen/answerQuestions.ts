// Answers the program's questions key by key. Whatever shows otherwise than expected ends it, with the menu left open.
import type { AskQuestion, QuestionAnswer } from "../../../../shared/events";
import { typeable } from "../../../../shared/typed";
import { oneLine } from "../../../../shared/words";
import type { ScreenIo } from "../../provider";
import type { Screen } from "../../screen";
import { CLEAR_LINE, DOWN, ENTER, LEFT, RIGHT, UP } from "../keys";
import { type AskMenu, parseAsk } from "./ask";
import { DEAF_MS, press, SLOW_MS, until, type Way } from "./press";
import { bare, letters, linesOf } from "./screenShapes";

const TAB_MS = 250;
const MAX_MOVES = 16;
/** Between two pages the screen may be empty for a moment. */
const GAP_MS = 400;
const CLEARED_MS = 300;

const squeeze = (text: string) => text.replace(/[\s│┃]+/g, "");

export const showsQuestion = (question: AskQuestion) => (screen: Screen) => {
  const menu = parseAsk(screen);
  return menu?.kind === "question" && letters(menu.prompt) === letters(question.question);
};

/** The row that ends a page of ticks has no number. */
type Row = number | "done";
const isOn = (menu: AskMenu | null, row: Row) =>
  row === "done" ? menu?.done?.highlighted === true : menu?.cursor === row && !menu.done?.highlighted;

async function moveTo(io: ScreenIo, row: Row): Promise<boolean> {
  for (let moves = 0; moves <= MAX_MOVES; moves++) {
    const menu = parseAsk(io.screen());
    if (!menu || isOn(menu, row)) return menu !== null;
    if (moves === MAX_MOVES) break;
    const down = row === "done" || (menu.cursor < row && !menu.done?.highlighted);
    io.write(down ? DOWN : UP);
    const at = menu.done?.highlighted ? "done" : menu.cursor;
    if (!(await until(io, (screen) => !isOn(parseAsk(screen), at), SLOW_MS))) break;
  }
  return false;
}

/** Not up, where that can be helped: in the message box, which may have come meanwhile, it fetches earlier messages. */
const wayOff = (io: ScreenIo, row: Row): Way => ({ away: row === "done" ? UP : DOWN, back: () => moveTo(io, row) });

/** Presses Enter on a row, until the question is gone. */
async function confirm(io: ScreenIo, question: AskQuestion, row: Row): Promise<boolean> {
  if (!(await moveTo(io, row))) return false;
  const here = showsQuestion(question);
  return press(
    io,
    ENTER,
    (screen) => here(screen) && isOn(parseAsk(screen), row),
    (screen) => !here(screen),
    wayOff(io, row),
  );
}

/** Something stands in the row for words of one's own. */
const isBegun = (screen: Screen, row: number): boolean => !/^(?:$|.*Typesomething)/i.test(rowText(screen, row));

/**
 * Puts the person's words into the row for them. What stands there would go along with any answer: a message that was
 * typed as the question came up, say.
 */
async function type(io: ScreenIo, { options }: AskQuestion, text: string | undefined): Promise<boolean> {
  const row = options.length + 1;
  if (text === undefined && !isBegun(io.screen(), row)) return true;
  if (!(await moveTo(io, row))) return false;
  // A line goes with one press, the break before it with another, which shows nothing.
  for (let vain = 0; vain < 2 && isBegun(io.screen(), row); ) {
    const before = rowText(io.screen(), row);
    io.write(CLEAR_LINE);
    vain = (await until(io, (screen) => rowText(screen, row) !== before, CLEARED_MS)) ? 0 : vain + 1;
  }
  if (text === undefined) return true;
  io.write(text);
  return until(io, (screen) => rowText(screen, row).includes(squeeze(text)), SLOW_MS);
}

async function tick(io: ScreenIo, question: AskQuestion, { picks, other }: QuestionAnswer): Promise<boolean> {
  for (let row = 1; row <= question.options.length; row++) {
    const wanted = picks.includes(row - 1);
    const isRight = (screen: Screen) => parseAsk(screen)?.rows.find(({ n }) => n === row)?.checked === wanted;
    if (isRight(io.screen())) continue;
    if (!(await moveTo(io, row))) return false;
    // It was out of view.
    if (isRight(io.screen())) continue;
    const belongs = (screen: Screen) => isOn(parseAsk(screen), row) && !isRight(screen);
    if (!(await press(io, " ", belongs, isRight, wayOff(io, row)))) return false;
  }
  if (!(await type(io, question, other))) return false;
  if (parseAsk(io.screen())?.done) return confirm(io, question, "done");
  io.write(RIGHT);
  return until(io, (screen) => !showsQuestion(question)(screen), SLOW_MS);
}

async function choose(io: ScreenIo, question: AskQuestion, { picks, other }: QuestionAnswer): Promise<boolean> {
  const [pick] = picks;
  if ((other === undefined && pick === undefined) || !(await type(io, question, other))) return false;
  if (other === undefined) return confirm(io, question, pick! + 1);
  // No arrow leads down from the last row. Once the menu takes Enter for sure, one is enough.
  await io.sleep(DEAF_MS);
  if (!showsQuestion(question)(io.screen())) return false;
  io.write(ENTER);
  return until(io, (screen) => !showsQuestion(question)(screen), SLOW_MS);
}

export async function answerQuestions(
  io: ScreenIo,
  questions: AskQuestion[],
  answers: QuestionAnswer[],
): Promise<boolean> {
  // A line break in a typed answer would be Enter.
  const clean = answers.map(({ picks, other }) =>
    other === undefined ? { picks } : { picks, other: oneLine(typeable(other)) },
  );
  const [first] = questions;
  if (!first || clean.length < questions.length || clean.some(({ other }) => other === "")) return false;

  // The person may have gone to another tab in the terminal. In the input box this key would leave the conversation.
  for (let tab = 0; tab < questions.length && parseAsk(io.screen()) && !showsQuestion(first)(io.screen()); tab++) {
    io.write(LEFT);
    await until(io, showsQuestion(first), TAB_MS);
  }
  for (const [at, question] of questions.entries()) {
    if (!(await until(io, showsQuestion(question), SLOW_MS))) return false;
    if (!(await (question.multiSelect ? tick : choose)(io, question, clean[at]!))) return false;
  }

  if (!(await until(io, (screen) => parseAsk(screen) !== null, GAP_MS))) return true;
  // What the program asked at the same time comes next.
  const isNext = parseAsk(io.screen())?.kind === "question";
  if (isNext && !questions.some((one) => showsQuestion(one)(io.screen()))) return true;
  const isReview = (screen: Screen) => {
    const menu = parseAsk(screen);
    return menu?.kind === "review" && /submit/i.test(menu.rows[0]!.label);
  };
  if (!isReview(io.screen()) || !(await moveTo(io, 1))) return false;
  const belongs = (screen: Screen) => isReview(screen) && isOn(parseAsk(screen), 1);
  return press(io, ENTER, belongs, (screen) => parseAsk(screen) === null, wayOff(io, 1));
}

/** What stands in a row, with the lines it goes on in. */
function rowText(screen: Screen, row: number): string {
  const lines = linesOf(screen);
  const from = lines.findLastIndex((line) => new RegExp(`^\\s*❯?\\s*${row}\\.\\s`).test(line));
  const rest = lines.slice(from + 1);
  const length = rest.findIndex(
    (line) => bare(line) === "" || /^\s*❯?\s*(?:\d+\.\s|(?:Next|Submit)$)|^[\s─━-]{8,}$|enter to select/i.test(line),
  );
  return from < 0 ? "" : squeeze([lines[from], ...rest.slice(0, length < 0 ? undefined : length)].join(""));
}
