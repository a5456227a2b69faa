// What an agent's conversations cost. Its program tells the total of the one that it is in, a moment after each request. What
// it had no time to tell before it went over to another one, its telemetry does, seconds later.

import type { RequestRecord } from "../../providers/provider";
import { newRequests } from "./requestEvents";

/** The newest of what a sum stands for. */
interface Newest {
  t: number;
  model: string;
}

interface Bill {
  /** What the program's total has grown by. */
  total: number;
  /** What the requests cost that its telemetry told of. */
  requests: number;
  entered: number;
  newest: Newest;
}

export interface Bills {
  /** The program's total has grown. With `goesOn` an earlier program spent that: its requests were told then, or never are. */
  grew(conversation: string, usd: number, newest: Newest, goesOn: boolean): void;
  /** What is told of requests: each may come twice, and only once with its price. */
  asked(requests: readonly RequestRecord[]): void;
  /** What is to be entered, now that the agent is in that conversation. */
  due(current: string): (Newest & { usd: number })[];
}

/** Sums of the same prices differ by less. */
const NOTHING = 1e-9;

export function createBills(): Bills {
  const bills = new Map<string, Bill>();
  const priced = new Set<string>();

  function add(conversation: string, to: "total" | "requests", usd: number, newest: Newest): Bill {
    const bill = bills.get(conversation) ?? { total: 0, requests: 0, entered: 0, newest };
    bills.set(conversation, bill);
    bill[to] += usd;
    bill.newest = newest;
    return bill;
  }

  return {
    grew(conversation, usd, newest, goesOn) {
      const bill = add(conversation, "total", usd, newest);
      if (goesOn) bill.requests = Math.max(bill.requests, bill.total);
    },
    asked(requests) {
      const withPrice = requests.filter(({ usd }) => usd !== undefined);
      for (const { conversation, usd = 0, at: t, model } of newRequests(withPrice, priced))
        if (conversation) add(conversation, "requests", usd, { t, model });
    },
    due: (current) =>
      [...bills].flatMap(([conversation, bill]) => {
        const cost = conversation === current ? bill.total : Math.max(bill.total, bill.requests);
        const usd = cost - bill.entered;
        if (usd < NOTHING) return [];
        bill.entered = cost;
        return [{ ...bill.newest, usd }];
      }),
  };
}
