import type { LimitWindow } from "../../shared/limitWindows";
import type { DailyReport, Overview, ShareReport, TokenMix, WeekReport } from "../../shared/usage/reports";
import { ask, type } from "../kinds";

// Reports on usage and costs. `days` counts back from today, which is one of them.
export const usage = {
  /** The week that holds that moment; without one, this week. */
  "ledger:week": ask("weekReport", type<(at?: number) => WeekReport>),
  /** Both answer the same; without `days`, one goes back a week and the other a month. */
  "ledger:tokens": ask("tokensReport", type<(days?: number) => DailyReport>),
  "ledger:usage": ask("usageReport", type<(days?: number) => DailyReport>),
  "ledger:overview": ask("overview", type<(days?: number) => Overview>),
  /** Of one login by its key in the reports, or of all. */
  "ledger:tokenMix": ask("tokenMix", type<(days?: number, account?: string) => TokenMix>),
  /** January is 0. */
  "ledger:share": ask("shareReport", type<(year: number, month: number, kind: LimitWindow["kind"]) => ShareReport>),
};
