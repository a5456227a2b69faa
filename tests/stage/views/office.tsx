/*
 * Shows the whole app with a made-up crew and one prepared conversation, to look at the office,
 * its rows of activity and its repair strip. Each scene combines canned answers for the app's
 * requests with a play that runs once the app is up. The plays first stir the crew, then click,
 * push events or move the pointer, with waits in between so that the app can draw what the next
 * step looks for. The strip scenes differ in their answers and in how many buttons are pressed in
 * turn.
 */
import { App } from "../../../src/renderer/shell/App";
import { showPanel } from "../../../src/renderer/state/layout";
import type { OfficeCheck } from "../../../src/shared/providers";
import { crew, stir } from "../crew";
import type { Answers, Scene } from "../stage";
import { talker } from "../talk";
import { ACCOUNTS, limits } from "../usage";

/**
 * Builds the full name under which a tool of this server appears in a conversation: "recall"
 * becomes `mcp__quillmoor__recall`.
 */
const tool = (name: string) => `mcp__quillmoor__${name}`;
const item = Array.from({ length: 12 }, (_, i) => `${i + 1}. Write the test first, see it fail, then mend.`).join("\n");
/**
 * Built once when the module loads, so the scenes share the same items. Results, refusals and
 * plain words are mixed to give the rows different outcomes.
 */
const talk = talker()
  .you("Take the next task and tell those who come later what you learn.")
  .call(tool("task_begin"), { title: "Totals" }, "ok")
  .call(tool("library_get"), { id: "test-first" }, item)
  .call(tool("library_skip"), { id: "deploy-checklist", reason: "Nothing is deployed here." }, "ok")
  .call(tool("todo_claim"), { id: 12 }, "ok")
  .call(tool("recall"), { query: "rounding of totals" }, "The totals are rounded per line (ann, Monday).")
  .call(
    tool("todo_add"),
    {
      title: "The receipts round on their own, too: use total() there, and look whether anything else depends on it",
      list: "Cart",
    },
    "Added todo#13 to Cart.",
  )
  .says("The totals are rounded in two places. I mend both and write down why.")
  .call(tool("remember"), { text: "Round once, at the end: `total()` in src/cart/total.ts." }, "Noted.")
  .call(tool("step_done"), { step: "build" }, "The tests of the cart fail.\nRun them again.", true)
  .call(tool("app_ui_screenshot"), {}, "no", true)
  .call(
    tool("send_message"),
    { to: "bob", message: "The totals moved." },
    "Queued for bob; it is busy and will get it when its current turn ends.",
  )
  .call(tool("todo_done"), { id: 12, note: "Rounds once" });

/**
 * Later entries win: the crew's answers come first, then those of this file, then the scene's own.
 * Without a check the office reports no problem and no commands.
 */
const answers = (check?: OfficeCheck, more: Answers = {}): Answers => ({
  ...crew(),
  "procs:list": () => [],
  "chat:get": () => ({ sessionId: "session-0", items: talk.items, loading: false, more: false, bytes: 1000 }),
  "agent:office-check": () => check ?? { problem: null, commands: [] },
  ...more,
});
/**
 * The remembered selection opens the agent whose conversation is prepared above.
 */
const whole = (given: Answers): Scene => ({
  answers: given,
  memory: { "qm.selected": "agent-0" },
  view: () => <App />,
  play(stage) {
    stir(stage, 3);
    showPanel();
  },
});
/**
 * The old name holds spaces, so it is quoted to remain one argument in a shell.
 */
const commands = ["agy mcp remove 'office of old'", "agy mcp add quillmoor node /opt/quillmoor/bridge.mjs --stdio"];
const leftBehind: OfficeCheck = { problem: "left-behind", program: "/opt/old/bridge", commands };

