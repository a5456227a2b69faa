/*
 * Checks how the name, arguments and answer of an MCP tool call become the words, colours, tables
 * and sections that are shown. Plain values go into the functions and their return values are
 * compared, with no rendering and no set-up. Many inputs sit at an edge: a name that lacks a part,
 * a list past its limit, JSON that is cut off or mixed, a block of code left open.
 */
import { expect, test } from "vitest";
import { parseMcpName } from "../../../../shared/mcp/tools";
import { mcpHeadline } from "./headline";
import { toolLookup } from "./lookup";
import { humanize, serverColor, serverName } from "./mcpNames";
import { resultNote, resultPreview, resultSections } from "./results";

test("a server's name ends at the first two lines", () => {
  expect(parseMcpName("mcp__docs__search__all")).toEqual({ server: "docs", tool: "search__all" });
  // Without a second pair of underscores there is no tool part, so this is not an MCP name.
  expect(parseMcpName("mcp__docs_search")).toBeUndefined();
  // The prefixes are cut at the start only, so my_plugin_x stays whole.
  expect(["claude_ai_Linear", "plugin_acme_tools", "my_plugin_x"].map(serverName)).toEqual([
    "Linear",
    "tools",
    "my_plugin_x",
  ]);
  expect(["claude_ai_Linear", "MyPostgres"].map(serverColor)).toEqual(["#8b7cf6", "#5b8fd6"]);
  // No known pattern matches weather, so its colour comes from the hash, which must be the same on
  // each call.
  expect(serverColor("weather")).toBe(serverColor("weather"));
  // Nothing is left of mcp_ once its prefix is cut, so the raw name is kept.
  expect(["browser_file_upload", "mcp_", "a--b"].map(humanize)).toEqual(["File upload", "mcp_", "A b"]);
});

const page = "https://shop.example:8080/cart?id=7";
test.each<[string, Record<string, unknown>, object]>([
  ["browser_navigate", { url: page }, { verb: "Opened", target: "shop.example:8080/cart?id=7", link: page }],
  ["browser_navigate_back", {}, { verb: "Went back", target: "" }],
  ["reopen", { id: "x" }, { verb: "Reopen", target: "x" }],
  ["resize_window", { width: 3 }, { verb: "Resized the window", target: "" }],
  ["execute_sql", { limit: "9", query: "select *\n  from t" }, { verb: "Ran SQL", target: "select * from t" }],
  ["list_pull_requests", { repo: "shop" }, { verb: "Listed pull requests", target: "shop" }],
  ["search_docs", { query: page }, { verb: "Searched docs", target: page }],
  ["constructor", { text: "y".repeat(99) }, { verb: "Constructor", target: `${"y".repeat(89)}…` }],
])("%s %j", (tool, input, headline) => expect(mcpHeadline(tool, input)).toEqual(headline));

/**
 * f has 61 characters against a limit of 60, and g is a sixth key against five columns.
 */
const rows = (count: number) =>
  Array.from({ length: count }, (_, i) => ({ a: i, b: { c: 1 }, d: null, e: "e", f: "x".repeat(61), g: "left out" }));

test("a JSON answer is laid out in short", () => {
  const table = { kind: "table", cols: ["a", "b", "d", "e", "f"], total: 7 };
  expect(resultPreview(` ${JSON.stringify(rows(7))}`)).toMatchObject(table);
  // The empty list is no table, so found is the only one and gets laid out.
  expect(resultPreview(JSON.stringify({ count: 7, found: rows(7), none: [] }))).toMatchObject({
    ...table,
    rows: Array.from({ length: 5 }, (_, i) => [`${i}`, '{"c":1}', "", "e", `${"x".repeat(59)}…`]),
  });
  // With two lists of records neither is picked, and just the plain count is shown.
  expect(resultPreview(JSON.stringify({ count: 7, found: rows(1), more: rows(1) }))).toEqual({
    kind: "pairs",
    pairs: [["count", "7"]],
  });
  expect(resultPreview(JSON.stringify([..."abcdefghijkl"]))).toMatchObject({ total: 12, items: [..."abcdefghij"] });
  expect(resultPreview("[]")).toEqual({ kind: "list", items: [], total: 0 });
  for (const text of ['[{"a":1},"b"]', "[1, 2", "plain", "7", "{}"]) expect(resultPreview(text)).toBeUndefined();
});

test("an answer without a short form says how much it is", () => {
  expect(resultNote("### Page\n- Page Title: Your cart \n")).toBe("Your cart");
  expect(resultNote('[{"a":1},"b"]')).toBe("2 rows");
  expect(["one", "one\ntwo"].map(resultNote)).toEqual(["", "2 lines"]);
});

test("an answer is read by its headings and blocks of code", () => {
  // Text before the first heading gets an untitled section, the # line inside the block stays
  // code, and the last block is never closed.
  const text = "before\n### Summary\nAll well.\n```sql\n# no heading\nselect 1\n```\n#### Empty\n```\nopen";
  expect(resultSections(text)).toEqual([
    { title: "", text: "before", code: [] },
    { title: "Summary", text: "All well.", code: [{ lang: "sql", text: "# no heading\nselect 1" }] },
    { title: "Empty", text: "", code: [{ lang: "", text: "open" }] },
  ]);
});

test("a look for tools loads them by name, or searches", () => {
  expect(toolLookup({ query: "Select: mcp__github__get_me,Read, " })).toEqual({
    kind: "load",
    tools: [
      { server: "github", tool: "get_me" },
      { server: "", tool: "Read" },
    ],
  });
  expect(toolLookup({ query: "+slack send" })).toEqual({ kind: "search", query: "slack send" });
  expect(toolLookup({ query: "x" }, "<function>a</function>\n<function>b</function>")).toMatchObject({ found: 2 });
});
