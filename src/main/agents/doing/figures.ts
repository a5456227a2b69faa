// An agent's running figures: to the windows, into the usage ledger, and against its budget.
import { basename } from "node:path";
import type { AgentRecord, ChangedLines, TokenTotals } from "../../../shared/agents";
import { dollars } from "../../../shared/amounts";
import type { StatusReading } from "../../../shared/events";
import type { RequestPrice, RequestRecord } from "../../providers/provider";
import type { Agent } from "../agent";
import type { Attention } from "../asks/attention";
import type { Roster } from "../crew/roster";
import type { AgentsParts } from "../deps";
import { costDelta, type LedgerAgent } from "./ledger";
import { newRequests, requestEvents } from "./requestEvents";

const NEAR = 0.8;

/** How the ledger names an agent. */
export const ledgerName = ({ id, name, repoPath, provider, account }: AgentRecord): LedgerAgent => ({
  agent: id,
  project: basename(repoPath),
  provider,
  name,
  ...(account && { account }),
});

/**
 * Tells only of a line crossed by this step; standing above it stays silent. With a budget of 10,
 * going from 7 to 8.5 gives "near", 8.5 to 9 nothing, and 7 to 11 just "over", as that line is
 * tested first.
 */
export function budgetAlert(before: number, now: number, budget = 0): "near" | "over" | null {
  const crosses = (line: number) => before < line && now >= line;
  // Zero, negative and NaN all mean that there is no budget.
  if (!(budget > 0)) return null;
  if (crosses(budget)) return "over";
  return crosses(budget * NEAR) ? "near" : null;
}

/**
 * What came to a total since the last reading. A conversation that goes on in a new run of its program brings along what
 * was counted before, and after a kill less than that.
 */
export function added(seen: number | undefined, now: number, goesOn: boolean): number {
  // A count that may start afresh: from 100 to 30 adds 30, and a first reading counts whole.
  if (!goesOn) return costDelta(seen ?? 0, now);
  // Without an earlier reading nobody knows how much of it is old, so nothing is counted; from 100
  // to 90 adds 0, not 90.
  return seen === undefined ? 0 : Math.max(0, now - seen);
}

/**
 * What its program counts, without the lines of plans. A program that was started again, or came to another conversation,
 * may count from the beginning.
 */
export function withoutPlans(
  record: Pick<AgentRecord, "planLines">,
  told: StatusReading,
  anew: boolean,
): StatusReading {
  const { added, removed } = record.planLines ?? { added: 0, removed: 0 };
  const linesAdded = told.linesAdded - added;
  const linesRemoved = told.linesRemoved - removed;
  // A count below the plans' lines can't include them: with 50 plan lines noted and 20 told, it
  // began again, so the note is dropped and the 20 stand.
  if (anew && (linesAdded < 0 || linesRemoved < 0)) {
    record.planLines = undefined;
    return told;
  }
  return { ...told, linesAdded: Math.max(0, linesAdded), linesRemoved: Math.max(0, linesRemoved) };
}

type FiguresDeps = Pick<AgentsParts, "push" | "providerOf" | "usage"> & {
  noteSession(agent: Agent, sessionId: string): void;
};

