// An agent's plan as a file: four sections that say what it understood. They may stand anywhere in it.
import type { PlanAnswer, PlanQuestion, PlanReadback } from "./events";

/** Edits and commits in this folder of a worktree are never held. */
export const PLAN_DIR = ".quillmoor";
/** Where agents are told to write it. */
export const PLAN_FILE = `${PLAN_DIR}/plan.md`;
/**
 * Counted without the blanks around it: 240 characters pass, 241 don't.
 */
const GOAL_MAX = 240;

/**
 * In lower case, because headingOf lowers what it finds and sectionsOf compares the two exactly.
 */
const SECTIONS = ["goal", "assumptions", "out of scope", "open questions"] as const;
type Section = (typeof SECTIONS)[number];

type ParsedPlan = { ok: true; plan: PlanReadback } | { ok: false; problems: string[] };

/**
 * Gathers the problems of all four sections before it gives up, so one answer names everything
 * there is to mend. A plan comes back only when there are none; half a plan is never returned.
 */
export function parsePlan(markdown: string): ParsedPlan {
  const sections = sectionsOf(markdown);
  const problems: string[] = [];
  const missing = (section: Section, heading: string, what: string) => {
    if (!sections.has(section)) problems.push(`Missing "## ${heading}": ${what}.`);
  };

  const [goal = "", ...more] = sections.get("goal") ?? [];
  missing("goal", "Goal", "write the goal in one line");
  if (sections.has("goal")) {
    // Checked only where the heading exists; otherwise a file without it would get two problems
    // for one gap.
    if (!goal) problems.push('Goal is empty: write the goal in one line under "## Goal".');
    else if (more.length > 0) problems.push("Goal must be one line.");
    else if (goal.trim().length > GOAL_MAX) problems.push(`Goal is over ${GOAL_MAX} characters: say it in one line.`);
  }
  missing("assumptions", "Assumptions", 'list what you took as given or guessed, or write "none"');
  // The bullet is gone by now, so "- [Guessed] Runs on Linux" arrives as "[Guessed] Runs on Linux"
  // and becomes kind "guessed" with the text "Runs on Linux". The kind is lowered because
  // planCounts compares it exactly.
  const assumptions = itemsOf(sections.get("assumptions")).flatMap((item): PlanReadback["assumptions"] => {
    const [, kind, text] = /^\[(given|guessed)\]\s*(.*)$/i.exec(item) ?? [];
    if (kind !== undefined && text !== undefined) return [{ kind: kind.toLowerCase() as "given" | "guessed", text }];
    problems.push(`Assumption "${item}" starts with neither [given] nor [guessed].`);
    return [];
  });
  missing("out of scope", "Out of scope", 'list what you will not do, or write "none"');
  missing("open questions", "Open questions", 'list what you need to ask, or write "none"');
  const outOfScope = itemsOf(sections.get("out of scope"));
  const questions = questionsOf(sections.get("open questions"));
  // questionsOf takes bullets only, so a question written as plain text would vanish without a
  // word. itemsOf keeps such lines, and the difference between the two shows it.
  if (questions.length === 0 && itemsOf(sections.get("open questions")).length > 0) {
    problems.push('Open questions has no bullet: write each question as one, or "none".');
  }
  if (problems.length > 0) return { ok: false, problems };
  return { ok: true, plan: { goal: goal.trim(), assumptions, outOfScope, questions } };
}

/** The lines under each known heading, without the blank ones. The first heading of a name counts. */
function sectionsOf(markdown: string): Map<Section, string[]> {
  const sections = new Map<Section, string[]>();
  let lines: string[] | undefined;
  for (const line of markdown.split(/\r?\n/)) {
    const title = headingOf(line);
    if (title !== undefined) {
      const section = SECTIONS.find((name) => name === title);
      // An unknown heading, or a known one that comes again, sets this to undefined: the lines
      // under it are dropped until a new known heading. Headings of every level count, so a
      // subheading ends its section, too.
      lines = section && !sections.has(section) ? [] : undefined;
      // The map holds the same array that later lines are pushed to.
      if (section && lines) sections.set(section, lines);
    } else if (line.trim()) lines?.push(line);
  }
  return sections;
}