const wait = (ms: number) => new Promise((done) => setTimeout(done, ms));
/** Presses the strip's buttons one after another. */
async function press(...labels: string[]) {
  // The buttons are looked up anew for each label, after a wait, because a press may bring up the
  // next one: "Run" is sought after "Repair" was pressed. The text has to match exactly, and a
  // label that isn't found is passed over.
  for (const label of labels) {
    await wait(300);
    const all = [...document.querySelectorAll<HTMLElement>(".office-strip button")];
    all.find(({ textContent }) => textContent === label)?.click();
  }
}
const strip = (given: Answers, ...labels: string[]): Scene => {
  const scene = whole(given);
  return {
    ...scene,
    // Runs the common play first, as the strip has to be there before its buttons can be pressed.
    // Without labels the strip is left as it first appears.
    async play(stage) {
      await scene.play!(stage);
      await press(...labels);
    },
  };
};
/**
 * Throws when the request is made, not when the answers are put together.
 */
const refuses = (sentence: string) => () => {
  throw new Error(sentence);
};

/** The list can be mended, but the agent works. */
const mended: Answers = {
  "agent:office-repair": () => ({ problem: null, commands: [] }),
  "agent-reconfigure": refuses("Wait until it finishes its turn."),
};

/** The pointer rests on the tanks. */
const tanks = (more: Answers): Scene => ({
  ...whole(answers(undefined, more)),
  // Replaces the play of `whole`, so the panel isn't opened here.
  async play(stage) {
    stir(stage, 3);
    await wait(2500);
    const office = document.querySelector<HTMLElement>(".stage")!;
    // The office writes the place of the tanks into its data as JSON, measured from its own
    // corner. With the stage at 300 from the left and x = 120, the pointer goes to 420. The wait
    // before this gives the office time to write it, as parsing fails without it.
    const { x, y } = JSON.parse(office.dataset.power!);
    const { left, top } = office.getBoundingClientRect();
    const at = { clientX: left + x, clientY: top + y, bubbles: true };
    const canvas = office.querySelector("canvas")!;
    for (const name of ["pointerover", "pointermove"]) canvas.dispatchEvent(new PointerEvent(name, at));
  },
});

export const scenes: Record<string, Scene> = {
  rows: whole(answers()),
  "rows-open": {
    ...whole(answers()),
    async play(stage) {
      stir(stage, 3);
      showPanel();
      await wait(500);
      // Takes only heads directly below an area, so those of the items aren't toggled along with
      // them.
      for (const head of document.querySelectorAll<HTMLElement>(".of-area > .steps-head")) head.click();
      await wait(100);
      // Queried after the wait, when the opened areas have had time to draw their items. The first
      // two are opened and the others stay closed.
      for (const line of [...document.querySelectorAll<HTMLElement>(".of-item .steps-head")].slice(0, 2)) line.click();
    },
  },
  /** An agent reads an item of the library, and goes to the shelf for it. */
  reads: {
    ...whole(answers()),
    async play(stage) {
      stir(stage, 3);
      await wait(2500);
      // Pushed only after the office has had time to settle. The wait that follows keeps the play
      // going while the agent walks.
      stage.push("library-use", "agent-0", "fetched", "house-style");
      await wait(3000);
    },
  },
  tanks: tanks({
    "get-usage": () => ({
      fiveHour: { pct: 93, resetsAt: Date.now() + 4_000_000 },
      sevenDay: { pct: 41, resetsAt: Date.now() + 300_000_000 },
    }),
  }),
  "tanks-logins": tanks({
    "limits:get": () => limits(),
    "prefs:get": async () => ({ ...(await crew()["prefs:get"]!()), accounts: ACCOUNTS }),
  }),
  strip: strip(answers(leftBehind, mended)),
  "strip-confirm": strip(answers(leftBehind, mended), "Repair"),
  "strip-failed": strip(
    answers(leftBehind, { "agent:office-repair": refuses("agy: the list is locked by another program.") }),
    "Repair",
    "Run",
  ),
  "strip-done": strip(answers(leftBehind, mended), "Repair", "Run", "Restart ann"),
};
