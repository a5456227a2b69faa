import { begunRun, openApp } from "./app";
import { type Figure, median } from "./measure";
import { AGENTS, finishedRuns } from "./runs";

const ROUNDS = 30;
/** The first reports warm both up. */
const WARM = 5;
const [ANN = ""] = AGENTS;

interface Office {
  /** The agent reports its next step; gives the ms until the bar over its chat shows that. */
  report(): Promise<number>;
  /** The longest stall since then. */
  stallSince(at: number): number;
  close(): Promise<void>;
}

/** The whole app with that many finished tasks, and one agent at work on a task of many steps. */
async function openOffice(finished: number): Promise<Office> {
  const app = await openApp(
    [{ id: ANN, name: "ann" }],
    (project) => finishedRuns(finished, AGENTS, project) + begunRun(ANN, ROUNDS + WARM + 1, project),
    // The drawn office takes turns of its own.
    { "qm.officeHidden": "1", "qm.selected": ANN },
  );
  const client = await app.wake(ANN);
  await app.page.locator(".run-bar .station").first().waitFor();

  return {
    async report() {
      const drawn = app.page.evaluate(() => {
        const bar = document.querySelector(".run-bar")!;
        const met = () => bar.querySelectorAll(".station.done").length;
        const before = met();
        return new Promise<number>((resolve) => {
          const watch = new MutationObserver(() => {
            if (met() === before) return;
            watch.disconnect();
            resolve(Date.now());
          });
          watch.observe(bar, { subtree: true, childList: true, attributes: true });
        });
      });
      // The page has to watch by then.
      await app.page.evaluate(() => {});
      const began = Date.now();
      await client.callTool({ name: "step_done", arguments: {} });
      return (await drawn) - began;
    },
    stallSince: app.stallSince,
    close: app.close,
  };
}

/** From a reported step to the bar that shows it, after years of tasks and after a week. */
export default async function measure(): Promise<Figure[]> {
  const offices: Office[] = [];
  try {
    for (const finished of [50, 5_000]) offices.push(await openOffice(finished));
    const [young, old] = offices as [Office, Office];
    for (let round = 0; round < WARM; round++) for (const office of offices) await office.report();
    const times = { young: [] as number[], old: [] as number[], stalls: [] as number[] };
    for (let round = 0; round < ROUNDS; round++) {
      times.young.push(await young.report());
      const began = Date.now();
      times.old.push(await old.report());
      times.stalls.push(old.stallSince(began));
    }
    const [few, many, stall] = [median(times.young), median(times.old), median(times.stalls)];
    return [
      {
        name: "a reported step in the run bar with 5,000 finished runs / with 50",
        ratio: many / few,
        limit: 2,
        detail: `${many} ms against ${few} ms`,
      },
      {
        name: "longest stall of the main process meanwhile / 50 ms",
        ratio: stall / 50,
        limit: 1,
        detail: `${stall.toFixed(1)} ms, at most ${Math.max(...times.stalls).toFixed(1)} ms`,
      },
    ];
  } finally {
    for (const office of offices) await office.close();
  }
}
