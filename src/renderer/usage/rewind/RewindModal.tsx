/*
 * Shows one week of the agents' work and lets one turn from week to week. RewindModal holds the
 * start of the chosen week and asks for its report, whose `earlier` and `later` say where the
 * Stepper can go. A report goes to Week, which spreads it over the headline, totals, charts,
 * podium and rankings; one without any activity gets an empty page instead. A null `later` marks
 * the running week, and the words of comparison change with it.
 */
import { useState } from "react";
import { durationLabel, HOUR, MINUTE, midnight } from "../../../shared/times";
import type { Dimension, Figures, Spender, WeekReport } from "../../../shared/usage/reports";
import { counted } from "../../../shared/words";
import { Portrait } from "../../profile/Portrait";
import { usePrefs } from "../../state/preferences";
import { useProviders } from "../../state/providers";
import { QuietButton } from "../../ui/Controls";
import { clockLabel } from "../../ui/days";
import { qm } from "../../ui/qm";
import { Empty, Room } from "../../ui/Room";
import { ColumnChart } from "../chart/ColumnChart";
import { dayTitle } from "../chart/scale";
import { Figure } from "../Figure";
import { change, type FigureName, figureNow, figureWords, money, namesFor } from "../figureWords";
import { Stepper } from "../Stepper";
import { ONE_HUE } from "../spenders";
import { useAnswer } from "../useAnswer";
import { WorkHours } from "./WorkHours";
import "../usage.css";
import "./rewind.css";

type Worker = Spender & Figures;

/**
 * Divides the agents: the first three stand on the podium, the others in the table "More agents".
 * Both take them in the order of the report.
 */
const PODIUM = 3;

/** "Dec 28 – Jan 3", with the year of a week long past. */
function weekTitle(start: number): string {
  // The seventh day. Its year decides, so a week from December 28, 2026 to January 3, 2027 counts
  // as one of 2027.
  const last = midnight(start, 6);
  const isPast = new Date(last).getFullYear() < new Date().getFullYear();
  // An undefined year is left out of the text. The first day is always worded without one.
  const words = (at: number, year?: "numeric") =>
    new Date(at).toLocaleDateString(undefined, { day: "numeric", month: "short", year });
  return `${words(start)} – ${words(last, isPast ? "numeric" : undefined)}`;
}

/** "12% more than the week before" */
function compared(now: number, before: number, running: boolean): string {
  // Undefined when there was nothing before; the headline then ends right after the time worked.
  const words = change(now, before);
  if (!words) return "";
  const than = running ? "last week by this time" : "the week before";
  // The sign is one character, which slice(1) takes off. "×12" becomes ", 12 times as much as the
  // week before".
  if (words.startsWith("×")) return `, ${words.slice(1)} times as much as ${than}`;
  if (words.startsWith("±")) return `, as much as ${than}`;
  // For 112 against 100, change gives "+12%", which becomes ", 12% more than the week before".
  // These branches rest on the signs that change puts in front.
  return `, ${words.slice(1)} ${words.startsWith("+") ? "more" : "less"} than ${than}`;
}

/**
 * `running` affects just the wording: `before` must already cover the matching stretch of the
 * earlier week.
 */
function Totals({ total, before, running }: { total: Figures; before: Figures; running: boolean }) {
  const against = running ? "Against the last week by this time" : "Against the week before";
  // Each entry pairs a heading with the name under which figureNow finds its amount and words.
  const shown: [name: string, figure: FigureName][] = [
    ["Time at work", "workMs"],
    ["Spent", "usd"],
    ["Tokens", "tokens"],
    ["Requests", "requests"],
  ];
  return (
    <div className="figures">
      {shown.map(([name, figure]) => (
        <Figure key={name} name={name} {...figureNow(figure, total, before)} against={against} />
      ))}
    </div>
  );
}

/** Those who worked most, as one knows them from the office. */
function Podium({ agents }: { agents: readonly Worker[] }) {
  // Nothing is sorted here, so the agents must come with the most work first. With fewer than
  // three the list is simply shorter.
  return (
    <ol className="podium" aria-label="Who worked most">
      {agents.slice(0, PODIUM).map((agent) => (
        <li className="across" key={agent.key}>
          <Portrait id={agent.key} figure="senior" activity="idle" scale={3} still />
          <span className="words">
            <strong className="cut">{agent.name}</strong>
            <span>{durationLabel(agent.workMs)}</span>
            <small className="smaller cut">
              {[agent.project, money(agent.usd, agent.estimated)].filter(Boolean).join(" · ")}
            </small>
          </span>
        </li>
      ))}
    </ol>
  );
}

interface RankingProps {
  title: string;
  dimension: Dimension;
  /**
   * Drawn in the order given; the widest bar belongs to the largest `of`, wherever it stands.
   */
  rows: readonly Worker[];
  /** With those that stand elsewhere. */
  all?: readonly Worker[];
  /** What they are compared by. */
  of(row: Worker): number;
  /**
   * Words the same figure that `of` measures, so the text fits the bar. The two are passed as a
   * pair.
   */
  words(row: Worker): string;
}

/**
 * `all` is there for the names: when one ann is on the podium and another in these rows, namesFor
 * has to see both to add the project.
 */
