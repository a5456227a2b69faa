// A task's story as dated lines, from its beginning to its end.
import { formatDuration } from "../../../shared/times";
import { clipped, counted } from "../../../shared/words";
import type { StepLogEntry } from "../../../shared/workflows/events";
import { auditSetAside, pendingPlans } from "../../../shared/workflows/questions";
import type { Run, RunTrouble } from "../../../shared/workflows/run";
import { troubleWords } from "./track";

/**
 * Here "you" marks an approval, a pressed run or a plan still waiting, "wait" only a request to
 * skip, and "add" only an added item.
 */
type StoryKind = "ok" | "trouble" | "bad" | "you" | "skip" | "add" | "wait";

export interface StoryLine {
  /** After the run began, in ms. */
  at: number;
  kind: StoryKind;
  text: string;
  /** The name of the step it is about. */
  step?: string;
  /** A second, quieter sentence. */
  sub?: string;
  /** A command that failed. */
  fail?: Pick<RunTrouble, "label" | "command" | "error">;
  /** A commit, which views may fold; `flagged` when it was made outside the task. */
  commit?: { flagged: boolean };
}

/** With the time itself, before the lines are put in order. */
type Told = Omit<StoryLine, "at"> & { t: number };

const times = (count: number) => (count === 1 ? "once" : `${count} times`);
const quoted = (text: string) => `“${clipped(text, 80)}”`;

/**
 * Falls back to the id, so an entry still gets a label when the run has no workflow or the
 * workflow lacks that step.
 */
const stepNamer =
  ({ workflow }: Run) =>
  (id: string) =>
    workflow?.steps.find((step) => step.id === id)?.name ?? id;

/** Lines of the same moment keep the order in which they are listed here. */
export function timelineOf(run: Run, now: number): StoryLine[] {
  // The opening line is listed first so that it stays ahead of others stamped with the same
  // millisecond. It also tells of round one, which is why the follow-up lines leave that round
  // out.
  const lines: Told[] = [
    beginning(run),
    ...run.rounds
      .slice(1)
      .map(({ n, startedAt }): Told => ({ t: startedAt, kind: "ok", text: `Follow-up round ${n} began` })),
    ...planLine(run, now),
    ...checkLines(run),
    ...auditLine(run),
    ...run.additions.map(({ text, t }): Told => ({ t, kind: "trouble", text: `Added to the plan: ${quoted(text)}` })),
    ...(run.landed ? [{ t: run.landed.t, ...landing(run, run.landed) }] : []),
    ...addedItems(run),
    ...roundLines(run),
    ...troubleLines(run),
    ...skipQuestion(run),
    ...ending(run),
  ];
  // Turns clock times into offsets: an entry 90000 ms after the start gets `at` 90000. The order
  // promised for equal moments rests on the sort being stable.
  return lines.map(({ t, ...line }) => ({ at: t - run.startedAt, ...line })).sort((a, b) => a.at - b.at);
}

function beginning({ auto, startedAt: t, workflow }: Run): Told {
  if (auto) return { t, kind: "bad", text: "Began from a commit: the agent never said it had started the task" };
  return { t, kind: "ok", text: `Began by the agent${workflow ? ` · ${workflow.name}` : ""}` };
}

function planLine(run: Run, now: number): Told[] {
  // Only the first round's plan is told here; a plan sent in a later round gets no line from this.
  const plan = run.rounds[0]?.plan;
  if (!plan) return [];
  // A plan without a decision time is dated by its submission, so its line always has a moment to
  // stand at.
  const { state, submittedAt, decidedAt: t = submittedAt, waitedMs = 0, sentBack = 0 } = plan;
  const waited = formatDuration(waitedMs);
  switch (state) {
    case "approved": {
      // Serves as text and as flag: with `sentBack` 2 it reads ", sent back 2 times" and turns the
      // line to "trouble"; with 0 it is empty and the line stays "ok".
      const back = sentBack > 0 ? `, sent back ${times(sentBack)}` : "";
      return [{ t, kind: back ? "trouble" : "ok", text: `Plan approved after ${waited}${back}` }];
    }
    case "released":
      return [{ t, kind: "bad", text: `Plan sent, then you lifted the hold after ${waited} without approving it` }];
    case "changes":
      // The state alone proves that it went back at least once, so a missing or zero count is told
      // as "once".
      return [{ t, kind: "trouble", text: `Plan sent back ${times(sentBack || 1)}: waiting for the agent` }];
    case "submitted": {
      // The plan is matched by identity, not by content: a copy of it would fail this test and be
      // told as never answered.
      if (!pendingPlans([run]).some(({ round }) => round.plan === plan))
        return [{ t: submittedAt, kind: "trouble", text: "Plan sent, but never answered" }];
      const ago = formatDuration(now - submittedAt);
      return [{ t: submittedAt, kind: "you", text: `Plan sent ${ago} ago: waiting for you` }];
    }
  }
}