function headingOf(line: string): string | undefined {
  const [, title] = /^#{1,6}\s+(\S.*)$/.exec(line) ?? [];
  if (title === undefined) return undefined;
  let end = title.length;
  // Takes off closing marks and blanks: "## Open questions ##" becomes "open questions".
  while (end > 0 && /[\s#]/.test(title[end - 1]!)) end -= 1;
  return title.slice(0, end).toLowerCase();
}

/** Also a numbered one, and one with a box to tick. */
function bulletOf(line: string): { indented: boolean; text: string } | undefined {
  // A blank must follow the mark, so "12.5 MB" is no bullet, while "  2) [x] Keep the API" is an
  // indented one with the text "Keep the API".
  const [, indent, text] = /^(\s*)(?:[-*+•]|\d{1,3}[.)])\s+(?:\[[ xX]?\]\s+)?(\S.*)$/.exec(line) ?? [];
  return text === undefined ? undefined : { indented: indent !== "", text: text.trim() };
}

function itemsOf(lines: readonly string[] = []): string[] {
  const items = lines.map((line) => bulletOf(line)?.text ?? line.trim());
  // A single "none" means an empty list, also with a remark behind a punctuation mark, as in "None
  // - all covered". "None of the callers change" stays an item, and so does "none" beside other
  // lines.
  return items.length === 1 && /^none(?:\s*[-–—.,:;(].*)?$/i.test(items[0]!) ? [] : items;
}

function questionsOf(lines: readonly string[] = []): PlanQuestion[] {
  const questions: PlanQuestion[] = [];
  // Without this, "- none" would become a question called "none".
  if (itemsOf(lines).length === 0) return questions;
  for (const bullet of lines.map(bulletOf)) {
    // An indented bullet is an option of the question above it, whatever the depth of its indent.
    if (bullet?.indented) questions.at(-1)?.options.push(bullet.text);
    else if (bullet) questions.push({ text: bullet.text, options: [] });
  }
  return questions;
}

/** What the person answered, by the question's text. */
type Answers = Readonly<Record<string, string>>;

/**
 * The texts of questions are free, so a plain lookup of "constructor" would find what every object
 * inherits and fail on trim. A blank answer counts as none.
 */
const answerTo = ({ text }: PlanQuestion, answers: Answers) =>
  Object.hasOwn(answers, text) ? answers[text]!.trim() : "";

/** The questions that still wait for an answer. */
export const unanswered = ({ questions }: PlanReadback, answers: Answers): string[] =>
  questions.filter((question) => !answerTo(question, answers)).map(({ text }) => text);

/**
 * Keeps the plan's order and leaves out what unanswered would list, so each question turns up in
 * just one of the two.
 */
export const answersOf = ({ questions }: PlanReadback, answers: Answers): PlanAnswer[] =>
  questions
    .map((question) => ({ question: question.text, answer: answerTo(question, answers) }))
    .filter(({ answer }) => answer);

/** "2 given · 1 guessed · 1 question open" */
export function planCounts(plan: PlanReadback, answers: Answers): string {
  const of = (kind: string) => plan.assumptions.filter((assumption) => assumption.kind === kind).length;
  const open = unanswered(plan, answers).length;
  const parts = [
    [of("given"), "given"],
    [of("guessed"), "guessed"],
    [plan.outOfScope.length, "out of scope"],
    [open, `question${open === 1 ? "" : "s"} open`],
  ] as const;
  // Counts of zero are left out: 2 given, 0 guessed, 1 out of scope and 1 open give "2 given · 1
  // out of scope · 1 question open". With nothing left, the joined text is empty and the fallback
  // stands in.
  return (
    parts
      .filter(([count]) => count > 0)
      .map((part) => part.join(" "))
      .join(" · ") || "nothing to check"
  );
}
