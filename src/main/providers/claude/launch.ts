// The files, arguments and environment with which a Claude Code agent starts. Through them it reports to the app; every
// report carries the launch's own token, which alone says who is talking.
import { join } from "node:path";
import { writeWhole } from "../../base/files";
import type { Environment, LaunchFiles, LaunchInput, PermissionRules, PrepareInput } from "../provider";
import { type Json, recordOf } from "./json";
import { hooksIn, pathInRule, projectRules, rulesIn, waysIn } from "./rules";
import { ownInstructions, settingsFor, settingsOf } from "./settingsFiles";

const OBSERVED = [
  "PreToolUse",
  "PostToolUse",
  "PostToolUseFailure",
  "UserPromptSubmit",
  "Stop",
  "Notification",
  "SubagentStart",
  "SubagentStop",
  "SessionStart",
  "SessionEnd",
  "PreCompact",
  "PostCompact",
  "StopFailure",
];
const OBSERVE_TIMEOUT_SEC = 5;
/**
 * A permission request waits for the person, who may be away for days. After this time the program's own menu would
 * replace the card, and there the same digits mean something else. More than 24 days are too long for a timer.
 */
const PERMISSION_TIMEOUT_SEC = 2_000_000;
/** An office tool may take this long, as when it makes a subagent's worktree and waits for the answer. */
const TOOL_TIMEOUT_MS = 120_000;
const PRIVATE = 0o600;

export async function prepare(input: PrepareInput, managed?: string): Promise<LaunchFiles> {
  const { dir, hookUrl, mcpUrl, agentToken } = input;
  const curlFile = join(dir, "status-curl.cfg");
  const settingsFile = join(dir, "settings.json");
  // Past the person's web proxy, which would see the token and can't reach this machine's loopback.
  writeWhole(curlFile, `header = "Authorization: Bearer ${agentToken}"\nnoproxy = "*"\n`, PRIVATE);
  const all = await settingsFor(input, managed);
  // People who have telemetry sent to a place of their own keep that: an address given here would divert it.
  const telemetry = all.some(reportsElsewhere) ? {} : telemetryEnv(hookUrl, agentToken);
  // What the person forbids holds whichever login an agent works on, and is moved to.
  const own = input.configDir ? await settingsOf() : {};
  const rules = [rulesIn([own]), ...(await projectRules(input))];
  const given = settings(input, curlFile, { telemetry, rules, own, all });
  writeWhole(settingsFile, JSON.stringify(given), PRIVATE);
  const files: LaunchFiles = { settingsFile, env: telemetry, opening: await ownInstructions(input) };
  if (!mcpUrl) return files;

  const mcpFile = join(dir, "mcp.json");
  const headers = { Authorization: `Bearer ${agentToken}` };
  const quillmoor = { type: "http", url: mcpUrl, headers, timeout: TOOL_TIMEOUT_MS };
  writeWhole(mcpFile, JSON.stringify({ mcpServers: { quillmoor } }), PRIVATE);
  return { ...files, mcpFile };
}

interface More {
  telemetry: Record<string, string>;
  rules: Pick<PermissionRules, "ask" | "deny">[];
  own: Json;
  /** The settings that hold anyway. */
  all: Json[];
}

function settings(input: PrepareInput, curlFile: string, { telemetry, rules: more, own, all }: More) {
  const { hookUrl, agentToken, platform, folders } = input;
  const rules = {
    allow: [...input.rules.allow, ...folders.map((folder) => readRule(folder, platform))],
    ask: [input.rules, ...more].flatMap(({ ask }) => ask),
    deny: [input.rules, ...more].flatMap(({ deny }) => deny),
  };
  const hook = (event: string, timeout = OBSERVE_TIMEOUT_SEC) => [
    { hooks: [{ type: "http", url: hookUrl, timeout, headers: { Authorization: `Bearer ${agentToken}` } }] },
    ...hooksIn(own, event),
  ];
  const ways = waysIn(own, all);
  const { sandbox, permissions, allowedHttpHookUrls: urls = [], ...others } = ways;
  const lists = [ways, ...all].some((one) => one.allowedHttpHookUrls !== undefined);
  return {
    ...others,
    sandbox: withOffice(recordOf(sandbox), [hookUrl, input.mcpUrl]),
    hooks: {
      ...Object.fromEntries(OBSERVED.map((event) => [event, hook(event)])),
      PermissionRequest: hook("PermissionRequest", PERMISSION_TIMEOUT_SEC),
    },
    // For screen readers the program draws no input box and no menus that could be read. So it does for a variable.
    axScreenReader: false,
    // An arrow key to the left in an empty input box opens that view, and leaves the conversation to a program in the
    // background, which the app doesn't know.
    disableAgentView: true,
    // Variables in the person's settings override those that the program inherits.
    env: { CLAUDE_AX_SCREEN_READER: "0", ...telemetry },
    // If the person's settings list the addresses that hooks may call, the app's must be among them. Without such a
    // list this one would forbid all others.
    ...(lists && { allowedHttpHookUrls: [urls, hookUrl].flat() }),
    statusLine: { type: "command", command: statusCommand(hookUrl, curlFile, platform) },
    ...((hasRules(rules) || permissions !== undefined) && { permissions: { ...rules, ...recordOf(permissions) } }),
  };
}

