/*
 * Builds sample tool runs by hand and draws them through the chat's card components, with scenes
 * for runs that are finished, failed, still going or not carried out. `call` makes a run, and
 * `failed`, `asks` and `denied` are thin layers over it that differ in the result and flags they
 * lay on top. The lists are built once when the module loads; the scenes' `view` functions turn
 * them into elements through `draw`, or wrap runs as steps of a group. A counter shared by these
 * builders keeps the ids apart, which the React keys rely on.
 */
import type { ReactNode } from "react";
import { Gallery, Lightbox, StepGroupView, ToolCard } from "../../../src/renderer/chat/cards";
import type { GroupRow, ToolRun } from "../../../src/renderer/chat/row";
import { AgentIdContext } from "../../../src/renderer/ui/links";
import type { Scene } from "../stage";

const nothing = () => {};
/**
 * The drawing is percent-encoded because a bare `#`, as in its colours, would start the fragment
 * of the URL and cut the picture off there.
 */
const picture = (colour: string) =>
  `data:image/svg+xml,${encodeURIComponent(`<svg xmlns="http://www.w3.org/2000/svg" width="640" height="400"><rect width="640" height="400" fill="#1a1726"/><rect x="40" y="60" width="560" height="60" rx="8" fill="${colour}"/><rect x="40" y="150" width="360" height="20" rx="4" fill="#5d5874"/><rect x="40" y="190" width="420" height="20" rx="4" fill="#5d5874"/></svg>`)}`;

/**
 * Gives the cards below it an agent id through context, and a fixed column of 640 pixels so that
 * long commands and paths have an edge to run into.
 */
const Page = ({ children }: { children: ReactNode }) => (
  <AgentIdContext value="ann">
    <div style={{ height: "100%", overflow: "auto", background: "var(--panel)" }}>
      <div style={{ display: "grid", gap: 8, width: 640, margin: "0 auto", padding: 24 }}>{children}</div>
    </div>
  </AgentIdContext>
);

/**
 * Goes up with each run made, whatever its name: the first two runs of `done` become `Read-0` and
 * `Bash-1`. A list may therefore hold the same command twice without a clash of keys.
 */
let count = 0;
/**
 * Without `text` the run gets no `result` key at all, which is how a run that has not ended looks
 * here; an empty string still counts as a result. `more` is spread last, so it can add fields such
 * as `sec` or put another result in place of the plain one.
 */
function call(name: string, input: ToolRun["input"], text?: string, more: Partial<ToolRun> = {}): ToolRun {
  const result = text === undefined ? undefined : { text, isError: false };
  return { id: `${name}-${count++}`, at: 0, name, input, ...(result && { result }), ...more };
}
/**
 * Passes no text, so `call` makes no result of its own, and hands in the error result through
 * `more`.
 */
const failed = (name: string, input: ToolRun["input"], text: string, more: Partial<ToolRun> = {}) =>
  call(name, input, undefined, { result: { text, isError: true }, ...more });

const draw = (runs: ToolRun[], working = false) =>
  runs.map((run) => <ToolCard key={run.id} run={run} working={working} onImage={nothing} />);

const path = "/home/kim/shop/src/cart/total.ts";
/**
 * Both texts have four lines, of which the two in the middle differ. Several lists share this
 * object, so a change here shows in finished, failed, running and denied edits alike.
 */
const edit = {
  file_path: path,
  old_string:
    "export function total(lines: Line[], tax: number) {\n  const net = lines.map((l) => round(l.price * l.off));\n  return sum(net) + round(sum(net) * tax);\n}",
  new_string:
    "export function total(lines: Line[], tax: number) {\n  const net = lines.map((l) => l.price * l.off);\n  return round(sum(net) * (1 + tax));\n}",
};
const test = { command: "npx vitest run src/cart 2>&1 | tail -20", description: "Run the cart's tests" };
/**
 * Makes search hits without a newline at the end: `lines(3)` names `line0.ts:0`, `line1.ts:7` and
 * `line2.ts:14`.
 */
const lines = (n: number) => Array.from({ length: n }, (_, i) => `src/cart/line${i}.ts:${i * 7}: round(`).join("\n");

const done = [
  call("Read", { file_path: path }, "1 …"),
  call("Bash", test, " Tests  41 passed (41)\n", { sec: 12 }),
  call("Bash", { command: "git status --short", description: "See what changed" }, " M src/cart/total.ts", { sec: 1 }),
  call("Edit", edit, "ok"),
  call(
    "Write",
    {
      file_path: "/home/kim/shop/src/cart/round.ts",
      content: Array.from({ length: 30 }, (_, i) => `export const line${i} = ${i};`).join("\n"),
    },
    "ok",
    { sec: 2 },
  ),
  call("Grep", { pattern: "round\\(", path: "src" }, lines(23)),
  call("WebSearch", { query: "rounding tax per line or per order" }, "…", { sec: 3 }),
  call(
    "TodoWrite",
    {
      todos: [
        { content: "Find the fault", status: "completed" },
        { content: "Mend the totals", status: "in_progress" },
        { content: "Run the tests", status: "pending" },
      ],
    },
    "ok",
  ),
  call("mcp__quillmoor__send_message", { to: "bob", text: "The totals are mended." }, "Delivered."),
];
/**
 * The test run among these comes from `call`, not `failed`: its `isError` is false and only its
 * text speaks of failures.
 */
