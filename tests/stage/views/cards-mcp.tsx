/*
 * Draws cards of tool calls one below another, without the rest of the app. Each run is made by
 * hand from a name, an input and maybe a result, and a page sets the runs in a column of fixed
 * width, telling each card whether the agent is still working. Between them the scenes cover
 * results as JSON, as Markdown and as plain text, calls without a result, errors and refusals.
 */
import { ToolCard } from "../../../src/renderer/chat/cards";
import type { ToolRun } from "../../../src/renderer/chat/row";
import type { Scene } from "../stage";

/**
 * Shared by the whole module, so no two runs get the same id; the page uses the ids as React keys.
 */
let count = 0;
function call(name: string, input: ToolRun["input"], text?: string, more: Partial<ToolRun> = {}): ToolRun {
  // Without a text there is no result at all, which is how a call still under way is made.
  const result = text === undefined ? undefined : { text, isError: false };
  // The extra fields come last, so a run can bring a result of its own. Errors and refusals are
  // made this way: no text, and a result with isError in the extras.
  return { id: `call-${count++}`, at: 0, name, input, ...(result && { result }), ...more };
}

/**
 * The three customers take turns by index. Totals are strings because of toFixed, from "19.99" to
 * "139.93", while the other fields bring a number, a boolean and a nested object into the same
 * rows.
 */
const orders = Array.from({ length: 7 }, (_, i) => ({
  id: 1041 + i,
  customer: ["Ann Lee", "Bob & Söhne GmbH, Abteilung für außergewöhnlich lange Namen", "陈小明"][i % 3],
  total: (19.99 * (i + 1)).toFixed(2),
  paid: i % 2 === 0,
  items: { count: i },
  note: "",
}));
const guide = `Found one page.
### Rounding
Round once, at the end.
\`\`\`sql
select round(sum(price * count), 2) from lines -- not round(price)
\`\`\`
### See also
- Taxes`;

/**
 * The working flag holds for all cards of the page, not for one run.
 */
const page = (runs: ToolRun[], working = false): Scene => ({
  answers: { "open-external": () => {} },
  view: () => (
    <div style={{ height: "100%", overflow: "auto", background: "var(--panel)" }}>
      <div style={{ display: "grid", gap: 8, width: 560, margin: "0 auto", padding: 24 }}>
        {runs.map((run) => (
          <ToolCard key={run.id} run={run} working={working} onImage={() => {}} />
        ))}
      </div>
    </div>
  ),
});

/**
 * A join without an argument puts commas between, so the ten names make one select query.
 */
const many = Array.from({ length: 10 }, (_, i) => `mcp__playwright__browser_tool_${i}`).join();

export const scenes: Record<string, Scene> = {
  calls: page([
    call("ToolSearch", { query: "select:mcp__github__get_me,Read" }, "<function>a</function>"),
    call("ToolSearch", { query: `select:${many}` }, ""),
    call("ToolSearch", { query: "+slack send" }, "<function>a</function><function>b</function>"),
    call(
      "mcp__playwright__browser_navigate",
      { url: `http://localhost:5173/cart?order=1041&back=${"a-long-way-".repeat(9)}` },
      "- Page Title: Cart\n",
      {
        sec: 2,
      },
    ),
    call("mcp__postgres__query", { sql: "select * from orders\nwhere total > 10" }, JSON.stringify(orders), { sec: 1 }),
    call("mcp__claude_ai_Linear__get_issue", { id: "SHOP-12" }, JSON.stringify({ title: "Totals", open: true, n: 3 })),
    call(
      "mcp__weather-and-other-things-of-a-long-name__list_towns",
      { near: "x" },
      JSON.stringify([..."abcdefghijkl"]),
    ),
    call("mcp__github__create_issue", { title: "Totals" }, undefined, {
      result: { text: "403 Forbidden: this token can't write.", isError: true },
      sec: 1,
    }),
  ]),
  details: {
    ...page([
      call("mcp__docs__search", { query: "rounding", limit: 3, site: "https://docs.example/shop", none: null }, guide),
      call("mcp__files__read_all", { path: "/srv/ünï cødé/<b>x</b>" }, "one\ntwo\nthree"),
    ]),
    // The list is fixed when it is looked up, so a card that redraws after a click doesn't disturb
    // the loop. Every such button on the page is pressed, not just the first.
    play() {
      for (const button of document.querySelectorAll<HTMLElement>(".mcp-meta button")) button.click();
    },
  },
  running: page(
    [
      call("mcp__figma__get_screenshot", { node: "1:2" }),
      call("ToolSearch", { query: "notion" }),
      call("mcp__postgres__query", { sql: "delete from orders" }, undefined, { asks: true }),
      call("mcp__github__create_issue", { title: "Totals" }, undefined, {
        result: { text: "", isError: true, denied: { byPerson: true, words: "Not before the release." } },
      }),
    ],
    true,
  ),
};
