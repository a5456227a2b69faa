// The names of MCP servers and their tools, as they are shown.

/** Without what the agent program puts before a connector of the person's account, and before a plugin's server. */
export const serverName = (server: string): string => server.replace(/^claude_ai_/, "").replace(/^plugin_[^_]+_/, "");

/** A tool's name in words. */
export function humanize(tool: string): string {
  const words = tool
    .replace(/^(?:browser|mcp)_/, "")
    .replace(/[_-]+/g, " ")
    .trim();
  return words ? words[0]!.toUpperCase() + words.slice(1) : tool;
}

const KNOWN: readonly (readonly [RegExp, string])[] = [
  [/playwright|browser|chrome/i, "#45ba4b"],
  [/slack/i, "#e0567f"],
  [/linear/i, "#8b7cf6"],
  [/github/i, "#c9d1d9"],
  [/figma/i, "#f2784b"],
  [/postgres|sql|supabase|neon/i, "#5b8fd6"],
  [/notion/i, "#e4e4ee"],
  [/quillmoor/i, "#f2c230"],
  [/google|drive|gmail|docs|sheets|calendar/i, "#4f9ef0"],
];
const SPARE = ["#6ad0e0", "#e0a85a", "#b38bff", "#7ee0b0", "#e07aa8", "#9fb4e0"];

/** Goes by the name alone: a server keeps its colour. */
export function serverColor(server: string): string {
  const known = KNOWN.find(([pattern]) => pattern.test(server));
  if (known) return known[1];
  let hash = 0;
  for (const sign of server) hash = (hash * 31 + sign.charCodeAt(0)) >>> 0;
  return SPARE[hash % SPARE.length]!;
}