export function createFigures(
  { push, providerOf, usage, noteSession }: FiguresDeps,
  roster: Roster,
  attention: Attention,
) {
  /** A program that reports no price gets an estimated one. */
  const estimateFor = (record: AgentRecord) => (providerOf(record).capabilities.budget ? undefined : usage.estimate);

  // Feeds the bills under the session's id even when the total is unchanged, because it may belong
  // to another conversation by now. `costSeen` goes into `before` ahead of being overwritten; with
  // the new value there, nothing would seem to have grown.
  function cost({ record, turn, stint }: Agent, { sessionId, costUsd, model }: StatusReading, goesOn: boolean) {
    const before = { seen: record.costSeen, asked: turn.busyAt > (stint?.startedAt ?? 0) };
    turn.bills.told(sessionId, costUsd, { t: Date.now(), model: model ?? "unknown" }, goesOn ? before : undefined);
    if (costUsd === record.costSeen) return;
    record.costSeen = costUsd;
    roster.persistNews();
  }

  // due() marks what it returns as entered, so an amount that isn't recorded here won't be offered
  // again.
  function enterCosts({ record, turn }: Agent) {
    for (const cost of turn.bills.due()) usage.record({ k: "cost", ...ledgerName(record), ...cost });
  }

  function tokens({ record }: Agent, reading: StatusReading, totals: TokenTotals, goesOn: boolean) {
    const { tokensSeen: seen } = record;
    const input = added(seen?.input, totals.input, goesOn);
    const output = added(seen?.output, totals.output, goesOn);
    const grew = input > 0 || output > 0;
    if (seen?.input === totals.input && seen.output === totals.output) return;
    // Kept even where nothing counts as grown, such as the first reading of a resumed
    // conversation: the next one is measured from here.
    record.tokensSeen = { input: totals.input, output: totals.output };
    roster.persistNews();
    if (!grew) return;
    const model = reading.model ?? "unknown";
    const entry = { t: Date.now(), ...ledgerName(record), model };
    usage.record({ k: "tokens", ...entry, input, output });
    const usd = estimateFor(record)?.(model, input, output);
    // A missing estimate function and an estimate of null both leave the tokens without a price.
    if (usd != null) usage.record({ k: "cost", ...entry, usd, est: true });
  }

  function budget(agent: Agent, { costUsd }: StatusReading) {
    const limit = agent.record.options?.budgetUsd ?? 0;
    const alert = budgetAlert(agent.turn.cost, costUsd, limit);
    // Set ahead of the early return, so that the next reading is compared with this one and a line
    // alerts once while the cost climbs.
    agent.turn.cost = costUsd;
    if (!alert) return;
    const text =
      alert === "over"
        ? `Over its ${dollars(limit)} budget (${dollars(costUsd)} spent).`
        : `At 80% of its ${dollars(limit)} budget.`;
    attention.notify("budget", agent.record.id, text);
    push("budget-alert", agent.record.id, alert);
  }

  return {
    onStatus(told: StatusReading, agentId: string) {
      const agent = roster.byId(agentId);
      if (!agent) return;
      const goesOn = agent.stint?.resumedUncounted === true;
      const reading = withoutPlans(agent.record, told, goesOn || told.sessionId !== agent.record.sessionId);
      noteSession(agent, reading.sessionId);
      agent.turn.stats = reading;
      push("agent-stats", agentId, reading);
      const { limits } = reading;
      const tightest = (limits.fiveHour || limits.sevenDay) && usage.noteLimits(agent.record.account ?? "", limits);
      if (tightest) push("usage", tightest);
      // Cleared after the first reading, whose `goesOn` was taken above: only that one is measured
      // as a resumed conversation, later ones as plain growth.
      if (agent.stint) agent.stint.resumedUncounted = false;
      cost(agent, reading, goesOn);
      enterCosts(agent);
      const totals = reading.tokens ?? reading.tokenTotals;
      // Requests told one by one are recorded in onUsage; recording the totals too would enter the
      // same tokens twice.
      const exact = agent.turn.exact || providerOf(agent.record).countsRequests;
      if (totals && !exact) tokens(agent, reading, totals, goesOn);
      budget(agent, reading);
    },
    // Sums up the lines that withoutPlans takes off the program's own count.
    onPlanWritten(agentId: string, { added, removed }: ChangedLines) {
      const record = roster.byId(agentId)?.record;
      if (!record) return;
      const before = record.planLines ?? { added: 0, removed: 0 };
      record.planLines = { added: before.added + added, removed: before.removed + removed };
      roster.persistNews();
    },
    onUsage(agentId: string, records: RequestRecord[], cursor?: number) {
      const agent = roster.byId(agentId);
      if (!agent) return;
      const { record, turn } = agent;
      // While this is set, onStatus leaves token totals alone, even if this batch was empty.
      turn.exact = true;
      if (cursor !== undefined && cursor !== record.usageCursor) {
        record.usageCursor = cursor;
        roster.persistNews();
      }
      const requests = newRequests(records, turn.seenRequests);
      for (const event of requestEvents(requests, ledgerName(record), estimateFor(record))) usage.record(event);
    },
    onPrices(agentId: string, prices: RequestPrice[]) {
      const agent = roster.byId(agentId);
      if (!agent) return;
      // Only what the requests exceed the total by gets entered: with 3 entered from the total,
      // requests that add up to 3.2 enter 0.2.
      agent.turn.bills.paid(prices);
      enterCosts(agent);
    },
  };
}
