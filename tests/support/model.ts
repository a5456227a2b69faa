// A stand-in for the model behind Claude Code, on loopback: it answers the Messages API, so the real program runs
// without an account. The person's own message says what the model does, a line each:
//
//   say TEXT           a piece of text; RESULT in it stands for what the tools before it answered
//   call NAME {json}   a tool call, such as: call Bash {"command":"ls","description":"List files"}
//   wait 3000          nothing comes before that many ms have passed
//   slow 50            the text comes word by word, that many ms apart
//   fail 400 TEXT      the request is refused with that status
//   limit 60           a login's allowance for five hours is used up, and full again that many seconds later; with "week"
//                      behind it that for seven days
//   then               what follows is done after the tool results of what stands before
//
// PLANFILE stands for the plan file that the program names in plan mode. Any other message gets a short text.
import http from "node:http";
import type { AddressInfo } from "node:net";

interface Block {
  type: string;
  text?: string;
  content?: string | Block[];
  source?: { data: string };
}

interface Message {
  role: "user" | "assistant" | "system";
  content: string | Block[];
}

/** What the program asked of the model. */
export interface ModelRequest {
  /** The person's newest message, without the program's own notes. */
  prompt: string;
  /** What the tools answered since the model last spoke. */
  results: string;
  /** The pictures among those, in Base64. */
  pictures: string[];
  /** How often the model has answered since the person spoke. */
  answers: number;
  /** The whole request, for what a test looks for in it. */
  body: string;
}

export interface Model {
  url: string;
  /** The requests of conversations, oldest first; the program's own side questions (a title) are left out. */
  requests: ModelRequest[];
  /** How many it answered, those questions included. */
  answered(): number;
  /** Its answers carry an id, which some gateways take away. */
  named: boolean;
  close(): Promise<void>;
}

type Output = { type: "text"; text: string } | { type: "tool_use"; id: string; name: string; input: unknown };

const pause = (ms: number) => new Promise((done) => setTimeout(done, ms));
const blocksOf = (message: Message): Block[] =>
  typeof message.content === "string" ? [{ type: "text", text: message.content }] : message.content;

function spokenIn(message: Message): string {
  const blocks = blocksOf(message);
  const own = blocks.slice(blocks.findLastIndex((block) => block.type === "tool_result") + 1);
  return own
    .flatMap((block) => block.text ?? [])
    .filter((text) => text && !text.startsWith("<system-reminder>"))
    .join("\n");
}

function resultsIn(message: Message): string {
  const texts = (content: Block["content"]): string[] =>
    typeof content === "string" ? [content] : (content ?? []).flatMap((block) => block.text ?? []);
  return blocksOf(message)
    .filter((block) => block.type === "tool_result")
    .flatMap((block) => texts(block.content))
    .join("\n");
}

const picturesIn = (message: Message): string[] =>
  blocksOf(message).flatMap(({ content }) =>
    Array.isArray(content) ? content.flatMap(({ source }) => source?.data ?? []) : [],
  );

/** The person's newest message, and how often the model has answered since. */
function lastPrompt(messages: Message[]): { prompt: string; answers: number } {
  const at = messages.findLastIndex((message) => message.role === "user" && spokenIn(message));
  if (at < 0) return { prompt: "", answers: 0 };
  const answers = messages.slice(at).filter((message) => message.role === "assistant").length;
  return { prompt: spokenIn(messages[at]!), answers };
}

function outputOf(step: string, results: string, id: number): Output[] {
  return step.split("\n").flatMap((line, index): Output[] => {
    const [, word, rest = ""] = line.match(/^(say|call) (.*)$/) ?? [];
    if (word === "say") return [{ type: "text", text: rest.replaceAll("RESULT", results) }];
    if (word !== "call") return [];
    const [name = ""] = rest.split(" ", 1);
    return [{ type: "tool_use", id: `toolu_${id}_${index}`, name, input: JSON.parse(rest.slice(name.length)) }];
  });
}

/** The headers with which the service refuses a request of a login whose allowance is used up. */
function usedUp(seconds: string, window: string): [name: string, value: string | number][] {
  const reset = Math.ceil(Date.now() / 1_000) + Number(seconds);
  const [claim, short] = window === "week" ? ["seven_day", "7d"] : ["five_hour", "5h"];
  const its = { status: "rejected", reset, utilization: 1 };
  const named = Object.entries(its).map(([name, value]) => [`${short}-${name}`, value] as const);
  const told = [...Object.entries({ status: "rejected", reset, "representative-claim": claim }), ...named];
  return told.map(([name, value]) => [`anthropic-ratelimit-unified-${name}`, value]);
}

