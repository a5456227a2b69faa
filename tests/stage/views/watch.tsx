/*
 * Makes tool runs by hand for monitors and wakeups in their various states and shows them in two
 * ways: as bare cards in columns, and inside a chat. The chat takes three of the same runs by
 * their index and adds the lines one monitor printed as notes. All times count back from a single
 * reading of the clock at load, so they keep their distances from each other.
 */
import { ToolCard } from "../../../src/renderer/chat/cards";
import type { ToolRun } from "../../../src/renderer/chat/row";
import type { ChatItem } from "../../../src/shared/chat";
import type { Scene } from "../stage";
import { chatScene } from "./chat";

const MINUTE = 60_000;
const now = Date.now();

/**
 * Shared by all calls, so ids follow the order in which the runs are made: run-0, run-1 and so on.
 * They serve as React keys and tie a tool to its result in the chat.
 */
let count = 0;
/**
 * `more` comes last and may replace the result as a whole. The refused monitor does so, which is
 * why its `text` is empty.
 */
function run(name: string, input: ToolRun["input"], text: string, ago: number, more: Partial<ToolRun> = {}): ToolRun {
  return { id: `run-${count++}`, at: now - ago, name, input, result: { text, isError: false }, ...more };
}
const watch = (task: string) => `Monitor started (task ${task}, expires in 10m unless the source ends first).`;
const wakes = (seconds: number) => `Next wakeup scheduled for 18:04:00 (in ${seconds}s).`;
const DAILY = "Scheduled recurring job 5923e667 (Every day at 9:00 AM).";

const deploy = {
  command:
    "kubectl rollout status deployment/shop --watch --timeout=10m | grep --line-buffered -E 'updated|available|error'",
  description: "The shop's deployment",
  timeout_ms: 10 * MINUTE,
};
/**
 * The first line came four minutes ago and the others follow 38 seconds apart, so the fifth is 4 ×
 * 38 = 152 s later and 88 s old. The third is empty on purpose of the list: it still counts as a
 * line with its own time.
 */
const printed = ["1 of 3 updated", "2 of 3 updated", "", "error: pod shop-7 was restarted", "3 of 3 are up"].map(
  (text, i) => ({ at: now - 4 * MINUTE + i * 38_000, text }),
);
const prompt =
  "Look whether the nightly import has finished. If it has, compare its counts with yesterday's and tell me what differs.";

/**
 * The chat below picks from this list by index (0, 6 and 5), so add new runs at the end. Where
 * neither `ended`, `cancelled` nor `lost` is given, nothing but the age and the text tells the
 * state: the queue's monitor is 40 minutes old with a text that grants it ten.
 */
const runs = [
  run("Monitor", deploy, watch("btcktuq9w"), 4 * MINUTE, { firings: printed }),
  run("Monitor", { command: "tail -f server.log" }, watch("bqmb3hp2j"), MINUTE),
  run("Monitor", { command: "npm run build", description: "The build" }, watch("b1"), 9 * MINUTE, { ended: now }),
  run("Monitor", { command: "tail -f queue.log", description: "The queue" }, watch("b2"), 40 * MINUTE),
  run("Monitor", { command: "tail -f gone.log", description: "An old log" }, "", MINUTE, {
    result: { text: "Monitor needs a command that can be run.", isError: true },
  }),
  run("Schedule", { inSeconds: 600, reason: "The import takes about ten minutes", prompt }, wakes(628), 3 * MINUTE),
  run("Schedule", { cron: "0 9 * * *", repeat: true, prompt: "Summarise what came in over night" }, DAILY, 60 * MINUTE),
  run("Schedule", { inSeconds: 60, reason: "", prompt: "<<loop>>" }, wakes(90), 9 * MINUTE, {
    ended: now - 7 * MINUTE,
  }),
  run("Schedule", { inSeconds: 900, reason: "Look at the tests again" }, wakes(900), 5 * MINUTE, { cancelled: true }),
  run("Schedule", { inSeconds: 900, reason: "Ask for the review" }, wakes(900), 5 * MINUTE, { lost: true }),
  run("Unschedule", {}, "Cancelled the pending wakeup.", MINUTE),
];

const cards: Scene = {
  // `breakInside` keeps a card whole; without it the columns could cut one in two.
  view: () => (
    <div style={{ height: "100%", overflow: "auto", background: "var(--panel)" }}>
      <div style={{ columns: "320px 2", columnGap: 16, maxWidth: 1100, margin: "0 auto", padding: 24 }}>
        {runs.map((one) => (
          <div key={one.id} style={{ marginBottom: 12, breakInside: "avoid" }}>
            <ToolCard run={one} working={false} onImage={() => {}} />
          </div>
        ))}
      </div>
    </div>
  ),
};

/**
 * Each run becomes two items, the call and its result, joined by `toolUseId`. The results are
 * marked as no error outright, which fits the three that are picked. The notes carry as `key` the
 * task id that the first run's result names, so change both together.
 */
const talk: ChatItem[] = [
  {
    kind: "user",
    id: "ask",
    at: now - 5 * MINUTE,
    text: "Watch the deployment, and look at the import when it's through.",
  },
  ...[runs[0]!, runs[6]!, runs[5]!].flatMap(({ id, at, name, input, result }): ChatItem[] => [
    { kind: "tool", id, at, toolUseId: id, name, input },
    { kind: "tool-result", id: `${id}-result`, at, toolUseId: id, text: result!.text, isError: false },
  ]),
  ...printed.map(
    ({ at, text }, i): ChatItem => ({
      kind: "note",
      id: `line-${i}`,
      at,
      text: "The shop's deployment",
      event: "monitor",
      key: "btcktuq9w",
      detail: text,
    }),
  ),
  {
    kind: "assistant",
    id: "reply",
    at: now - 2 * MINUTE,
    text: "The deployment goes on. I look at the import in ten minutes.",
  },
];

/**
 * `list` presses the button 600 ms later and finds it by its exact label, which includes the
 * count. If the number of watching monitors in the talk changes, the lookup gives null and the
 * click throws.
 */
export const scenes: Record<string, Scene> = {
  cards,
  line: chatScene(talk),
  list: chatScene(
    talk,
    {},
    () => void setTimeout(() => document.querySelector<HTMLElement>('[aria-label="1 monitor watching"]')!.click(), 600),
  ),
};
