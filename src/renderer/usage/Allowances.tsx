/*
 * Draws the page of subscription allowances: what is left now at the side, and how far they were
 * used in one month as a chart for each allowance. The kind of window and the number of months
 * back are its state, and both go into the request for the report. The answer has the days once
 * and a row of peaks for each allowance, matched to the days by position.
 */
import { useState } from "react";
import { accountName } from "../../shared/accounts";
import type { LimitWindow } from "../../shared/limitWindows";
import type { ShareReport } from "../../shared/usage/reports";
import { useLimits } from "../state/limits";
import { useSetting } from "../state/preferences";
import { useProviders } from "../state/providers";
import { Segments } from "../ui/Controls";
import { qm } from "../ui/qm";
import { Empty } from "../ui/Room";
import { ColumnChart } from "./chart/ColumnChart";
import { dayTitle, monthColumns } from "./chart/scale";
import { LimitsNow } from "./LimitsNow";
import { Stepper } from "./Stepper";
import { ONE_HUE } from "./spenders";
import { useAnswer } from "./useAnswer";

type Kind = LimitWindow["kind"];
type Allowance = ShareReport["allowances"][number];

const percent = (value: number) => `${Math.round(value)}%`;

function Month({ days, allowance }: { days: readonly number[]; allowance: Allowance }) {
  const accounts = useSetting("accounts");
  const ownNames = useSetting("ownNames");
  const { provider, account, group, peaks } = allowance;
  const label = useProviders((all) => all?.find(({ id }) => id === provider)?.label);
  const login = accountName(accounts, account, provider, ownNames);
  // A day without a reading counts as 0 in this search. Where several days share the highest
  // value, the first of them is named: peaks of 20, 75 and 75 give 75 and the second day. The
  // index holds for the days as well because both lists run in step.
  const highest = Math.max(...peaks.map((peak) => peak ?? 0));
  const day = dayTitle(days[peaks.indexOf(highest)]!);
  return (
    <section>
      <div className="across chart-head">
        <h4 className="cut">
          {group || label} <span className="faint cut">· {login}</span>
        </h4>
        <span className="note">
          at most <b>{percent(highest)}</b> on {day}
        </span>
      </div>
      <ColumnChart
        label={`${group || label}, ${login}: at most ${percent(highest)} used, on ${day}`}
        columns={monthColumns(days)}
        series={[{ key: account, name: login, hue: ONE_HUE, values: peaks }]}
        format={(value) => `${percent(value)} used`}
        axis={percent}
        top={100}
      />
    </section>
  );
}

/** What is left now, and how far the allowances were used up on the days of a month. */
export function Allowances() {
  const known = useLimits(({ windows }) => windows.length > 0);
  const [kind, setKind] = useState<Kind>("weekly");
  // Months before the present one. At 0 the stepper gets no way to go later, so the month never
  // lies ahead.
  const [back, setBack] = useState(0);
  const now = new Date();
  // A month below zero rolls over into the year before: in January, one back is month -1, which is
  // December. Without a day the date is the first, so the 31st can't spill over into the next
  // month.
  const month = new Date(now.getFullYear(), now.getMonth() - back);
  // The text names the question, "weekly 1" for the week's allowance a month ago, and differs for
  // each choice of kind and month. The month goes out counted from zero, as Date has it.
  const { answer } = useAnswer(() => qm.shareReport(month.getFullYear(), month.getMonth(), kind), `${kind} ${back}`);
  // The empty page may replace everything in the opening view alone. In another month or kind it
  // would take away the stepper and the switch, and with them the way back; there a note stands
  // below them instead.
  const first = kind === "weekly" && back === 0;
  if (!known && first && answer?.allowances.length === 0)
    return (
      <Empty icon="money" title="No allowance is known yet">
        Once an agent has worked under a subscription, its program tells how much of it is left.
      </Empty>
    );
  return (
    <>
      <div className="room-side limits-now">
        <LimitsNow title="Now" />
      </div>
      <div className="room-main limits-then">
        <div className="across chart-head">
          <h3>How far they were used</h3>
          <Segments<Kind>
            className="small"
            label="Allowance"
            value={kind}
            choices={[
              { value: "weekly", label: "Week" },
              { value: "five_hour", label: "Five hours" },
            ]}
            onChange={setKind}
          />
          <Stepper
            earlier="Earlier month"
            later="Later month"
            onEarlier={() => setBack(back + 1)}
            onLater={back > 0 ? () => setBack(back - 1) : undefined}
          >
            {month.toLocaleDateString(undefined, { month: "long", year: "numeric" })}
          </Stepper>
        </div>
        {answer?.allowances.map((allowance) => (
          <Month
            key={`${allowance.provider} ${allowance.account} ${allowance.group}`}
            days={answer.days}
            allowance={allowance}
          />
        ))}
        {answer?.allowances.length === 0 && <p className="note">Nothing was read in that month.</p>}
      </div>
    </>
  );
}
