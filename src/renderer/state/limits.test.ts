import { afterEach, expect, test, vi } from "vitest";
import type { LimitWindow } from "../../shared/limitWindows";
import type { Account } from "../../shared/projects";
import { connect } from "../ui/qm";
import { limitsOf, useLimits, watchLimits } from "./limits";

afterEach(() => vi.unstubAllGlobals());

const resetsAt = Date.now() + 3_600_000;
const tightest = { fiveHour: { pct: 80, resetsAt }, sevenDay: null };
const studio: Account = { id: "studio", name: "Studio", provider: "claude" };
const week = (account: string, remainingPct: number): LimitWindow => ({
  provider: "claude",
  group: "Claude Code",
  kind: "weekly",
  remainingPct,
  resetsAt: new Date(resetsAt).toISOString(),
  account,
});

// 60 left gives 40 used. With no reading of its own, a login gets null if the provider has listed
// accounts, otherwise the tightest reading, here 80.
test.each([
  ["its own login", {}, [week("", 60), week("studio", 10)], [studio], { sevenDay: { pct: 40 } }],
  ["an added login", { account: "studio" }, [week("", 60), week("studio", 10)], [studio], { sevenDay: { pct: 90 } }],
  ["a login without a reading, beside others", { account: "studio" }, [week("", 60)], [studio], { sevenDay: null }],
  ["the only login, before it was asked", {}, [], [], { fiveHour: { pct: 80 } }],
])("an agent runs against the allowances of %s", (_, agent, windows, accounts, expected) =>
  expect(limitsOf({ windows, tightest }, agent, accounts)).toMatchObject(expected),
);

test("a reading that was pushed isn't replaced by the older answer, and a failed look leaves what was known", async () => {
  vi.stubGlobal("document", { hidden: false });
  vi.stubGlobal("window", new EventTarget());
  const heard = new Map<string, (...args: never[]) => void>();
  const answers: Record<string, () => unknown> = {
    "get-usage": () => ({ fiveHour: { pct: 10, resetsAt }, sevenDay: null }),
    "limits:get": () => [week("", 60)],
  };
  connect({
    ask: async (channel: string) => answers[channel]!(),
    tell() {},
    hear(channel: string, listener: (...args: never[]) => void) {
      heard.set(channel, listener);
      return () => heard.delete(channel);
    },
  } as never);
  const stop = watchLimits();
  const push = heard.get("usage") as (limits: unknown) => void;
  // Comes before the answer to "get-usage" can resolve, so `tightest` is no longer the initial
  // object and the 10 is ignored.
  push(tightest);
  await vi.waitFor(() => expect(useLimits.getState()).toMatchObject({ tightest, windows: [week("", 60)] }));
  answers["limits:get"] = () => {
    throw new Error("no");
  };
  // Each push also starts a look, which now rejects.
  push({ ...tightest, sevenDay: null });
  await new Promise((done) => setTimeout(done, 5));
  expect(useLimits.getState().windows).toEqual([week("", 60)]);
  // Stopping empties the store, so it has to follow the last check.
  stop();
});
