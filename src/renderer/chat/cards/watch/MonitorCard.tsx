/*
 * Draws the card of a command that the agent watches. monitorView works out the state and times
 * from the run and the current time, and everything shown follows from that view: the state label,
 * the time bar and the sentence from timeLine. Printed lists the lines that came in, and only what
 * is folded open is kept as state here.
 */
import { useState } from "react";
import { elapsedLabel, inWords } from "../../../../shared/times";
import { showUnseen } from "../../../../shared/unseen";
import type { Firing, ToolRun } from "../../row";
import { toneOf } from "../../rows/EventChips";
import { useSeen } from "../../useClock";
import { textOf } from "../tools/readCall";
import { monitorTitle } from "./armed";
import { type MonitorView, monitorView, STATE } from "./monitor";
import { Shortened, TimeBar, WatchCard } from "./parts";
import { answeredAt } from "./toolAnswers";

/**
 * Decides only whether Shortened offers its button; the closed command isn't sliced to this
 * length, just put on one line.
 */
const SHORT_COMMAND = 70;
const NAMED_BY = 40;
const MOST_ERROR = 200;
const LAST = 3;

/**
 * "starting" is left out: the card counts it as live, but has no pulse or time bar for it until
 * the call is answered.
 */
const isLive = ({ state }: MonitorView) => state === "watching" || state === "fired";

/** What the card says of the watch's time. */
function timeLine(run: ToolRun, { state, remainingMs, totalMs }: MonitorView): string {
  switch (state) {
    case "starting":
      return "starting…";
    case "failed":
      // The state is "failed" only when the result is an error, so the result exists here.
      return run.result!.text.slice(0, MOST_ERROR);
    case "expired":
      return `watched for ${inWords(totalMs)}; the agent has to start it again if it still needs it`;
    case "ended":
      // Counted from the answer to the call, not from the call. Without an end time, the state
      // came from the run being lost.
      return run.ended ? `ran for ${inWords(run.ended - answeredAt(run))}` : "ended with the agent's program";
    default:
      // Reached by "watching" and "fired". A total of 0 means that the watch has no time limit.
      return totalMs ? `expires in ${inWords(remainingMs)}` : "until it is stopped";
  }
}

/**
 * `since` is the time of the call, so each line shows how long after it the line came. A dot and
 * the digit after it are taken out of that label.
 */
function Printed({ lines, since }: { lines: readonly Firing[]; since: number }) {
  const [all, setAll] = useState(false);
  // With five lines, slice(-3) shows the third to the fifth; with three or fewer it shows them all
  // and there is no button. The tone is judged by an entry's first line alone.
  return (
    <section className="watch-part">
      <header>
        <b className="grow note">What it printed</b>
        {lines.length > LAST && (
          <button type="button" className="note tc-more" aria-expanded={all} onClick={() => setAll(!all)}>
            {all ? `Show the last ${LAST}` : `Show all ${lines.length}`}
          </button>
        )}
      </header>
      {lines.slice(all ? 0 : -LAST).map(({ at, text }, i) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: lines are only ever added
        <div key={i} className={`ev-line ${toneOf(text.split("\n")[0]!)}`}>
          <time className="text-quiet firm nums">{elapsedLabel(at - since).replace(/\.\d/, "")}</time>
          <span>{text || "(a line with nothing on it)"}</span>
        </div>
      ))}
    </section>
  );
}

/** A command that the agent watches: it is told each line that the command prints. */
export function MonitorCard({ run }: { run: ToolRun }) {
  const view = useSeen((now) => monitorView(run, now), isLive);
  const { id, state, fill } = view;
  const command = textOf(run.input, "command");
  const lines = run.firings ?? [];
  return (
    <WatchCard
      rowId={run.id}
      label={`Monitor: ${textOf(run.input, "description") || command.slice(0, NAMED_BY)}`}
      icon="eye"
      name="Monitor"
      chip={id}
      state={state === "fired" ? `Fired ${lines.length}×` : STATE[state]}
      live={isLive(view) || state === "starting"}
      pulses={isLive(view)}
      bad={state === "failed"}
      title={monitorTitle(run)}
    >
      {command && (
        <Shortened text={command} most={SHORT_COMMAND}>
          {(open) => (
            <code className={open ? "as-written" : "cut"}>
              <span aria-hidden="true">$ </span>
              {showUnseen(open ? command : command.split("\n").join(" "))}
            </code>
          )}
        </Shortened>
      )}
      <p className="across watch-time">
        {isLive(view) && view.totalMs > 0 && <TimeBar fill={fill} />}
        <span>{timeLine(run, view)}</span>
      </p>
      {lines.length > 0 && <Printed lines={lines} since={run.at} />}
    </WatchCard>
  );
}
