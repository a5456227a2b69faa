// What a call of an MCP tool did, in words.
import { clipped, oneLine } from "../../../../shared/words";
import { humanize } from "./mcpNames";

/**
 * In order of rank: a call with both `url` and `text` is told by its `url`.
 */
const TARGET_KEYS =
  "url query sql element selector ref name path file_path file command expression code text key message".split(" ");
const TARGET = 90;
/**
 * The limit for addresses, counted after the protocol is gone.
 */
const ADDRESS = 80;

const isSaid = (value: unknown): value is string => typeof value === "string" && value.trim() !== "";

/** The argument that tells most of what a call is about, or empty. */
function mainArgument(input: Record<string, unknown>): string {
  // After the known keys come all values in the order given, so a tool with other argument names
  // still gets a target. Blank strings and values that aren't strings are passed over.
  const named = TARGET_KEYS.flatMap((key) => (Object.hasOwn(input, key) ? [input[key]] : []));
  return oneLine([...named, ...Object.values(input)].find(isSaid) ?? "");
}

/**
 * Keeps host, path and query, and drops the protocol, the fragment and a path that is just "/".
 * What doesn't parse is clipped as it stands, because `new URL` would throw on it.
 */
export function shortUrl(address: string): string {
  if (!URL.canParse(address)) return clipped(address, ADDRESS);
  const { host, pathname, search } = new URL(address);
  return (host + (pathname === "/" ? "" : pathname) + search).slice(0, ADDRESS);
}

/** By the endings of tools' names; the first one that fits tells. */
const VERBS: readonly (readonly [verb: string, ...endings: string[]])[] = [
  ["Went back", "navigate_back", "go_back"],
  ["Opened", "navigate", "goto", "open_url", "open"],
  ["Read the page", "snapshot", "read_page", "get_page_text"],
  ["Took a screenshot", "take_screenshot", "screenshot"],
  ["Clicked", "click", "double_click", "right_click"],
  ["Typed into", "type", "fill", "fill_form", "form_input"],
  ["Hovered over", "hover"],
  ["Pressed", "press_key"],
  ["Chose an option in", "select_option"],
  ["Waited for", "wait_for"],
  ["Ran code in the page", "evaluate", "run_code", "run_code_unsafe", "javascript_tool"],
  ["Read the console", "console_messages"],
  ["Read network requests", "network_requests"],
  ["Looked at the tabs", "tabs", "tabs_context"],
  ["Resized the window", "resize", "resize_window"],
  ["Closed the browser", "close"],
  ["Ran SQL", "execute_sql", "run_sql", "query"],
  ["Applied a migration", "apply_migration"],
  ["Deployed a function", "deploy_edge_function"],
];

/**
 * For tools that no ending above fits. The keys must agree with the beginnings in the pattern of
 * `mcpHeadline`, which looks them up here.
 */
const BEGINNINGS: Readonly<Record<string, string>> = {
  list: "Listed",
  get: "Got",
  search: "Searched",
  find: "Found",
  read: "Read",
};

interface McpHeadline {
  verb: string;
  target: string;
  /** The whole address, when the target is one. */
  link?: string;
}

export function mcpHeadline(tool: string, input: Record<string, unknown>): McpHeadline {
  const main = mainArgument(input);
  const target = clipped(main, TARGET);
  // The underscore put before both sides makes an ending fit whole words only: `click` and
  // `browser_click` fit "click", `doubleclick` doesn't.
  const known = VERBS.find(([, ...endings]) => endings.some((end) => `_${tool}`.endsWith(`_${end}`)));
  if (known) {
    // Tests and links `main`, not the clipped `target`, so the link leads to the whole address
    // while a short one is shown.
    return /^https?:\/\//.test(main)
      ? { verb: known[0], target: shortUrl(main), link: main }
      : { verb: known[0], target };
  }
  // `get_project_url` becomes "Got project url". A bare `list` has nothing after its beginning, so
  // it doesn't match and goes to `humanize`.
  const [, beginning, rest] = /^(list|get|search|find|read)_(.+)$/s.exec(tool) ?? [];
  const verb = beginning ? `${BEGINNINGS[beginning]} ${rest!.replaceAll("_", " ")}` : humanize(tool);
  return { verb, target };
}
