// What an agent watches and waits for, as the chat shows it: the real program watches a command, keeps a timetable and a
// wake-up, is asked to cancel them from the status row, and is put to sleep.
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { RunningApp } from "../support/app";
import type { Model } from "../support/model";
import { closeShop, openChat, openShop } from "./shop";

/**
 * Has one agent start two watched commands, a daily job and a wake-up in a single message, then
 * follows their cards in the window through firing, ending, cancelling and sleep. The helpers look
 * up app and id when called, since beforeAll fills them in later. The steps build on each other:
 * ids read from the requests to cancel are used to stop the work, and the wake-up is left standing
 * until the agent sleeps.
 */
let app: RunningApp;
let model: Model;
let home: string;
let id: string;

const page = () => app.page;
const soon = (what: () => Promise<unknown>) => expect.poll(what, { timeout: 40_000, interval: 100 });
const card = (name: string) => page().getByRole("article", { name });
const stateOf = (name: string) => card(name).locator("header").first().innerText();
const say = (text: string) => app.ask((qm, [agent, words]) => qm.chatSend(agent!, words!), [id, text]);
/**
 * Without SHOTS it gives undefined, and awaiting that does nothing.
 */
const shoot = (name: string) =>
  process.env.SHOTS ? page().screenshot({ path: join(process.env.SHOTS, `real-watch-${name}.png`) }) : undefined;

beforeAll(async () => {
  const allow = ["Monitor", "Bash", "TaskStop", "CronCreate", "CronDelete", "ScheduleWakeup"];
  const shop = await openShop({ settings: { permissions: { allow } } });
  ({ home, model, app } = shop);
  ({ id } = await openChat(app, shop.project));
});
afterAll(() => closeShop({ app, model, home }));

test("cards count down, and what is cancelled, over or lost says so", async () => {
  // The server outlasts its first line by 200 seconds and the wake-up is 900 away, so both are
  // still open when the cancelling starts, while the build is over after a second.
  await say(
    [
      'call Monitor {"command":"echo up; sleep 200","description":"The server"}',
      'call Monitor {"command":"sleep 1; echo built","description":"The build"}',
      'call CronCreate {"cron":"0 9 * * *","prompt":"say morning","recurring":true}',
      'call ScheduleWakeup {"delaySeconds":900,"reason":"The import","prompt":"say looked"}',
    ].join("\n"),
  );
  await soon(() => stateOf("Monitor: The server")).toContain("Fired 1×");
  await soon(() => stateOf("Monitor: The build")).toContain("Ended");
  expect(await card("Monitor: The build").innerText()).toContain("built");
  expect(await stateOf("Scheduled: The import")).toContain("Waiting");
  expect(await card("Scheduled: say morning").innerText()).toMatch(/every day at 09:00[\s\S]*Next: .*\d\d:\d\d/);
  // The bar's style carries how far the time has run; a changed value shows that it moves.
  const before = await card("Monitor: The server").locator(".watch-bar i").getAttribute("style");
  await soon(() => card("Monitor: The server").locator(".watch-bar i").getAttribute("style")).not.toBe(before);

  /** Asks for it in the status row; gives what the agent's program was told. */
  const cancel = async (title: string) => {
    const list = page().getByRole("dialog", { name: "Watching and waiting" });
    // The list may still be open from the call before; then the button is left alone.
    if (!(await list.count())) await page().getByRole("button", { name: "scheduled" }).first().click();
    await list.locator(".watch-item", { hasText: title }).getByRole("button", { name: "Ask ann to cancel it" }).click();
    await shoot("ask");
    await page().getByRole("button", { name: "OK", exact: true }).click();
    await list.getByText("Asked ann to cancel it.").waitFor();
    await soon(async () => model.requests.at(-1)!.prompt).toContain(`(${title})`);
    return model.requests.at(-1)!.prompt;
  };
  // Pressing the button merely sends the agent a request. The job's id stands in its words, and
  // the scripted agent needs it below to do the cancelling itself.
  const [, job] = /scheduled job (\w+) .* with CronDelete/.exec(await cancel("say morning"))!;
  await page()
    .locator(".watch-item", { hasText: "The import" })
    .getByTitle("Show its card in the conversation")
    .click();
  await soon(() => card("Scheduled: The import").getAttribute("class")).toContain("flash");
  const [, task] = /monitor (\w+) .* with the TaskStop tool/.exec(await cancel("The server"))!;
  await say(`call CronDelete {"id":"${job}"}\ncall TaskStop {"task_id":"${task}"}`);
  await soon(() => stateOf("Scheduled: say morning")).toContain("Cancelled");
  await soon(() => stateOf("Monitor: The server")).toContain("Ended");
  await shoot("cancelled");

  await soon(() => app.ask(async (qm) => (await qm.listAgents())[0]?.activity)).toBe("idle");
  // The stopped command takes its moment to end, and nobody sleeps over one that runs.
  const sleeps = () => app.ask((qm, agent) => qm.sleepAgent(agent), id);
  // Each look tries to put the agent to sleep again. A refusal is turned into text like a result,
  // so the poll goes on until none says that something would stop.
  await soon(() => sleeps().then(String, String)).not.toContain("would stop");
  await soon(() => stateOf("Scheduled: The import")).toContain("Lost");
  await app.ask((qm, agent) => qm.wakeAgent(agent), id);
  await page().getByText("is asleep").waitFor({ state: "detached" });
  // Waking the agent doesn't bring the timer back.
  expect(await stateOf("Scheduled: The import")).toContain("Lost");
  await soon(async () => model.requests.at(-1)!.prompt).toContain("you won't be woken as you had scheduled");
});
