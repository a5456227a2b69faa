// The loopback server to which every Claude Code agent reports: its hooks, its status line and its telemetry.
import http, { type IncomingMessage, type ServerResponse } from "node:http";
import type { Doing } from "../../../shared/modes";
import { unwrapPasted } from "../../../shared/pasted";
import { steadyNow } from "../../base/clock";
import { jsonLog } from "../../base/files";
import { bearerToken, isFromHere, listenHere, readBody } from "../../base/loopback";
import { editedFile } from "../editedFile";
import { isOwnPlan, isPlan } from "../planFile";
import type { EventHandle, EventOptions } from "../provider";
import { createFollowingTurns, type FollowingTurns } from "./followingTurn";
import { createHeldRequests, type HeldRequests, PLAN_TOOL } from "./heldRequests";
import { configFolderOf, normalize, OWN_MENUS } from "./hookEvents";
import { type Json, parseJson, recordOf, textOf, wordOf } from "./json";
import { createMissingHooks } from "./missingHooks";
import { createRequestCounts } from "./requestCounts";
import { wasScheduled } from "./scheduled";
import { createSessions } from "./sessions";
import { changedLines, parseStatus, statusText } from "./statusLine";
import { parseOtlpLogs, parseOtlpPrices, parseOtlpReadings, parseOtlpSession } from "./telemetry";

/**
 * In each turn of its loop this process takes one new connection of each port. Where the computer is busy such a turn
 * takes long, and at a single port the reports of twenty agents would stand in line until their programs give them up.
 */
const PORTS = 16;
const PATHS = new Set(["/hook", "/status", "/v1/logs", "/v1/metrics"]);
const MAX_BODY = 10 * 1024 * 1024;
/** How soon a program sends its next prompt once its usage limit is over. */
const RESUMES_MS = 10_000;
const TURN_ENDS = new Set(["Stop", "StopFailure"]);
const COMMANDS = /^(?:Bash|PowerShell|WebFetch)$|^mcp__/;

/** What the program is told back; null for nothing. */
type Answer = object | null;

export async function startHookServer(options: EventOptions): Promise<EventHandle> {
  const held = createHeldRequests(options);
  const sessions = createSessions();
  const turns = createFollowingTurns();
  const limitEndedAt = new Map<string, number>();
  const isRunning = (agentId: string, token: string) => options.agentForToken(token) === agentId;
  const requestCounts = createRequestCounts(isRunning, options.onUsage);
  const missingHooks = createMissingHooks(isRunning, async (agentId, token, payload) => {
    options.onHooks(agentId, false);
    turns.noteConversation(agentId, token, payload);
    await report({ agentId, payload, options, held, turns, inBackground: false, isQueued: false });
    const menu = payload.hook_event_name === "PreToolUse" && ownMenu(payload);
    if (menu) options.onEvent({ ...menu, agentId });
  });
  const log = process.env.QM_HOOK_LOG ? jsonLog(process.env.QM_HOOK_LOG, 0o600) : null;

  const answer = (req: IncomingMessage, res: ServerResponse) => {
    serve(req, res).catch((error) => {
      // A fault of the app's own must not stop the agent's work.
      console.error("hooks:", error);
      end(res, 200);
    });
  };
  const servers = Array.from({ length: PORTS }, () => http.createServer(answer));

  async function serve(req: IncomingMessage, res: ServerResponse) {
    const path = req.url ?? "";
    if (req.method !== "POST" || !PATHS.has(path)) return end(res, 404);
    if (!isFromHere(req)) return end(res, 403);
    const token = bearerToken(req);
    const agentId = token && options.agentForToken(token);
    if (!agentId) return end(res, 401);
    const body = await readBody(req, MAX_BODY);
    if (body === null) return void res.writeHead(413, { connection: "close" }).end(() => req.destroy());
    const parsed = parseJson(body);
    if (parsed === undefined) return end(res, 400);

    if (path.startsWith("/v1/")) {
      if (path === "/v1/logs") takeTelemetry(agentId, token, parsed);
      return json(res, {});
    }
    let payload = recordOf(parsed);
    try {
      log?.append({ url: path, agentId, payload });
    } catch (error) {
      console.error("hooks: the log can't be written:", error);
    }
    missingHooks.reported(agentId, path === "/hook" ? textOf(payload.hook_event_name) : undefined);
    if (path === "/hook") options.onHooks(agentId, true);
    const ownSession = sessions.ownSession(agentId, token, payload);
    if (!ownSession) {
      noteTranscript(agentId, payload);
      turns.noteConversation(agentId, token, payload);
    }
    if (path === "/status") {
      const reading = parseStatus(payload);
      if (!reading) return end(res, 400);
      if (!ownSession) options.onStatus(reading, agentId);
      return res.writeHead(200, { "content-type": "text/plain; charset=utf-8" }).end(statusText(reading));
    }
    // A session in the background counts as a subagent of the agent.
    if (ownSession) payload = { agent_id: payload.session_id, ...payload, session_id: ownSession };
    const inBackground = ownSession !== undefined;
    const prompt =
      inBackground || payload.hook_event_name !== "UserPromptSubmit"
        ? undefined
        : turns.promptArrives(agentId, payload);
    const isQueued = prompt?.isQueued === true;
    const call = { agentId, payload, options, held, turns, limitEndedAt, req, res, inBackground, isQueued };
    const answer = await takeHook(call).finally(prompt?.done);
    if (answer !== "held") json(res, answer);
  }

  function takeTelemetry(agentId: string, token: string, body: unknown) {
    // Telemetry comes late: hooks and the status line may have named a newer session by then.
    const session = missingHooks.unnamedSession(agentId, parseOtlpSession(body));
    if (session && !sessions.ownSession(agentId, token, session)) {
      noteTranscript(agentId, session);
      options.onEvent({ type: "session-start", agentId, sessionId: session.session_id });
    }
    const records = parseOtlpLogs(body);
    const prices = parseOtlpPrices(body);
    const readings = parseOtlpReadings(body);
    if (records.length) {
      requestCounts.telemetryArrived(agentId);
      options.onUsage(agentId, records);
    }
    if (prices.length) options.onPrices(agentId, prices);
    if (readings.length) options.onReadings(agentId, readings);
  }

  function noteTranscript(agentId: string, { session_id, transcript_path }: Json) {
    const sessionId = wordOf(session_id);
    const file = wordOf(transcript_path);
    if (sessionId && file) options.onTranscript(agentId, sessionId, file);
  }

  const ports = await Promise.all(servers.map(listenHere));
  let given = 0;
  return {
    url: () => `http://127.0.0.1:${ports[given++ % PORTS]}/hook`,
    decide: held.decide,
    dismiss: (agentId) => held.releaseOwn(agentId)?.reportRunning(),
    hasPending: held.has,
    mayAsk: held.mayAsk,
    programStarts(...launched) {
      missingHooks.programStarts(...launched);
      requestCounts.programStarts(...launched);
    },
    close() {
      requestCounts.close();
      missingHooks.close();
      held.release();
      for (const server of servers) {
        server.close();
        server.closeAllConnections();
      }
    },
  };
}

