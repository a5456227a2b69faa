// What an agent's conversations cost. Each has a total of its own, which its program tells a moment after each request, and its
// telemetry tells of the requests, seconds later. Either may miss some: the total, when the program goes over to another
// conversation or the computer is busy; the telemetry, when the program is killed. So the larger sum holds.

import type { RequestPrice } from "../../providers/provider";
import { newRequests } from "./requestEvents";

/** The newest of what a sum stands for. */
interface Newest {
  t: number;
  model: string;
}

interface Bill {
  /** The program's total, as last told. */
  seen?: number;
  /** What that has grown by. */
  total: number;
  /** What the requests cost that its telemetry told of. */
  requests: number;
  entered: number;
  newest: Newest;
}

/** A program that goes on with a conversation brings along what earlier ones spent there. */
interface Before {
  /** The total as it was told then; absent where that was never this agent's. */
  seen?: number;
  /** This program was asked something before it told its first total. */
  asked: boolean;
}

export type Bills = ReturnType<typeof createBills>;

/** Sums of the same prices differ by less. */
const NOTHING = 1e-9;

export function createBills() {
  const bills = new Map<string, Bill>();
  const priced = new Set<string>();

  function add(conversation: string, to: "total" | "requests", usd: number, newest: Newest): Bill {
    const bill = bills.get(conversation) ?? { total: 0, requests: 0, entered: 0, newest };
    bills.set(conversation, bill);
    bill[to] += usd;
    if (usd > 0) bill.newest = newest;
    return bill;
  }

  return {
    /** The program's total for the conversation that it is in; `before` with the first one of a program that goes on. */
    told(conversation: string, total: number, newest: Newest, before?: Before) {
      // Another conversation may be an old one that was taken up: where requests are told, they say what is new in it.
      const seen = before ? before.seen : (bills.get(conversation)?.seen ?? (priced.size > 0 ? undefined : 0));
      const bill = add(conversation, "total", Math.max(0, total - (seen ?? total)), newest);
      // A lower one was told earlier, and came late.
      bill.seen = before ? total : Math.max(seen ?? 0, total);
      // The requests of an earlier program were told then, or never are.
      if (before && !before.asked) bill.requests = Math.max(bill.requests, bill.total);
    },
    paid(prices: readonly RequestPrice[]) {
      for (const { conversation, usd, at: t, model } of newRequests(prices, priced))
        add(conversation, "requests", usd, { t, model });
    },
    /** What is to be entered now. */
    due: () =>
      [...bills.values()].flatMap((bill) => {
        const cost = Math.max(bill.total, bill.requests);
        const usd = cost - bill.entered;
        if (usd < NOTHING) return [];
        bill.entered = cost;
        return [{ ...bill.newest, usd }];
      }),
  };
}
