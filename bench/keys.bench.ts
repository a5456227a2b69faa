import { mkdirSync } from "node:fs";
import { join } from "node:path";
import { spawn } from "@lydell/node-pty";
import { claudeHome, installClaude } from "../tests/real/program";
import { freshHome, removeHome, startApp } from "../tests/support/app";
import { startModel } from "../tests/support/model";
import { type Figure, median } from "./measure";

/** Signs that no escape sequence holds. */
const KEYS = [..."äöüßéèêñçøåáíóúàìòù"];
const GAP_MS = 150;
const SIZE = { cols: 80, rows: 24 };

/** From a key in the page until the page has what the real Claude Code draws for it, against the program's own terminal. */
export default async function measure(): Promise<Figure[]> {
  const home = freshHome();
  const program = await installClaude();
  const model = await startModel();
  const project = join(home, "project");
  mkdirSync(project);
  const env = claudeHome(join(home, "person"), model.url, [project]);
  const app = await startApp(home, { ...env, QM_CLAUDE_BIN: program, QM_NO_SETUP: "1" });
  try {
    // What the office costs to draw is another benchmark's matter.
    await app.page.evaluate(() => localStorage.setItem("qm.officeHidden", "1"));
    await app.page.reload();
    await app.page.waitForSelector("#root > *", { state: "attached" });
    const { id } = await app.ask((qm, folder) => qm.addAgent(folder, { permissionMode: "manual" }), project);
    await app.ask(async (qm, id, { cols, rows }) => qm.ptyResize(id, cols, rows), id, SIZE);
    for (let text = ""; !text.includes("manual mode"); await new Promise((resolve) => setTimeout(resolve, 100))) {
      text = (await app.ask((qm, id) => qm.peek([id]), id))[id]!.join("\n");
    }
    const inPage = await app.ask(
      async (qm, id, keys, gap) => {
        const times: number[] = [];
        qm.ptyWatch(id, true);
        for (const key of keys) {
          await new Promise((resolve) => setTimeout(resolve, gap));
          const began = performance.now();
          await new Promise<void>((resolve) => {
            const stop = qm.onPtyData((from, text) => {
              if (from !== id || !text.includes(key)) return;
              stop();
              resolve();
            });
            qm.ptyWrite(id, key);
          });
          times.push(performance.now() - began);
        }
        return times;
      },
      id,
      KEYS,
      GAP_MS,
    );
    const alone = await typeAlone(program, project, env);
    const [ours, bare] = [median(inPage), median(alone)];
    const detail = `${ours.toFixed(1)} ms, alone ${bare.toFixed(1)} ms`;
    const name = "a key until its output is in the page / in the program's own terminal";
    return [{ name, ratio: ours / bare, limit: 1.3, detail }];
  } finally {
    await app.quit();
    await model.close();
    await removeHome(home);
  }
}

async function typeAlone(program: string, cwd: string, env: Record<string, string>): Promise<number[]> {
  const terminal = spawn(program, [], { name: "xterm-256color", cwd, env, ...SIZE });
  let hear = (_text: string) => {};
  terminal.onData((text) => hear(text));
  await new Promise<void>((resolve) => {
    hear = (text) => text.includes("❯") && resolve();
  });
  const times: number[] = [];
  for (const key of KEYS) {
    await new Promise((resolve) => setTimeout(resolve, GAP_MS));
    const began = performance.now();
    await new Promise<void>((resolve) => {
      hear = (text) => text.includes(key) && resolve();
      terminal.write(key);
    });
    times.push(performance.now() - began);
  }
  terminal.kill("SIGKILL");
  return times;
}