/** From the sandbox in which the person may have commands run, hooks and git would ask about the way to the app. */
function withOffice(sandbox: Json, urls: string[]): Json {
  const network = recordOf(sandbox.network);
  const office = urls.flatMap((url) => (url ? new URL(url).host : []));
  return { ...sandbox, network: { ...network, allowedDomains: [network.allowedDomains ?? [], office].flat() } };
}

const reportsElsewhere = ({ env }: Json): boolean =>
  /^(?:1|true|yes|on)$/i.test(String(recordOf(env).CLAUDE_CODE_ENABLE_TELEMETRY));

const hasRules = ({ allow, ask, deny }: PermissionRules) => allow.length + ask.length + deny.length > 0;

/** Lets the agent read a folder. Given as an added directory, the program would ask about it at each start. */
const readRule = (folder: string, platform: string) => `Read(${pathInRule(folder, platform)}/**)`;

/** The token stands in a file: a command line can be read by others. */
function statusCommand(hookUrl: string, curlFile: string, platform: string): string {
  const windows = platform === "win32";
  // The program hands this line to a shell, and a folder may have any name.
  const file = windows ? curlFile : curlFile.replace(/[\\"$`]/g, "\\$&");
  const url = hookUrl.replace(/\/hook$/, "/status");
  const json = '-H "Content-Type: application/json" --data-binary @-';
  return `${windows ? "curl.exe" : "curl"} -s --max-time 2 -X POST -K "${file}" ${json} ${url}`;
}

/** Leads the agent to a folder and a branch that the app's changes, merges and removals don't cover. */
const WORKTREE_TOOL = "EnterWorktree";
/** Nobody would see what a subagent asks with these tools, and it would wait for ever. */
const ASKING_TOOLS = ["AskUserQuestion", "EnterPlanMode", "ExitPlanMode"];

/** The program exports its requests and tool results as logs, and nothing else. */
function telemetryEnv(hookUrl: string, token: string): Record<string, string> {
  if (!hookUrl) return {};
  return {
    CLAUDE_CODE_ENABLE_TELEMETRY: "1",
    OTEL_LOGS_EXPORTER: "otlp",
    OTEL_METRICS_EXPORTER: "none",
    OTEL_TRACES_EXPORTER: "none",
    OTEL_EXPORTER_OTLP_LOGS_PROTOCOL: "http/json",
    OTEL_EXPORTER_OTLP_LOGS_ENDPOINT: `${new URL(hookUrl).origin}/v1/logs`,
    OTEL_EXPORTER_OTLP_LOGS_HEADERS: `Authorization=Bearer ${token}`,
    // The program drops records beyond this number. By default it is 2,048, less than a thousand quick calls bring.
    OTEL_BLRP_MAX_QUEUE_SIZE: "65536",
  };
}

export function launchArgs(input: LaunchInput): string[] {
  const { agent, files, options, houseRules, pluginDirs, allowTools } = input;
  const given = (flag: string, value: string | undefined) => (value ? [flag, value] : []);
  const instructions = [houseRules, options.instructions ?? ""].map((text) => text.trim()).filter(Boolean);
  return [
    ...session(agent),
    "--settings",
    files.settingsFile,
    ...given("--mcp-config", files.mcpFile),
    ...given("--remote-control", options.remote ? agent.name : ""),
    ...given("--model", options.model),
    ...given("--effort", options.effort),
    // An empty choice means the program's own default, whatever the app's environment says.
    ...given("--permission-mode", options.permissionMode ?? input.permissionMode),
    ...given("--append-system-prompt", instructions.join("\n\n")),
    ...(options.chrome ? ["--chrome"] : []),
    ...pluginDirs.flatMap((folder) => ["--plugin-dir", folder]),
    ...(allowTools.length ? ["--allowedTools", ...allowTools] : []),
    ...["--disallowedTools", WORKTREE_TOOL, ...(agent.parent ? ASKING_TOOLS : [])],
  ];
}

function session({ started, sessionId, forkOf, name }: LaunchInput["agent"]): string[] {
  if (started) return ["--resume", sessionId];
  if (forkOf) return ["--resume", forkOf, "--fork-session", "--name", name];
  return ["--session-id", sessionId, "--name", name];
}

const SESSION_VARS = /^(?:CLAUDECODE|CLAUDE_PID|CLAUDE_EFFORT|CLAUDE_AGENT_SDK_VERSION)$|^CLAUDE_(?:PREVIEW|CODE)_/;
/** Variables with the person's own choices: model provider, output size, key command, skipped sign-ins. */
const OWN_VARS = /^CLAUDE_CODE_(?:USE_|MAX_OUTPUT_TOKENS|API_KEY_HELPER|SKIP_.*_AUTH)/;

/**
 * An editor leads whoever works in its terminal back to it. Agents would follow: what is selected there would go along with
 * all messages, and each of their edits would open as a tab, whose closing says no to it.
 */
const EDITOR_VARS = /^(?:CLAUDE_CODE_SSE_PORT|ENABLE_IDE_INTEGRATION)$/;

/**
 * An app started from inside a Claude Code session doesn't pass that session's marks on to its agents. Without a session
 * all of them are the person's: their token, the model of their subagents, a certificate.
 */
export function agentEnv(environment: Environment): Environment {
  const isSessions = (name: string) => SESSION_VARS.test(name) && !OWN_VARS.test(name);
  return Object.fromEntries(
    Object.entries(environment).filter(
      ([name]) => !EDITOR_VARS.test(name) && !(environment.CLAUDECODE && isSessions(name)),
    ),
  );
}
