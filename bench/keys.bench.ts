/*
 * Starts the real program twice against the same model server: once as an agent in the app, once
 * in a bare terminal joined to a browser page by a WebSocket. Both get the same keys in
 * alternating rounds, and each key is timed inside its page from sending until output that
 * contains it arrives. The medians of the 95 keys per side make the ratio. Both terminals must be
 * ready before the first key, or startup would count as typing time.
 */
import { mkdirSync } from "node:fs";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { join } from "node:path";
import { spawn } from "@lydell/node-pty";
import { chromium } from "playwright-core";
import { WebSocketServer } from "ws";
import type { Qm } from "../src/bridge/qm";
import { findBrowser } from "../src/desktop/find";
import { claudeHome, installClaude } from "../tests/real/program";
import { freshHome, removeHome, startApp } from "../tests/support/app";
import { startModel } from "../tests/support/model";
import { type Figure, median } from "./measure";

/** Signs that no escape sequence holds, in rounds: the computer's speed changes, and both are to have the same share of it. */
const ROUNDS = [
  "абвгдежзийклмнопрст",
  "уфхцчшщъыьэюяАБВГДЕ",
  "ЖЗИЙКЛМНОПРСТУФХЦЧШ",
  "αβγδεζηθικλμνξοπρστ",
  "υφχψωΓΔΘΛΞΠΣΦΨΩЮЯЭЫ",
].map((keys) => [...keys]);
/**
 * The pause before each key lies outside its measured time and lets the drawing of the key before
 * it settle.
 */
const GAP_MS = 150;
/**
 * Both terminals get this size, so the program lays out the same screen for both.
 */
const SIZE = { cols: 80, rows: 24 };

/** From a key in the page until the page has what the real Claude Code draws for it, against a page over the bare program. */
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
    // Reads the agent's screen every 100 ms until it names the mode asked for above; keys sent
    // sooner could meet a program that is still starting.
    for (let text = ""; !text.includes("manual mode"); await new Promise((resolve) => setTimeout(resolve, 100))) {
      text = (await app.ask((qm, id) => qm.peek([id]), id))[id]!.join("\n");
    }
    const bare = await openAlone(program, project, env);
    const inApp: number[] = [];
    const alone: number[] = [];
    try {
      for (const keys of ROUNDS) {
        inApp.push(...(await app.ask(typeInApp, id, keys, GAP_MS)));
        alone.push(...(await bare.type(keys)));
      }
    } finally {
      // The bare side closes even when a round fails, and before the app, the model and the home
      // that it also uses.
      await bare.close();
    }
    const [ours, least] = [median(inApp), median(alone)];
    const detail = `${ours.toFixed(1)} ms, alone ${least.toFixed(1)} ms`;
    const name = "a key until its output is in the page / in a page that has only the program's terminal";
    return [{ name, ratio: ours / least, limit: 1.3, detail }];
  } finally {
    // The home goes last, because the project and the program's settings lie in it.
    await app.quit();
    await model.close();
    await removeHome(home);
  }
}

/** Runs in the app's page. */
async function typeInApp(qm: Qm, id: string, keys: string[], gap: number): Promise<number[]> {
  const times: number[] = [];
  qm.ptyWatch(id, true);
  for (const key of keys) {
    await new Promise((resolve) => setTimeout(resolve, gap));
    const began = performance.now();
    await new Promise<void>((resolve) => {
      // The listener is set before the key is written, so a quick answer can't slip by. Output of
      // other agents and pieces without the key are passed over. No sign occurs twice in the
      // rounds, so a redraw of earlier input can't end the wait too soon.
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
}

/** The same program in the same browser, with nothing between its terminal and the page but a socket. */
async function openAlone(program: string, cwd: string, env: Record<string, string>) {
  const terminal = spawn(program, [], { name: "xterm-256color", cwd, env, ...SIZE });
  // Listens from the start, since the prompt sign may be drawn long before a page connects. Later
  // matches do nothing, as a promise settles once.
  const ready = new Promise<void>((resolve) => terminal.onData((text) => text.includes("❯") && resolve()));
  const server = createServer((_req, res) => res.writeHead(200, { "content-type": "text/html" }).end("<p>keys"));
  const sockets = new WebSocketServer({ server });
  sockets.on("connection", (socket) => {
    // Forwards only what the terminal writes from now on; the startup screen is not sent again,
    // and the timing needs none of it.
    terminal.onData((text) => socket.send(text));
    socket.on("message", (keys) => terminal.write(String(keys)));
  });
  // Port 0 lets the system choose a free one, which the page's address then takes from the server.
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  const browser = await chromium.launch({
    executablePath: findBrowser(process.env.QM_BROWSER)!,
    args: ["--no-sandbox"],
  });
  const page = await browser.newPage();
  await ready;
  await page.goto(`http://127.0.0.1:${(server.address() as AddressInfo).port}`);
  // The handle keeps the open socket in the page, so each call of `type` uses the same connection
  // and no key pays for opening one.
  const socket = await page.evaluateHandle(async () => {
    const socket = new WebSocket(location.href.replace("http", "ws"));
    await new Promise((resolve) => socket.addEventListener("open", resolve));
    return socket;
  });
  return {
    type: (keys: string[]) =>
      socket.evaluate(
        async (socket, { keys, gap }) => {
          const times: number[] = [];
          for (const key of keys) {
            await new Promise((resolve) => setTimeout(resolve, gap));
            const began = performance.now();
            await new Promise<void>((resolve) => {
              // Assigning `onmessage` replaces the handler of the key before, so just one key is
              // waited for at a time.
              socket.onmessage = ({ data }) => data.includes(key) && resolve();
              socket.send(key);
            });
            times.push(performance.now() - began);
          }
          return times;
        },
        { keys, gap: GAP_MS },
      ),
    async close() {
      terminal.kill("SIGKILL");
      await browser.close();
      sockets.close();
      server.close();
    },
  };
}
