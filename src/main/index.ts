// The start of the app. The browser takes longest, so little code is loaded before it: that of the domains, whose steps
// `domains.ts` lists, comes while the browser brings its window up.

import { lockInstance } from "../desktop";
import { reasonOf } from "../shared/failure";
import { begun, wishesFor } from "./ahead";
import { chooseHome } from "./app/home";
import { startDesktop, startSettings } from "./app/start";
import { startUp } from "./app/startUp";
import { startPages } from "./files/start";

async function start(): Promise<void> {
  const home = chooseHome();
  const ahead = begun();
  const lock =
    ahead?.lock ??
    (await lockInstance(home).catch((error) => {
      throw new Error(`Quillmoor can't keep its things in ${home}: ${reasonOf(error)}`);
    }));
  if (!lock) {
    console.log("Quillmoor runs already.");
    process.exit(0);
  }

  // A fault in one corner must not end the agents of all others.
  process.on("uncaughtException", (error) => console.error(error));

  const frame = await startUp({ ...wishesFor(home), lock, ahead })
    .step("settings", startSettings)
    .step("page file server", startPages)
    .step("desktop", startDesktop)
    .run();
  const { startDomains } = await import("./domains");
  await startDomains(frame);
}

// Nothing here may be awaited while this file loads: the domains share its code, and would wait for it in turn.
start().catch((error) => {
  console.error(error.message);
  process.exit(1);
});