interface HookReport {
  agentId: string;
  payload: Json;
  options: EventOptions;
  held: HeldRequests;
  turns: FollowingTurns;
  /** The report is of a prompt that waits for the running turn to end. */
  isQueued: boolean;
  /** The report is of a session in the background: its tool calls count, its turns are not the agent's. */
  inBackground: boolean;
}

interface HookCall extends HookReport {
  /** When agents' usage limits ended: the next prompt is the program's own. */
  limitEndedAt: Map<string, number>;
  req: IncomingMessage;
  res: ServerResponse;
}

function toolOf({ hook_event_name, tool_name, tool_input }: Json) {
  const isInput = tool_input && recordOf(tool_input) === tool_input;
  return { hook: textOf(hook_event_name), tool: textOf(tool_name), input: isInput ? recordOf(tool_input) : undefined };
}

/** Reports to the app what the program does. */
async function report({ agentId, payload, options, held, turns, inBackground, isQueued }: HookReport): Promise<void> {
  const { hook, tool, input } = toolOf(payload);
  if (input) options.onToolInput(agentId, JSON.stringify(input));
  const toolUseId = textOf(payload.tool_use_id);
  if ((hook === "PostToolUse" || hook === "PostToolUseFailure") && toolUseId) held.callEnded(agentId, toolUseId);
  if (!inBackground) {
    const ends = hook !== undefined && TURN_ENDS.has(hook);
    // Subagents may go on, also in the next conversation. Their requests end with the program by themselves.
    if (ends || hook === "SessionEnd") held.releaseOwn(agentId);
    const event = isQueued ? null : normalize(payload);
    const goesOn = ends && (await turns.anotherFollows(agentId)) && event?.type === "activity";
    if (event) held.report({ ...event, ...(goesOn && { activity: "thinking", detail: undefined }), agentId });
  }
  if (hook === "PreToolUse" && tool !== undefined && input) options.onToolUse(agentId, tool, input);
  if (hook === "PostToolUse" && tool !== undefined && input) {
    const file = editedFile(tool, input);
    if (file && isPlan(file, configFolderOf(payload)))
      options.onPlanWritten(agentId, changedLines(recordOf(payload.tool_response)));
  }
  if (hook === "PostToolUseFailure" && tool !== undefined && input) {
    options.onToolFailed(agentId, tool, input, errorOf(payload));
  }
  if (hook === "PostCompact" && !inBackground) options.onCompact(agentId);
}

