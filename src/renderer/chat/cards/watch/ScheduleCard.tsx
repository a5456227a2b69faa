/*
 * Draws a scheduled wake-up as a card, and the cancelling of one as a single line. The card takes
 * its title, state and times from scheduleView, worked out for the current time; the line needs
 * only the call's input and result.
 */
import type { ToolRun } from "../../row";
import { useSeen } from "../../useClock";
import { textOf } from "../tools/readCall";
import { Shortened, TimeBar, WatchCard } from "./parts";
import { promptOf, rhythmOf, SCHEDULE_STATE, type ScheduleView, scheduleView } from "./schedule";

/**
 * Serves both as the limit for the button and as the length of the cut. The two must agree, or a
 * shortened prompt could lack the button that opens it.
 */
const SHORT_PROMPT = 90;
const MOST_ERROR = 200;

/**
 * armedSchedule lists the same two states as still pending, so a new pending state has to be added
 * in both places.
 */
const isLive = ({ state }: ScheduleView) => state === "waiting" || state === "repeats";

/** The agent is woken later, with a prompt. */
export function ScheduleCard({ run }: { run: ToolRun }) {
  const view = useSeen((now) => scheduleView(run, now), isLive);
  const { title, state, when, left, fill } = view;
  const prompt = promptOf(run);
  // The failed branch reads run.result without a check, so scheduleView must give "failed" only to
  // a run that has a result. The bar shows only with a time left, and a prompt equal to the title
  // isn't repeated.
  return (
    <WatchCard
      rowId={run.id}
      label={`Scheduled: ${title}`}
      icon="history"
      name="Scheduled"
      chip={rhythmOf(run, view)}
      state={SCHEDULE_STATE[state]}
      live={isLive(view)}
      bad={state === "failed"}
      title={title}
    >
      <p className="across watch-time">
        {state === "failed" ? run.result!.text.slice(0, MOST_ERROR) : <b className="text-plain medium">{when}</b>}
        {left && (
          <>
            <span>in {left}</span>
            <TimeBar fill={fill} />
          </>
        )}
      </p>
      {prompt && prompt !== title && (
        <section className="watch-part">
          <header>
            <b className="note">When it wakes</b>
          </header>
          <Shortened text={prompt} most={SHORT_PROMPT}>
            {(open) => (
              <span className="as-written">
                {open || prompt.length <= SHORT_PROMPT ? prompt : `${prompt.slice(0, SHORT_PROMPT)}…`}
              </span>
            )}
          </Shortened>
        </section>
      )}
    </WatchCard>
  );
}

/** A schedule was taken back; its own card says the rest. */
export function UnscheduleLine({ run }: { run: ToolRun }) {
  // Without an id, the call is told as stopping the loop instead of cancelling one schedule.
  const id = textOf(run.input, "id");
  const { result } = run;
  const done = id ? `Cancelled the schedule ${id}` : "Stopped the loop: no more wake-ups";
  const failed = id ? `Could not cancel the schedule ${id}` : "Could not stop the loop";
  const goes = id ? `Cancels the schedule ${id}` : "Stops the loop";
  // Until a result is there, the line says what the call does; afterwards it says whether that
  // worked, with the error's text as the tooltip.
  return (
    <div className={`tc ${result?.isError ? "failed" : ""}`} data-row={run.id}>
      <div className="baseline tc-head">
        <span className="fill cut tc-line tc-quiet">{!result ? goes : result.isError ? failed : done}</span>
        {result?.isError && (
          <span className="act-fact tc-state" title={result.text}>
            ✗ failed
          </span>
        )}
      </div>
    </div>
  );
}