function* events(message: object, output: Output[], stopReason: string) {
  yield { type: "message_start", message };
  for (const [index, block] of output.entries()) {
    const tool = block.type === "tool_use";
    yield {
      type: "content_block_start",
      index,
      content_block: tool ? { ...block, input: {} } : { ...block, text: "" },
    };
    if (tool) {
      const delta = { type: "input_json_delta", partial_json: JSON.stringify(block.input) };
      yield { type: "content_block_delta", index, delta };
    } else {
      for (const text of block.text.match(/\S+\s*|^\s+/g) ?? [])
        yield { type: "content_block_delta", index, delta: { type: "text_delta", text } };
    }
    yield { type: "content_block_stop", index };
  }
  yield {
    type: "message_delta",
    delta: { stop_reason: stopReason, stop_sequence: null },
    usage: { output_tokens: 40 },
  };
  yield { type: "message_stop" };
}

/**
 * `aside` answers what is asked without tools, such as the app's own questions; `think` gives the lines of the next step
 * where the message holds none, by what the tools answered.
 */
export async function startModel(
  aside?: (question: string) => string | undefined | Promise<string | undefined>,
  think?: (request: ModelRequest) => string | undefined | Promise<string | undefined>,
): Promise<Model> {
  const requests: ModelRequest[] = [];
  let count = 0;

  const server = http.createServer(async (req, res) => {
    const chunks: Buffer[] = [];
    for await (const chunk of req) chunks.push(chunk as Buffer);
    const body = Buffer.concat(chunks).toString("utf8");
    const json = (value: unknown, status = 200) =>
      res.writeHead(status, { "content-type": "application/json" }).end(JSON.stringify(value));
    if (!req.url?.startsWith("/v1/messages")) return json({}, 404);
    if (req.url.includes("count_tokens")) return json({ input_tokens: 10 });

    const ask = JSON.parse(body) as { model: string; stream?: boolean; tools?: unknown[]; messages: Message[] };
    const id = ++count;
    if (model.named) res.setHeader("request-id", `req_${id}`);
    const planFile = body.match(/\/[^\s"\\]+\/plans\/[^\s"\\]+\.md/)?.[0] ?? "PLANFILE";
    // Without tools it is one of the program's own side questions, such as a title for the conversation.
    const last = ask.messages.at(-1);
    // It guesses what the person says next, which it then shows in its empty box.
    const guesses = last !== undefined && spokenIn(last).startsWith("[SUGGESTION MODE");
    const talk = Boolean(ask.tools?.length) && !guesses;
    const { prompt, answers } = talk ? lastPrompt(ask.messages) : { prompt: "", answers: 0 };
    // A note of the program's own may stand behind them.
    const newest = ask.messages.findLast(({ role }) => role === "user")!;
    const results = resultsIn(newest);
    const request = { prompt, results, pictures: picturesIn(newest), answers, body };
    if (talk) requests.push(request);

    const thought = talk ? await think?.(request) : undefined;
    const step = thought ?? prompt.replaceAll("PLANFILE", planFile).split(/^then$/m)[answers] ?? "";
    const word = (name: string) => step.match(new RegExp(`^${name} (\\d+) ?(.*)$`, "m"));
    await pause(Number(word("wait")?.[1] ?? 0));
    const failure = word("fail");
    if (failure) return json({ type: "error", error: { type: "api_error", message: failure[2] } }, Number(failure[1]));

    const limit = word("limit");
    if (limit) {
      for (const [name, value] of usedUp(limit[1]!, limit[2]!)) res.setHeader(name, value);
      return json({ type: "error", error: { type: "rate_limit_error", message: "Used up." } }, 429);
    }

    const output = outputOf(step, results, id);
    if (guesses) output.push({ type: "text", text: "run the tests" });
    const said = talk || guesses ? undefined : await aside?.(lastPrompt(ask.messages).prompt);
    if (said) output.push({ type: "text", text: said });
    if (!output.length) {
      output.push({ type: "text", text: answers ? "Done." : `Answer ${id} from the stand-in model.` });
    }
    const stopReason = output.some((block) => block.type === "tool_use") ? "tool_use" : "end_turn";
    const message = {
      id: `msg_${id}`,
      type: "message",
      role: "assistant",
      model: ask.model,
      content: [],
      stop_reason: null,
      stop_sequence: null,
      usage: { input_tokens: 1200, output_tokens: 1, cache_read_input_tokens: 0, cache_creation_input_tokens: 0 },
    };
    if (!ask.stream) return json({ ...message, content: output, stop_reason: stopReason });
    const gap = Number(word("slow")?.[1] ?? 0);
    res.writeHead(200, { "content-type": "text/event-stream" });
    for (const event of events(message, output, stopReason)) {
      if (res.destroyed) return;
      res.write(`event: ${event.type}\ndata: ${JSON.stringify(event)}\n\n`);
      if (gap && event.type === "content_block_delta") await pause(gap);
    }
    return res.end();
  });

  await new Promise<void>((done) => server.listen(0, "127.0.0.1", done));
  const model: Model = {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    requests,
    answered: () => count,
    named: true,
    close: () =>
      new Promise((done) => {
        server.close(() => done());
        server.closeAllConnections();
      }),
  };
  return model;
}