async function takeHook(call: HookCall): Promise<Answer | "held"> {
  const { agentId, payload, options, held, limitEndedAt, inBackground } = call;
  const { hook, tool, input } = toolOf(payload);
  if (hook === "PermissionRequest" && textOf(payload.session_id) !== undefined) {
    if (input) options.onToolInput(agentId, JSON.stringify(input));
    return askPermission(call);
  }
  await report(call);

  if (hook === "PreToolUse" && tool !== undefined && input) {
    const file = editedFile(tool, input);
    const folder = textOf(payload.cwd) ?? "";
    // People may have plans written elsewhere. While the program plans, it asks them before it writes any other file.
    const isPlanning = payload.permission_mode === "plan" && file?.endsWith(".md");
    const asked = file && !isPlanning && !isOwnPlan(file, configFolderOf(payload));
    const reason = asked ? options.blockEdit(agentId, file, folder) : null;
    if (reason) return specific(hook, { permissionDecision: "deny", permissionDecisionReason: reason });
    // Where a rule of the person's says so, the program still asks.
    const isWrite = file && (tool === "Write" || tool === "Edit");
    if (isWrite && options.mayWriteUnasked(agentId, file, folder))
      return specific(hook, { permissionDecision: "allow" });
    const asks = tool === "Bash" ? textOf(input.command) : undefined;
    const command = asks && options.approvedCommand(agentId, asks, folder);
    if (command) return specific(hook, { permissionDecision: "allow", updatedInput: { ...input, command } });
  }
  if (hook === "PreToolUse") {
    const mustAsk = await mustAskPerson(call);
    held.noteCall(agentId, payload);
    if (mustAsk) return specific(hook, { permissionDecision: "ask" });
  }
  if (inBackground) return null;
  if (payload.notification_type === "quota_auto_resume_fired") limitEndedAt.set(agentId, steadyNow());
  if (hook === "UserPromptSubmit") {
    const port = call.req.socket.remotePort;
    const prompt = textOf(payload.prompt) ?? "";
    // After a while the next prompt counts as the person's: the program may send none.
    const afterLimit = steadyNow() - (limitEndedAt.get(agentId) ?? Number.NEGATIVE_INFINITY) < RESUMES_MS;
    limitEndedAt.delete(agentId);
    const isFromTimer = async () => afterLimit || wasScheduled(textOf(payload.transcript_path) ?? "", prompt);
    const fromProgram = async () =>
      port !== undefined && (await options.callerIsProgram(agentId, port)) && !(await isFromTimer());
    const reminder = await options.reminderFor(agentId, unwrapPasted(prompt), { fromProgram, isFromTimer });
    if (reminder) return specific(hook, { additionalContext: reminder });
  }
  return null;
}

/** What a tool call does that some permission modes allow and others don't. */
function doingOf({ agentId, payload, options }: HookCall): Doing[] {
  const { tool = "", input = {} } = toolOf(payload);
  const file = editedFile(tool, input);
  if (file) return isOwnPlan(file, configFolderOf(payload)) ? [] : ["edits"];
  // The program may switch to planning unasked, and then a classifier judges its commands.
  if (tool === PLAN_TOOL) return ["edits", "commands"];
  return COMMANDS.test(tool) && !options.isAllowed(agentId, tool) ? ["commands"] : [];
}

/** This may take its time: the program asks nothing before the answer. */
function mustAskPerson(call: HookCall): Promise<boolean> {
  const { agentId, payload, options } = call;
  const mode = payload.tool_name === PLAN_TOOL ? "plan" : textOf(payload.permission_mode);
  return options.mustAskPerson(agentId, doingOf(call), mode);
}

function askPermission({ agentId, payload, options, held, res, inBackground }: HookCall): Answer | "held" {
  const tool = textOf(payload.tool_name) ?? "";
  // While it plans, the program asks for each tool that may change anything, also for those allowed at its launch.
  if (payload.permission_mode === "plan" && options.isAllowed(agentId, tool)) return decided("allow");
  const menu = ownMenu(payload);
  if (menu) {
    if (!inBackground) options.onEvent({ ...menu, agentId });
    return null;
  }
  const request = held.hold(agentId, payload, (behavior) => json(res, behavior ? decided(behavior) : null));
  // The program gave up waiting, or went away.
  res.on("close", request.settle);
  request.showCard();
  return "held";
}

/** The activity of an agent whose program asks for this tool in a menu of its own; nothing for other tools. */
function ownMenu({ tool_name, session_id }: Json) {
  const tool = textOf(tool_name) ?? "";
  if (!Object.hasOwn(OWN_MENUS, tool)) return undefined;
  const does = { type: "activity", activity: "permission" } as const;
  return { ...does, sessionId: String(session_id), tool, detail: OWN_MENUS[tool] };
}

const decided = (behavior: "allow" | "deny") => specific("PermissionRequest", { decision: { behavior } });

const specific = (hookEventName: string, more: object) => ({ hookSpecificOutput: { hookEventName, ...more } });

function errorOf({ error, tool_response: response }: Json): string {
  const { stderr, error: inner } = recordOf(response);
  return textOf(error) ?? textOf(response) ?? textOf(stderr) ?? textOf(inner) ?? "";
}

function end(res: ServerResponse, status: number): void {
  if (!res.headersSent) res.writeHead(status);
  res.end();
}

function json(res: ServerResponse, value: Answer): void {
  if (res.destroyed) return;
  if (value) res.writeHead(200, { "content-type": "application/json" }).end(JSON.stringify(value));
  else end(res, 200);
}
