/*
 * Runs labs side by side whose hooks are made slow with `sleep`, and sends, stops, puts to sleep
 * or switches the mode of an agent while a hook holds it up. Nothing is asserted: the outcome is
 * the log that each lab writes, and a test fails only when a call throws or its time is up. The
 * pauses are chosen against the length of the hooks, so changing one means changing the other.
 * Each lab is closed in a `finally`, also after a failure.
 */
import { test } from "vitest";
import { existsSync, writeFileSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { lab } from "./zz";
/**
 * `slow(14)` gives a hook entry whose command is `sleep 14`.
 */
const slow = (s: number) => [{ hooks: [{ type: "command", command: `sleep ${s}` }] }];
/**
 * The prompts that reached the model, without the requests that carry `answers`.
 */
const said = (it: any) => it.model.requests.filter((r: any) => !r.answers).map(({ prompt }: any) => prompt);
/**
 * The texts handed back to the composer, picked from the heard events by their name.
 */
const back = async (it: any) => (await it.heard()).filter(([n]: any) => n === "ComposerPrefill");

test.concurrent("slow prompt hook", async () => {
  const it = await lab("slowprompt", { settings: { hooks: { UserPromptSubmit: slow(14) } } });
  try {
    const a = await it.hire("ann", { permissionMode: "manual" });
    const at = Date.now();
    it.log("sent", await it.send(a.id, "say one"), Date.now() - at, (await it.agent(a.id)).activity);
    it.log("sent", await it.send(a.id, "say two"), Date.now() - at, (await it.agent(a.id)).activity);
    // The prompts are joined so that the text is found in whichever holds it. The 16 s after it
    // outlast the 14 s hook, so a prompt that comes late or twice still gets into the log.
    await it.until(() => said(it).join().includes("say two"), 60000); await it.pause(16000);
    it.log(said(it), await back(it), (await it.agent(a.id)).activity);
    // Not awaited, so that the stop below comes about 3 s into the 14 s hook, while this message
    // may still be on its way.
    void it.send(a.id, "say three").then((x: any) => it.log("sent", x)); await it.pause(3000);
    it.log("stop", await it.app.ask((qm, id, t) => qm.chatInterrupt(id, t).then(() => "ok", String), a.id, "say three")); await it.pause(4000);
    it.log(said(it), await back(it), (await it.agent(a.id)).activity);
    await it.send(a.id, "say four"); await it.until(() => said(it).join().includes("say four"), 40000);
    it.log(said(it), await back(it));
  } finally { await it.close(); }
}, 300000);

test.concurrent("slow stop hook", async () => {
  const it = await lab("slowstop", { settings: { hooks: { Stop: slow(12) } } });
  try {
    const a = await it.hire("ann", { permissionMode: "manual" });
    await it.send(a.id, "say one"); await it.said("say one"); await it.pause(2000);
    // Two seconds after the request the turn has had time to end, and the 12 s Stop hook to begin,
    // when the agent is told to sleep.
    it.log((await it.agent(a.id)).activity, "sleep:", await it.app.ask((qm, id) => qm.sleepAgent(id).then(() => "ok", String), a.id)); await it.pause(1500);
    // An agent that did go offline is woken, as the rest of the test needs it online.
    it.log((await it.agent(a.id)).online); if (!(await it.agent(a.id)).online) { await it.app.ask((qm, id) => qm.wakeAgent(id), a.id); await it.pause(2500); }
    await it.send(a.id, "say two"); await it.said("say two"); await it.pause(1000);
    it.log("sent", await it.send(a.id, "say three"));
    await it.until(() => said(it).join().includes("say three"), 40000); await it.pause(1500);
    // Comes 1.5 s after the third prompt was seen, well inside the 12 s that the Stop hook takes.
    it.log("stop in the hook", await it.app.ask((qm, id) => qm.chatInterrupt(id).then(() => "ok", String), a.id)); await it.pause(3000);
    it.log("sent", await it.send(a.id, "say four")); await it.until(() => said(it).join().includes("say four"), 40000);
    it.log(said(it), await back(it), (await it.agent(a.id)).activity);
  } finally { await it.close(); }
}, 300000);

test.concurrent("slow tool hook and modes", async () => {
  const it = await lab("slowtool", { settings: { hooks: { PreToolUse: slow(9), PostToolUse: slow(3) } } });
  try {
    const a = await it.hire("ann", { permissionMode: "acceptEdits" });
    // The prompt spells out the tool call with its input. The path is built from the agent's own
    // folder, where the file is looked for later.
    await it.send(a.id, `call Write ${JSON.stringify({ file_path: join(a.cwd, "x.txt"), content: "x" })}`);
    await it.pause(3000);
    // Three seconds in, the 9 s PreToolUse hook still holds the call, so the mode changes between
    // the request for the tool and its use.
    it.log("mode", await it.app.ask((qm, id) => qm.setMode(id, "default").then(() => "ok", String), a.id));
    // Together with the 3 s before, 12 s have passed, which is more than the 9 s hook.
    await it.pause(9000);
    it.log(existsSync(join(a.cwd, "x.txt")), (await it.agent(a.id)).activity, (await it.heard()).filter(([n]) => n === "Permission" || n === "TerminalMenu").map((e) => JSON.stringify(e).slice(0, 300)));
    // A heard event is its name followed by its arguments, so `card[1]` is the permission itself.
    // When none was heard, nothing is decided and the file is only looked for again.
    const card = (await it.heard()).findLast(([n]) => n === "Permission");
    if (card) it.log(await it.app.ask((qm, id) => qm.decide(id, "deny").then(() => "denied", String), card[1].id));
    await it.pause(3000); it.log(existsSync(join(a.cwd, "x.txt")), (await it.agent(a.id)).activity);
    // Logs the last 12 lines of the screen that aren't blank.
    it.log((await it.screen(a.id)).split("\n").filter((l) => l.trim()).slice(-12).join("\n"));
  } finally { await it.close(); }
}, 300000);
