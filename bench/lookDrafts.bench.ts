/*
 * Writes 49 large looks into one store's history, leaves a second store empty, and times the same
 * small draft in both by turns. Each timing covers the write and the encoding of the whole state,
 * so a cost that grows with the kept looks shows in the ratio.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { createLookStore } from "../src/main/looks/store";
import { encode } from "../src/shared/wire";
import { type Figure, median, timed } from "./measure";

const ROUNDS = 41;

/** What an agent's draft costs until every window could be told of it, with all the looks that can be kept and with none. */
export default async function measure(): Promise<Figure[]> {
  const folder = mkdtempSync(join(tmpdir(), "qm-bench-"));
  try {
    // A look comes to about 650,000 characters: 56,000 of CSS and six widgets of 98,600 each. All
    // 49 make some 32 million.
    const css = ".msg > .who { color: var(--accent); margin: 0 1px 2px }\n".repeat(1_000);
    const html = "<div class='bar'>spent</div>\n".repeat(3_400);
    const widgets = Array.from({ length: 6 }, (_, n) => ({ id: `w${n}`, slot: "chat-top", html }));
    const history = join(folder, "many", "history");
    mkdirSync(history, { recursive: true });
    for (let n = 1; n <= 49; n++) {
      const look = { layout: { rules: [] }, css, widgets, meta: { n, by: "ann", why: "Warmer", at: n, name: "" } };
      // Numbers are padded to six digits, as in `000007.json`, and the files are there before the
      // store is created.
      writeFileSync(join(history, `${String(n).padStart(6, "0")}.json`), JSON.stringify(look));
    }
    const stores = { many: createLookStore(join(folder, "many")), none: createLookStore(join(folder, "none")) };
    const times = { many: [] as number[], none: [] as number[] };
    // In turns, so that what else the machine does meets both.
    for (let round = 0; round < ROUNDS; round++) {
      for (const [name, store] of Object.entries(stores)) {
        const write = async () => {
          // The round's number goes into the CSS, so no draft equals the one before it.
          const problems = store.write({ css: `.msg { order: ${round} }`, by: "ann", why: "Warmer" });
          // A refused draft would be timed as a cheap one, so the first problem ends the
          // benchmark.
          if (problems.length > 0) throw new Error(problems[0]);
          encode(store.state());
        };
        times[name as "many" | "none"].push(await timed(write));
      }
    }
    const [many, none] = [median(times.many), median(times.none)];
    return [
      {
        name: "an agent's draft of a look, 49 large looks kept / none",
        ratio: many / none,
        limit: 2,
        detail: `${many.toFixed(2)} ms, with none ${none.toFixed(2)} ms`,
      },
    ];
  } finally {
    rmSync(folder, { recursive: true, force: true });
  }
}
