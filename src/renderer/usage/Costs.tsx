/*
 * Puts together the page of costs from three reports on the same days: key figures on top, a chart
 * divided by one dimension, and a table for each dimension that has something to tell. The daily
 * report is turned into rows once for the dimensions, and those rows feed the chart, its menu and
 * the tables. What is counted and who it is divided by live in Costs and are changed from the
 * chart through callbacks, so that chart and tables follow the same choice.
 */
import { useMemo, useState } from "react";
import {
  AMOUNTS,
  allTokens,
  type DailyReport,
  type Dimension,
  type Measure,
  type Overview,
  type TokenMix,
} from "../../shared/usage/reports";
import { counted } from "../../shared/words";
import { usePrefs } from "../state/preferences";
import { useProviders } from "../state/providers";
import { Segments, Select } from "../ui/Controls";
import { qm } from "../ui/qm";
import { Empty } from "../ui/Room";
import { ChartKey, ColumnChart } from "./chart/ColumnChart";
import { columnsOf, dayTitle } from "./chart/scale";
import { Figure } from "./Figure";
import { areTokensUnknown, figureNow, money, moneyAxis, namesFor, percentOf, tokenCount } from "./figureWords";
import { LimitsNow } from "./LimitsNow";
import { SpenderTable, SpenderTables } from "./SpenderTable";
import { type Known, mostFirst, type Row, rowsOf, seriesOf } from "./spenders";
import { TokenKinds } from "./TokenKinds";
import { useAnswer } from "./useAnswer";

/**
 * The order here is the order of the tables and of the chart's menu, and it decides which
 * dimension steps in when the chosen one has no table. The Record type makes a new dimension
 * without a word for it an error.
 */
const BY: Record<Dimension, string> = {
  agent: "Agent",
  model: "Model",
  project: "Project",
  account: "Account",
  provider: "Program",
};
const DIMENSIONS = Object.keys(BY) as Dimension[];

interface Reports {
  overview: Overview;
  daily: DailyReport;
  mix: TokenMix;
}

/**
 * The three requests run side by side. If one fails the whole load fails, so figures never stand
 * beside a chart that is missing.
 */
async function load(days: number): Promise<Reports> {
  const [overview, daily, mix] = await Promise.all([qm.overview(days), qm.usageReport(days), qm.tokenMix(days)]);
  return { overview, daily, mix };
}

function Figures({ overview, daily: { days } }: Reports) {
  // The average below is taken over the days with activity, not over the whole span: 60 dollars on
  // 12 active days out of 30 are 5 a working day, not 2. Without an active day the line stays
  // empty, which also avoids a division by zero.
  const { total, before, activeDays, agents, costliest } = overview;
  const against = `Against the ${days.length} days before`;
  const tokens = allTokens(total.tokens);
  // Without tokens there is no share to tell, and nothing to divide by.
  const cached = tokens > 0 ? `${percentOf(total.tokens.cacheRead, tokens)} of them from the cache` : "";
  return (
    <div className="figures">
      <Figure name="Spent" {...figureNow("usd", total, before)} against={against}>
        {activeDays > 0 && `${money(total.usd / activeDays, total.estimated)} a working day`}
      </Figure>
      <Figure name="Tokens" {...figureNow("tokens", total, before)} against={against}>
        {cached}
      </Figure>
      <Figure name="Time at work" {...figureNow("workMs", total, before)} against={against}>
        {counted(agents, "agent")}
      </Figure>
      <Figure name="Costliest day" value={costliest ? money(costliest.usd) : "–"}>
        {costliest && dayTitle(costliest.day)}
      </Figure>
    </div>
  );
}

/**
 * The rows, their names and the dimension have to come from the same table; Costs takes all three
 * from the one that is shown.
 */
interface ChartProps {
  reports: Reports;
  rows: readonly Row[];
  measure: Measure;
  nameOf(row: Row): string;
  by: Dimension;
  choices: readonly Dimension[];
  onBy(by: Dimension): void;
  onMeasure(measure: Measure): void;
}

