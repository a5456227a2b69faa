/*
 * Turns the questions of a page into reports from the books. The handlers wait for the books,
 * bring loose arguments into a usable form and hand them to the report, with the present time
 * where it is needed. `now` can be replaced, so that a report can be had for a fixed moment.
 */
import type { Handlers } from "../../bridge/table";
import { dailyReport, overview, shareReport, tokenMix } from "./reports";
import type { Usage } from "./usage";
import { weekReport } from "./week";

const WEEK = 7;
const MONTH = 30;

/** The nearest whole number that is allowed; what is none, or 0, becomes `otherwise`. */
function whole(value: unknown, least: number, most: number, otherwise: number): number {
  // For days, 400 gives 365, -5 gives 1, and text that is no number gives `otherwise`.
  return Math.min(most, Math.max(least, Math.round(Number(value)) || otherwise));
}

const days = (value: unknown, otherwise = MONTH) => whole(value, 1, 365, otherwise);

export function ledgerRequests({ books }: Pick<Usage, "books">, now = Date.now): Handlers {
  return {
    "ledger:week": async (_, at) => weekReport(await books(), Number.isFinite(at) ? at! : now(), now()),
    "ledger:tokens": async (_, count) => dailyReport(await books(), days(count, WEEK), now()),
    "ledger:usage": async (_, count) => dailyReport(await books(), days(count), now()),
    "ledger:overview": async (_, count) => overview(await books(), days(count), now()),
    "ledger:tokenMix": async (_, count, account) => {
      const login = typeof account === "string" ? account : undefined;
      return tokenMix(await books(), days(count), login, now());
    },
    "ledger:share": async (_, year, month, kind) => {
      const known = await books();
      const thisYear = new Date(now()).getFullYear();
      // Anything but `five_hour` asks for the weekly allowance.
      const shown = kind === "five_hour" ? kind : "weekly";
      return shareReport(known, whole(year, 2000, 2100, thisYear), whole(month, 0, 11, 0), shown);
    },
  };
}