/**
 * Gives one line for each check step that has a result, however many tries it took, dated by its
 * last result. The rounds are read in order, so tries are counted across follow-ups as well.
 */
function checkLines({ workflow, rounds }: Run): Told[] {
  const checks = workflow?.steps.filter(({ kind }) => kind === "check") ?? [];
  return checks.flatMap(({ id, name }): Told[] => {
    const results = rounds.flatMap((round) => round.checks.filter(({ step }) => step === id));
    const last = results.at(-1);
    if (!last) return [];
    const label = checks.length > 1 ? name : "Check";
    const failed = results.filter(({ ok }) => !ok).length;
    if (last.ok && failed === 0) return [{ t: last.t, kind: "ok", text: `${label} passed first time` }];
    // From here at least one try failed. Results of fail, fail, ok give "failed 2 times, passed on
    // try 3", because the try number counts every result and not just the failures.
    const text = `${label} failed ${times(failed)}`;
    if (last.ok) return [{ t: last.t, kind: "trouble", text: `${text}, passed on try ${results.length}` }];
    // Asked only when the last result is a failure; a skip in any round counts, not just in the
    // round of that result.
    const skipped = rounds.some(({ steps }) => steps.some(({ step, state }) => step === id && state === "skipped"));
    return [{ t: last.t, kind: "bad", text: `${text}${skipped ? ", then you skipped it" : ""}` }];
  });
}

function auditLine(run: Run): Told[] {
  const { audit } = run;
  if (!audit) return [];
  const { t } = audit;
  if (audit.state === "failed") return [{ t, kind: "trouble", text: `Review could not run: ${audit.reason}` }];
  const { findings } = audit;
  if (findings.length === 0) return [{ t, kind: "ok", text: "Review found nothing" }];
  // Findings already seen are left out of both the number and the quote: with five findings of
  // which two are unseen, the line speaks of two and quotes the first of those.
  const unseen = findings.filter(({ seen }) => !seen);
  const [first] = unseen;
  if (!first) return [{ t, kind: "trouble", text: `Review found ${counted(findings.length, "thing")}, all seen` }];
  const things = counted(unseen.length, "thing");
  // Setting the review aside changes the wording only; the line is "bad" either way and keeps the
  // time of the review itself.
  const text = auditSetAside(run)
    ? `You set the review aside with ${things} not looked at`
    : `Review found ${things} you did not look at`;
  return [{ t, kind: "bad", text: `${text}: ${quoted(first.text)}` }];
}

/**
 * Has no `g` flag, so `test` carries no position from one reason to the next and the filters below
 * can share it.
 */
const BYPASSED = /^Pushed without the hold:?\s*/;
const withoutStop = (text: string) => text.replace(/\.$/, "");

/** How the work came to its base, or to the others. */
export function landing(run: Run, { how, held, merged }: NonNullable<Run["landed"]>): Pick<StoryLine, "kind" | "text"> {
  // "Pushed" needs a workflow with a "pr" step and work that isn't merged yet; in every other case
  // the word is "Landed".
  const verb = !merged && run.workflow?.steps.some(({ kind }) => kind === "pr") ? "Pushed" : "Landed";
  if (how === "checked") {
    if (auditSetAside(run)) return { kind: "trouble", text: `${verb} with the review set aside` };
    return { kind: "ok", text: "Landed after the checks" };
  }
  // Reasons become parts of one sentence, so each loses its full stop and its capital. The capital
  // goes only when a small letter follows: "Plan not approved." becomes "plan not approved", while
  // "CI failed." keeps "CI".
  const unmet = held
    .filter((reason) => !BYPASSED.test(reason))
    .map((reason) => withoutStop(reason).replace(/^[A-Z](?=[a-z])/, (letter) => letter.toLowerCase()));
  const bypassed = held
    .filter((reason) => BYPASSED.test(reason))
    .map((reason) => `The hold itself was skipped: ${withoutStop(reason.replace(BYPASSED, ""))}.`);
  const text = [`${verb} anyway.`, ...(unmet.length > 0 ? [`Not met: ${unmet.join("; ")}.`] : []), ...bypassed];
  return { kind: "bad", text: text.join(" ") };
}

/**
 * The states that put a step behind the run. A refusal, a send-back, a reopening or a rerun
 * doesn't.
 */
const THROUGH: readonly string[] = ["done", "skipped", "approved"];

