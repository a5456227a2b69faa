/*
 * Measures what the app adds to the program it runs, by timing two moments both through the app
 * and in a bare terminal: from the start to the first request at the model, and from sending a
 * message to the next request. Both sides share the program, the project, the environment and the
 * model server. The end of a measurement is seen only as growth of the model's list of requests,
 * so the acts must run one after another. The office, the model and the temporary folder serve the
 * whole run and are taken down at its end.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { claudeProgram } from "../src/main/providers/claude";
import { claudeHome, installClaude } from "../tests/real/program";
import { type Model, startModel } from "../tests/support/model";
import { openOffice } from "../tests/support/office";
import { openTerminal, type ProgramTerminal } from "../tests/support/terminal";
import { type Figure, median } from "./measure";

const STARTS = 5;
const MESSAGES = 9;
const { screen: ui, keys } = claudeProgram;

/** The real Claude Code through the app, against the same program in a terminal whose user waits for nothing. */
export default async function measure(): Promise<Figure[]> {
  const program = await installClaude();
  const model = await startModel();
  const root = mkdtempSync(join(tmpdir(), "qm-bench-"));
  // The home needs the office's project folder, so this is filled in only after the office is
  // open. The environment callback reads the variable at each call and so gets the later value.
  let env: Record<string, string> = {};
  const office = await openOffice({}, (deps) => {
    deps.binFor = () => program;
    deps.environment = async () => ({ ...env });
    deps.accounts = { ...deps.accounts, assign: () => {}, envFor: () => ({}), folders: () => [] };
  });
  env = claudeHome(join(root, "home"), model.url, [office.project]);
  const byHand = () => openTerminal(program, [], { cwd: office.project, env });
  const starts = { app: [] as number[], hand: [] as number[] };
  const messages = { app: [] as number[], hand: [] as number[] };
  let terminal: ProgramTerminal | undefined;
  try {
    for (let round = 0; round < STARTS; round++) {
      let id = "";
      starts.app.push(
        await untilHeard(model, async () => {
          ({ id } = await office.ask("add-agent", office.project, { permissionMode: "manual" }));
          await office.ask("chat:send", id, "say hello");
        }),
      );
      // This stands outside the timed act, so that taking the agent down doesn't count as part of
      // a start.
      await office.agents.remove(id);
      starts.hand.push(
        await untilHeard(model, async () => {
          terminal = byHand();
          await soon(() => ui.inputReady(terminal!.screen()));
          await typeByHand(terminal, "say hello");
        }),
      );
      await terminal?.close();
    }

    const { id } = await office.ask("add-agent", office.project, { permissionMode: "manual" });
    terminal = byHand();
    await soon(() => ui.inputReady(terminal!.screen()));
    // Counts from 0 to 9, so ten messages go to each side and nine times of each are kept.
    for (let n = 0; n <= MESSAGES; n++) {
      const app = await untilHeard(model, () => office.ask("chat:send", id, `say ${n} to the app`));
      const hand = await untilHeard(model, () => typeByHand(terminal!, `say ${n} to the program`));
      // The first says how quick a program is that has just started.
      if (n > 0) {
        messages.app.push(app);
        messages.hand.push(hand);
      }
      // Any new request ends the wait in untilHeard. One that comes late from this round falls
      // into this pause instead of passing for the next message's.
      await new Promise((resolve) => setTimeout(resolve, 1_000));
    }
  } finally {
    await terminal?.close();
    await office.close();
    await model.close();
    rmSync(root, { recursive: true, force: true, maxRetries: 5, retryDelay: 50 });
  }
  return [
    figure("hiring until the model hears the first message / the program alone", starts, 1.2),
    figure("Enter until the model hears a message / the program alone", messages, 1.5),
  ];
}

function figure(name: string, { app, hand }: { app: number[]; hand: number[] }, limit: number): Figure {
  const [own, bare] = [median(app), median(hand)];
  // With medians of 1,200 ms and 1,000 ms the ratio is 1.2.
  return { name, ratio: own / bare, limit, detail: `${own.toFixed(0)} ms, alone ${bare.toFixed(0)} ms` };
}

/** How long after that the model is asked something new. */
async function untilHeard({ requests }: Model, act: () => Promise<unknown>): Promise<number> {
  const before = requests.length;
  const began = performance.now();
  // Not awaited yet, because the request may arrive before the act's own promise settles, and the
  // clock stops at the request.
  const done = act();
  await soon(() => requests.length > before);
  const took = performance.now() - began;
  await done;
  return took;
}

async function typeByHand(terminal: ProgramTerminal, text: string): Promise<void> {
  terminal.write(keys.paste(text));
  // Enter may follow only once the text is on the screen.
  await soon(() => ui.holdsText(terminal.screen(), text));
  terminal.write("\r");
}

async function soon(holds: () => unknown): Promise<void> {
  // Looks every 2 ms, so a measured time can be late by about that much.
  for (const end = performance.now() + 60_000; !holds(); await new Promise((resolve) => setTimeout(resolve, 2))) {
    if (performance.now() > end) throw new Error(`Waited a minute for ${holds}`);
  }
}