function DailyChart({ reports, rows, measure, nameOf, by, choices, onBy, onMeasure }: ChartProps) {
  const {
    overview: { since },
    daily: { days, total, daily },
  } = reports;
  // Days may be put together into wider columns. The values of the series and the sums have to go
  // through the same gather as the columns, or they would no longer line up with them.
  const { columns, gather } = useMemo(() => columnsOf(days, since), [days, since]);
  const series = seriesOf(rows, measure, nameOf, gather);
  const sums = gather(daily[measure]);
  // The first of the highest columns, named in the chart's spoken label.
  const most = sums.indexOf(Math.max(...sums));
  // Wrapped so that the amount alone gets through: money takes a second argument, which tells
  // whether the sum is estimated.
  const format = measure === "money" ? (usd: number) => money(usd) : tokenCount;
  // As many columns as days means one for each day; any other number is headed as weeks. So 30
  // days in 30 columns are "per day", and 90 days in 13 columns "per week".
  const unit = days.length === columns.length ? "day" : "week";
  const title = `${measure === "money" ? "Cost" : "Tokens"} per ${unit}`;
  // Money can be known where tokens aren't, so the note takes the chart's place for tokens alone.
  // The switch above it stays, as the way back to money.
  const untold = measure === "tokens" && areTokensUnknown(total);
  return (
    <section>
      <div className="across chart-head">
        <h3>{title}</h3>
        <Segments<Measure>
          className="small"
          label="What is counted"
          value={measure}
          choices={[
            { value: "money", label: "Money" },
            { value: "tokens", label: "Tokens" },
          ]}
          onChange={onMeasure}
        />
        <Select
          label="Who the columns are divided by"
          value={by}
          choices={choices.map((value) => ({ value, label: `by ${BY[value].toLowerCase()}` }))}
          onChange={onBy}
        />
        {!untold && <ChartKey series={series} />}
      </div>
      {untold ? (
        <p className="note">How many tokens these took isn't known: the answers that the agents got don't tell.</p>
      ) : (
        <ColumnChart
          label={`${title}: ${format(AMOUNTS[measure](total))} in all, most on ${columns[most]?.title} with ${format(sums[most] ?? 0)}`}
          columns={columns}
          series={series}
          format={format}
          axis={measure === "money" ? moneyAxis : tokenCount}
          finest={measure === "money" ? 0.01 : 1}
        />
      )}
    </section>
  );
}

/** Money and tokens of the last days: by day, and by whom. */
export function Costs({ days }: { days: number }) {
  const { answer: reports, problem } = useAnswer(() => load(days), String(days));
  const prefs = usePrefs();
  const providers = useProviders();
  const [measure, setMeasure] = useState<Measure>("money");
  // One map for as long as the page stands; its setter isn't taken, so nothing replaces it. What
  // rowsOf keeps in it is still there when another span of days is loaded.
  const [hues] = useState<Known>(() => new Map());
  const [by, setBy] = useState<Dimension>("agent");
  // The rows are needed for all dimensions at once, since their number decides which are offered.
  // Switching the measure or the dimension doesn't work them out again.
  const tables = useMemo(
    () => reports && DIMENSIONS.map((dimension) => ({ dimension, rows: rowsOf(dimension, reports.daily, hues) })),
    [reports, hues],
  );
  if (!reports || !tables) return <div className="room-main">{problem && <p role="alert">{problem}</p>}</div>;
  // Null means that nothing was ever spent, and the page says so instead of showing zeros. Money
  // spent earlier but not in these days is another case: the figures stay, with a note below them.
  if (reports.overview.since === null)
    return (
      <Empty icon="money" title="Nothing spent yet">
        Once an agent has worked, its costs and tokens stand here by day, agent, model and project.
      </Empty>
    );

  // The names are made with all rows of the table at hand; what comes back names a single row.
  const nameOf = ({ dimension, rows }: (typeof tables)[number]) => namesFor(dimension, rows, { prefs, providers });
  // The only program or login is no news.
  const told = tables.filter(({ dimension, rows }) => rows.length > (/account|provider/.test(dimension) ? 1 : 0));
  // The chosen dimension can drop out with other days: with two logins in 90 days but one in the
  // last 7, "account" has too few rows, and the first table steps in. The choice itself isn't
  // changed, so it holds again once it has rows. Without any table this is undefined and the note
  // shows.
  const shown = told.find(({ dimension }) => dimension === by) ?? told[0];
  // Renamed because "by" is already the chosen dimension. The logins for the token kinds come from
  // here, most tokens first; one with 0 tokens falls out, since the filter takes the amount itself
  // as its answer.
  const { total, by: spenders } = reports.daily;
  return (
    <div className="room-main costs">
      <Figures {...reports} />
      {shown ? (
        <>
          <DailyChart
            reports={reports}
            rows={shown.rows}
            measure={measure}
            nameOf={nameOf(shown)}
            by={shown.dimension}
            choices={told.map(({ dimension }) => dimension)}
            onBy={setBy}
            onMeasure={setMeasure}
          />
          <section className="beside-chart">
            <LimitsNow title="Allowances" />
          </section>
          <SpenderTables>
            {told.map((table) => (
              <SpenderTable
                key={table.dimension}
                title={BY[table.dimension]}
                rows={table.rows}
                measure={measure}
                nameOf={nameOf(table)}
                hued={table === shown}
              />
            ))}
          </SpenderTables>
          {measure === "tokens" && !areTokensUnknown(total) && (
            <TokenKinds
              days={days}
              all={reports.mix}
              logins={mostFirst(spenders.account, "tokens").filter(AMOUNTS.tokens)}
            />
          )}
        </>
      ) : (
        <>
          <p className="note">Nothing was spent in these {reports.daily.days.length} days.</p>
          <section className="beside-chart">
            <LimitsNow title="Allowances" />
          </section>
        </>
      )}
    </div>
  );
}