function addedItems({ items, workflow, rounds }: Run): Told[] {
  // Entries that belong to an added item are left out, as they tell how that item went and not how
  // far the run itself had come.
  const own = rounds.flatMap(({ steps }) => steps).filter(({ item }) => item === undefined);
  const planned = rounds.flatMap(({ plan }) =>
    plan?.state === "approved" || plan?.state === "released" ? (plan.decidedAt ?? plan.submittedAt) : [],
  );
  return items.map(({ title, t }) => {
    const before = own.filter((entry) => entry.t <= t && THROUGH.includes(entry.state));
    // A plan has no entry of its own: it was decided, or work went on without one.
    const past = before.length > 0 || planned.some((decided) => decided <= t);
    // Takes the first step in workflow order that wasn't through when the item came. With steps
    // plan, build and check, a plan decided at 10 and a build done at 20, an item added at 15
    // finds the run at build and one added at 25 at check. When all were through there is no
    // second sentence.
    const at = workflow?.steps.find(
      ({ id, kind }) => !before.some(({ step }) => step === id) && !(kind === "plan" && past),
    );
    return { t, kind: "add", text: `Added: ${clipped(title, 80)}`, ...(at && { sub: `The run was at ${at.name}.` }) };
  });
}

interface Said {
  kind: StoryKind;
  words: string;
  /** Says which added work it is about. */
  lane?: true;
  /** Its note is told, too. */
  noted?: true;
}

/**
 * Returns undefined for a rerun, and `roundLines` then leaves that entry out of the story.
 */
function said({ state, implicit }: StepLogEntry): Said | undefined {
  switch (state) {
    case "done":
      return implicit
        ? { kind: "trouble", words: "marked done by the app", lane: true }
        : { kind: "ok", words: "done", lane: true };
    case "skipped":
      return { kind: "skip", words: "skipped", lane: true, noted: true };
    case "declined":
      return { kind: "bad", words: "refused" };
    case "changes":
      return { kind: "trouble", words: "sent back", noted: true };
    case "reopen":
      return { kind: "trouble", words: "reopened", noted: true };
    case "approved":
      return { kind: "you", words: "approved", noted: true };
    case "rerun":
      return undefined;
  }
}

function roundLines(run: Run): Told[] {
  const nameOf = stepNamer(run);
  return run.rounds.flatMap(({ steps, starts = {}, commits }) => [
    ...steps.flatMap((entry): Told[] => {
      const is = said(entry);
      if (!is) return [];
      const { t, item, note } = entry;
      const name = nameOf(entry.step);
      // Compared with undefined and not by truthiness, so an item numbered 0 would still be named.
      const lane = is.lane && item !== undefined ? ` for item ${item}` : "";
      const text = `${name} ${is.words}${lane}`;
      return [{ t, kind: is.kind, text, step: name, ...(is.noted && note && { sub: note }) }];
    }),
    ...Object.entries(starts).map(([id, t]): Told => {
      // `starts` holds one time for each step id, so a round tells at most one press of a step.
      const name = nameOf(id);
      return { t, kind: "you", text: `Run pressed: ${name}`, step: name };
    }),
    ...commits.map(
      ({ sha, subject, t, flagged = false }): Told => ({
        t,
        kind: flagged ? "trouble" : "ok",
        text: `Commit ${sha.slice(0, 7)}: ${clipped(subject, 70)}`,
        ...(flagged && { sub: "Made with no open task." }),
        commit: { flagged },
      }),
    ),
  ]);
}

function troubleLines(run: Run): Told[] {
  const nameOf = stepNamer(run);
  return run.troubles.map((trouble) => {
    const { t, step, label, command, error } = trouble;
    // Carries the raw command and error apart from the worded text, so a view can show them
    // separately.
    const fail = { label, command, error };
    return {
      t,
      kind: "bad",
      text: troubleWords(trouble, "Git command"),
      ...(step && { step: nameOf(step) }),
      fail,
    };
  });
}

function skipQuestion(run: Run): Told[] {
  const { skipAsk } = run;
  if (!skipAsk) return [];
  const names = skipAsk.steps.map(stepNamer(run)).join(", ");
  return [{ t: skipAsk.t, kind: "wait", text: `Asked to skip ${names}`, sub: skipAsk.why }];
}

function ending({ status, endedAt: t, summary }: Run): Told[] {
  // Needs both an end time and a status other than "open"; until then the story has no closing
  // line. A stopped run is told without its summary.
  if (t === undefined || status === "open") return [];
  if (status === "stopped") return [{ t, kind: "bad", text: "Ended" }];
  return [{ t, kind: "ok", text: `Finished${summary ? `: ${clipped(summary, 100)}` : ""}` }];
}
