import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { ListedAgent } from "../../shared/agents";
import type { LimitWindow } from "../../shared/limitWindows";
import { MINUTE } from "../../shared/times";
import { forgetAgents, setAgents } from "../state/agents";
import { useLimits } from "../state/limits";
import { connect } from "../ui/qm";
import type { OfficeWorld } from "../world/OfficeWorld";
import { tellOffice } from "./officeNews";

const ann = { id: "ann", name: "ann", repoPath: "/a", online: true } as ListedAgent;
/**
 * How often an agent's tools were asked for, which is what the polling has to keep low.
 */
let listed: number;
let heard: Map<string, (...args: never[]) => void>;

beforeEach(() => {
  vi.useFakeTimers();
  // Nothing is remembered, so the shelves are filled as on a very first look.
  vi.stubGlobal("localStorage", { getItem: () => null, setItem() {} });
  listed = 0;
  heard = new Map();
  const answers: Record<string, () => unknown> = {
    "library:list": () => ({ items: [{ id: "tidy", name: "Tidy" }] }),
    "library:usage30": () => [{ id: "tidy", used: 3 }],
    "list-tools": () => {
      listed++;
      return { mcp: [{ name: "linear", health: "failed", target: "", status: "" }], plugins: [] };
    },
  };
  // A channel that has no answer above makes `ask` reject, because the call on undefined throws
  // inside an async function.
  connect({
    ask: async (channel: string) => answers[channel]!(),
    tell() {},
    hear(channel: string, listener: (...args: never[]) => void) {
      heard.set(channel, listener);
      return () => heard.delete(channel);
    },
    pathOf: async () => "",
  } as never);
});
// The agents' store outlives a test, so it is emptied here.
afterEach(() => {
  forgetAgents();
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

/**
 * `seen` can be changed on `world` later, and the polling reads it anew at each tick. The rest of
 * the spies, `stock` and `connected`, form the library.
 */
function office(seen: boolean) {
  const told = { setBanks: vi.fn(), stock: vi.fn(), connected: vi.fn(), deliver: vi.fn() };
  const { setBanks, deliver, ...library } = told;
  const world = { seen, life: { plant: { setBanks }, parcels: { deliver }, library } };
  return { world, told, stop: tellOffice(world as unknown as OfficeWorld) };
}

test("servers are started for a list only while the office is seen, and one made anew knows them at once", async () => {
  const first = office(false);
  setAgents([ann]);
  await vi.advanceTimersByTimeAsync(20 * MINUTE);
  expect(listed).toBe(0);
  first.world.seen = true;
  // The listing is long due, so the first tick asks. The next one is due 15 minutes after that,
  // just beyond these 14.
  await vi.advanceTimersByTimeAsync(14 * MINUTE);
  expect(listed).toBe(1);
  expect(first.told.stock).toHaveBeenCalledWith([{ id: "tidy", name: "Tidy" }], new Map([["tidy", 3]]), []);
  first.stop();

  // Made about 14 minutes after the listing: the servers are shown at once, without asking.
  const second = office(true);
  expect(second.told.connected).toHaveBeenLastCalledWith([{ name: "linear", health: "failed" }]);
  // The next listing is about a minute away, so `listed` stays 1, while the shelves don't wait and
  // are stocked once.
  await vi.advanceTimersByTimeAsync(30_000);
  expect([listed, second.told.stock.mock.calls.length]).toEqual([1, 1]);
  second.stop();
});

test("the tanks show single logins, and until those are known the tightest reading", () => {
  const { told, stop } = office(true);
  const resetsAt = Date.now() + MINUTE;
  useLimits.setState({ tightest: { fiveHour: { pct: 80, resetsAt }, sevenDay: null } });
  expect(told.setBanks.mock.lastCall![0]).toMatchObject([{ provider: "claude", five: { pct: 80 }, logins: [] }]);
  const left = (account: string, remainingPct: number): LimitWindow => ({
    provider: "claude",
    group: "Claude Code",
    kind: "weekly",
    remainingPct,
    resetsAt: new Date(resetsAt).toISOString(),
    account,
  });
  // Once there are windows the tightest reading no longer counts, so `five` is null. 90 left means
  // 10 used and 30 left means 70 used; the bank as a whole shows the fuller, 70.
  useLimits.setState({ windows: [left("", 90), left("studio", 30)] });
  expect(told.setBanks.mock.lastCall![0]).toMatchObject([
    { five: null, week: { pct: 70 }, logins: [{ week: { pct: 10 } }, { id: "studio", week: { pct: 70 } }] },
  ]);
  stop();
  // Stopping has to let go of every channel that was heard.
  expect(heard.size).toBe(0);
});
