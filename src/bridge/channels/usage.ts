import { ask, type } from "../kinds";

// Reports on usage and costs.
export const usage = {
  "ledger:week": ask("weekReport", type<(start?: unknown) => unknown>),
  "ledger:tokens": ask("tokensReport", type<(days?: unknown) => unknown>),
  "ledger:usage": ask("usageReport", type<(days?: unknown) => unknown>),
  "ledger:overview": ask("overview", type<(days?: unknown) => unknown>),
  "ledger:tokenMix": ask("tokenMix", type<(days?: unknown, account?: unknown) => unknown>),
  "ledger:share": ask("shareReport", type<(year?: unknown, month?: unknown, kind?: unknown) => unknown>),
};