function Ranking({ title, dimension, rows, all = rows, of, words }: RankingProps) {
  const prefs = usePrefs();
  const providers = useProviders();
  // Comes after the hooks, as React needs them to run in the same order at each render.
  if (!rows.length) return null;
  // When all rows are 0 this becomes 1, so the bars get 0% instead of NaN.
  const most = Math.max(...rows.map(of)) || 1;
  const nameOf = namesFor(dimension, all, { prefs, providers });
  return (
    <table className="data">
      <thead>
        <tr>
          <th colSpan={3}>{title}</th>
        </tr>
      </thead>
      <tbody>
        {rows.map((row) => {
          const name = nameOf(row);
          return (
            <tr key={row.key}>
              <td className="who" title={name}>
                {name}
              </td>
              <td className="share">
                <span className="share-bar">
                  <i style={{ width: `${(of(row) / most) * 100}%`, background: ONE_HUE }} />
                </span>
              </td>
              <td className="num">{words(row)}</td>
            </tr>
          );
        })}
      </tbody>
    </table>
  );
}

const byWork = { of: ({ workMs }: Worker) => workMs, words: ({ workMs }: Worker) => durationLabel(workMs) };
/**
 * A model with tokens but a cost of 0 reads "–" here, as figureWords has no price to tell for it.
 */
const byMoney = {
  of: ({ usd }: Worker) => usd,
  words: (row: Worker) => figureWords("usd", row),
};

function Week({ report }: { report: WeekReport }) {
  const { total, before, days, agents, projects, models, longest, workByHour } = report;
  const running = report.later === null;
  // A turn is entered at its end: the first one of a week has cost something before.
  const workers = agents.filter(({ workMs }) => workMs > 0).length;
  // In the order of `days`, so an index here also finds the day.
  const work = days.map(({ workMs }) => workMs);
  // Of equal days the first one wins. The report must hold at least one day, as the chart's label
  // reads from it.
  const busiest = days[work.indexOf(Math.max(...work))]!;
  const inHours = busiest.workMs >= HOUR;
  // The busiest day sets the unit of the whole chart. Values are divided by it so that the axis
  // gets round hours or minutes, and `format` multiplies it back in. A busiest day of 90 minutes
  // becomes 1.5, with lines at 0, 0.5, 1 and 1.5 hours.
  const unit = inHours ? HOUR : MINUTE;
  return (
    <div className="room-main parted week-page">
      {workers > 0 && (
        <p className="headline">
          {counted(workers, "agent")} worked {durationLabel(total.workMs)}
          {compared(total.workMs, before.workMs, running)}.
        </p>
      )}
      <Totals total={total} before={before} running={running} />
      <div className="rewind-pair">
        <section>
          <div className="across chart-head">
            <h3>Work by day</h3>
          </div>
          <ColumnChart
            label={`Work by day: most on ${dayTitle(busiest.day)} with ${durationLabel(busiest.workMs)}`}
            columns={days.map(({ day }) => ({
              at: day,
              title: dayTitle(day),
              label: new Date(day).toLocaleDateString(undefined, { weekday: "short" }),
            }))}
            series={[{ key: "work", name: "At work", hue: ONE_HUE, values: work.map((ms) => ms / unit) }]}
            format={(value) => durationLabel(value * unit)}
            axis={(value) => `${Number(value.toFixed(1))}${inHours ? "h" : "m"}`}
            finest={inHours ? 0.1 : 1}
          />
        </section>
        <section>
          <div className="across chart-head">
            <h3>When they worked</h3>
          </div>
          <WorkHours days={days.map(({ day }) => day)} hours={workByHour} />
        </section>
      </div>
      <Podium agents={agents} />
      {longest && (
        <p className="note">
          The longest stretch: <b>{longest.name}</b> worked {durationLabel(longest.ms)} without a pause, on{" "}
          {dayTitle(longest.at)} from {clockLabel(longest.at)}.
        </p>
      )}
      <div className="breakdowns">
        {agents.length > PODIUM && (
          <Ranking title="More agents" dimension="agent" rows={agents.slice(PODIUM)} all={agents} {...byWork} />
        )}
        <Ranking title="Projects" dimension="project" rows={projects} {...byWork} />
        <Ranking title="Models" dimension="model" rows={models} {...byMoney} />
      </div>
    </div>
  );
}

/** One week of the agents' work after the other. */
export function RewindModal({ onClose }: { onClose(): void }) {
  /** Without one it is the running week. */
  const [week, setWeek] = useState<number>();
  // The string changes with the week and reads "undefined" for the running one.
  const { answer: report, problem } = useAnswer(() => qm.weekReport(week), String(week));
  // Loose equality catches null and undefined, yet lets a start of 0 through. Without a start
  // there is no handler, and the Stepper disables that button.
  const turnTo = (start: number | null | undefined) => (start == null ? undefined : () => setWeek(start));
  // Needs the report for its title and its neighbours, so there is no bar before one has come.
  const bar = report && (
    <>
      <Stepper
        earlier="Earlier week"
        later="Later week"
        onEarlier={turnTo(report.earlier)}
        onLater={turnTo(report.later)}
      >
        {weekTitle(report.start)}
      </Stepper>
      {report.later !== null && (
        <span className="end">
          <QuietButton onClick={() => setWeek(undefined)}>This week</QuietButton>
        </span>
      )}
    </>
  );
  // All three must be 0. A week with a cost but no time at work still gets its page, just without
  // the headline.
  const quiet = report && report.total.workMs === 0 && report.total.requests === 0 && report.total.usd === 0;
  // A report wins over a problem: the alert shows when there is no report to draw.
  return (
    <Room title="Weekly Rewind" lead="What your agents did, from Monday to Sunday." slim bar={bar} onClose={onClose}>
      {report ? (
        quiet ? (
          <Empty icon="week" title={report.later === null ? "A quiet week so far" : "A quiet week"}>
            {report.earlier === null && report.later === null
              ? "Once agents have worked, you can look back at each of their weeks here."
              : "No agent worked on these days."}
          </Empty>
        ) : (
          <Week report={report} />
        )
      ) : (
        <div className="room-main">{problem && <p role="alert">{problem}</p>}</div>
      )}
    </Room>
  );
}