const wrong = [
  failed("Read", { file_path: "/home/kim/shop/src/cart/sum.ts" }, "File does not exist."),
  call("Bash", test, " Tests  2 failed | 39 passed (41)\n", { sec: 14 }),
  failed(
    "Bash",
    { command: "npm run build", description: "Build the shop" },
    "Exit code 2\nsrc/cart/total.ts(4,3): error TS2322",
    { sec: 6 },
  ),
  failed("Edit", edit, "String to replace not found in file."),
  failed("WebFetch", { url: "https://example.com/tax", prompt: "rules" }, "404 Not Found"),
  failed("Grep", { pattern: "(" }, "regex parse error: unclosed group"),
];
/**
 * None of these has a result, and their scene passes `working` as true to go with that.
 */
const running = [
  call("Bash", test),
  call("Edit", edit),
  call("Grep", { pattern: "round\\(" }),
  call("Agent", { description: "Look through the tax rules", subagent_type: "Explore" }),
];
const asks = (name: string, input: ToolRun["input"]) => call(name, input, undefined, { asks: true });
/**
 * A refusal is an error result that also carries `denied`. `words` is what the person added to the
 * no, and stays empty when they gave no reason.
 */
const denied = (name: string, input: ToolRun["input"], words = "") =>
  call(name, input, undefined, { result: { text: "You said no.", isError: true, denied: { byPerson: true, words } } });
const plan = { plan: "## Round once\n\n1. Sum the lines\n2. Add the tax\n3. Round" };
const question = { questions: [{ question: "Round per line or per order?" }] };
/**
 * `as const` keeps `cutOff` the literal "ended"; as a plain string it would no longer fit the type
 * of a run's result once it is spread in below.
 */
const CUT_OFF = {
  text: "Its program ended meanwhile: this may be done or not.",
  isError: true,
  cutOff: "ended" as const,
};
/**
 * The first edit that was cut off is marked `lost` and has no result, while the two runs after it
 * get `CUT_OFF` laid over them by the map.
 */
const unmade = [
  asks("Bash", test),
  asks("Edit", edit),
  asks("Read", { file_path: "/etc/hosts" }),
  denied("Bash", test),
  denied("Edit", edit, "leave the tax alone"),
  denied("Read", { file_path: "/etc/hosts" }),
  denied("AskUserQuestion", question),
  denied("ExitPlanMode", plan, "use two files"),
  // Their program ended; of the last two it said so when it was back.
  call("Edit", edit, undefined, { lost: true }),
  ...[call("Bash", test), call("Edit", edit)].map((run) => ({ ...run, result: CUT_OFF })),
];
const others = [
  call(
    "MultiEdit",
    {
      file_path: path,
      edits: [
        { old_string: "a", new_string: "b" },
        { old_string: "c\nd", new_string: "c" },
      ],
    },
    "ok",
  ),
  call("AskUserQuestion", question, "Per order"),
  call("ExitPlanMode", plan, "Approved"),
  call("TaskUpdate", { taskId: "4", status: "completed" }, "ok"),
  call("Screenshot", { url: "http://localhost:5173" }, "Saved.", { images: [picture("#f2c230"), ""] }),
];

/**
 * The row takes over the run's id, so steps stay distinct within a group. The literal `kind` is
 * what tells a tool step from a thinking one in the union.
 */
const step = (run: ToolRun) => ({ kind: "tool" as const, id: run.id, run });
const group = (id: string, steps: GroupRow["steps"]): GroupRow => ({ kind: "group", id, steps });
const steps: GroupRow["steps"] = [
  step(call("Read", { file_path: path }, "…")),
  step(call("Grep", { pattern: "round\\(", path: "src" }, lines(3))),
  { kind: "thinking", id: "t1", took: 4 },
  step(call("Read", { file_path: "/home/kim/shop/src/cart/round.ts" }, "…")),
  step(call("Bash", { command: "git log --oneline -3 src/cart" }, "4f2a1c Round per line", { sec: 1 })),
  step(call("Bash", test, " Tests  41 passed (41)", { sec: 12 })),
];

const set = ["#f2c230", "#6ad0e0", "#86d69b", "#f58a92", "#b6a3ff"].map((colour, i) => ({
  src: picture(colour),
  label: `screen-${i + 1}.png`,
}));

export const scenes: Record<string, Scene> = {
  done: { view: () => <Page>{draw(done)}</Page> },
  failed: { view: () => <Page>{draw(wrong)}</Page> },
  working: { view: () => <Page>{draw(running, true)}</Page> },
  unmade: { view: () => <Page>{draw(unmade)}</Page> },
  others: { view: () => <Page>{draw(others)}</Page> },
  steps: {
    // Four groups reuse the same `steps` under different ids. The second adds a run with bad news
    // in its text and one that really failed; the last ends in a run without a result. Those extra
    // runs are made inside `view`, so they get new ids each time it is called.
    view: () => (
      <Page>
        <StepGroupView group={group("done", steps)} active={false} onImage={nothing} />
        <StepGroupView
          group={group("bad", [
            ...steps,
            step(call("Bash", test, "2 failed")),
            step(failed("Bash", { command: "ls x" }, "No such file")),
          ])}
          active={false}
          onImage={nothing}
        />
        <StepGroupView group={group("live", steps)} active onImage={nothing} />
        <StepGroupView group={group("going", [...steps, step(call("Bash", test))])} active onImage={nothing} />
      </Page>
    ),
  },
  pictures: {
    view: () => (
      <Page>
        <Gallery shots={set} onOpen={nothing} />
      </Page>
    ),
  },
  viewer: { view: () => <Lightbox src="" set={{ pictures: set, index: 1 }} onClose={nothing} /> },
};
