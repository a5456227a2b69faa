// The office's tools, spoken in the Model Context Protocol: each request gets a server object of its own, made of what
// its caller may use now.

import type { IncomingMessage, ServerResponse } from "node:http";
import { McpServer } from "@modelcontextprotocol/sdk/server/mcp.js";
import { StreamableHTTPServerTransport } from "@modelcontextprotocol/sdk/server/streamableHttp.js";
import type { CallToolResult } from "@modelcontextprotocol/sdk/types.js";
import { AjvJsonSchemaValidator } from "@modelcontextprotocol/sdk/validation/ajv";
import { reasonOf } from "../../shared/failure";
import { OFFICE_SERVER } from "../../shared/mcp/tools";
import { aboutApp } from "../app/home";
import type { ToolsFor } from "./options";
import type { OfficeTool, ToolAnswer } from "./tool";

const VERSION = aboutApp().version;
/** It takes longer to make than all the rest of a server object. */
const VALIDATOR = new AjvJsonSchemaValidator();

/** Answers a request that an agent's program makes for these tools. */
export async function answerMcp(
  tools: ToolsFor,
  req: IncomingMessage,
  res: ServerResponse,
  callerId: string,
  body: unknown,
): Promise<void> {
  const server = new McpServer({ name: OFFICE_SERVER, version: VERSION }, { jsonSchemaValidator: VALIDATOR });
  for (const [name, tool] of Object.entries(tools(callerId))) register(server, callerId, name, tool);
  const transport = new StreamableHTTPServerTransport({ sessionIdGenerator: undefined, enableJsonResponse: true });
  res.on("close", () => {
    void transport.close();
    void server.close();
  });
  await server.connect(transport);
  await transport.handleRequest(req, res, body);
}

/** Where an agent's program says which call of its conversation it makes. */
const CALL_ID = "claudecode/toolUseId";

function register(server: McpServer, callerId: string, name: string, tool: OfficeTool): void {
  const { description, input, alwaysLoad, readOnly } = tool;
  const marks = {
    ...(alwaysLoad && { _meta: { "anthropic/alwaysLoad": true } }),
    ...(readOnly && { annotations: { readOnlyHint: true } }),
  };
  const answer = async (
    args: Record<string, unknown>,
    { signal, _meta: about }: { signal: AbortSignal; _meta?: Record<string, unknown> },
  ): Promise<CallToolResult> => {
    try {
      const callId = about?.[CALL_ID];
      const said = await tool.run(callerId, args, signal, typeof callId === "string" ? callId : undefined);
      return { content: [contentOf(said)] };
    } catch (error) {
      return { isError: true, content: [{ type: "text", text: reasonOf(error) }] };
    }
  };
  server.registerTool(name, { description, inputSchema: input, ...marks }, answer);
}

const contentOf = (answer: ToolAnswer): CallToolResult["content"][number] =>
  typeof answer === "string"
    ? { type: "text", text: answer }
    : { type: "image", data: answer.png, mimeType: "image/png" };
