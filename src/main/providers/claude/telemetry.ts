// The program's telemetry logs. Only counts, names of models and tools, and the program's own ids are taken: who the
// person is, what was asked and what a tool was given are never read.

import type { RequestPrice, RequestRecord } from "../provider";
import type { Reading } from "../readings";
import { type Json, recordOf, textOf, wordOf } from "./json";

const listOf = (value: unknown): Json[] => (Array.isArray(value) ? value.map(recordOf) : []);

/** One log record: its attributes by name. */
interface Log {
  text(name: string): string | undefined;
  count(name: string): number | undefined;
  at: number;
}

function logsOf(body: unknown): Log[] {
  return listOf(recordOf(body).resourceLogs)
    .flatMap((resource) => listOf(resource.scopeLogs))
    .flatMap((scope) => listOf(scope.logRecords))
    .map((record) => {
      const values = new Map(listOf(record.attributes).map(({ key, value }) => [key, recordOf(value)]));
      const text = (name: string) => textOf(values.get(name)?.stringValue) ?? boolText(values.get(name)?.boolValue);
      const at = Date.parse(text("event.timestamp") ?? "");
      return {
        text,
        count(name) {
          const { intValue, doubleValue, stringValue } = values.get(name) ?? {};
          const value = intValue ?? doubleValue ?? stringValue;
          const number = value === undefined || value === "" ? Number.NaN : Number(value);
          return Number.isFinite(number) && number >= 0 ? number : undefined;
        },
        at: Number.isNaN(at) ? Date.now() : at,
      };
    });
}

const boolText = (value: unknown) => (typeof value === "boolean" ? String(value) : undefined);

/** Only the figures that are there. */
function figures(log: Log, names: Record<string, string>): Record<string, number> {
  const found = Object.entries(names).flatMap(([name, attribute]) => {
    const value = log.count(attribute);
    return value === undefined ? [] : [[name, value] as const];
  });
  return Object.fromEntries(found);
}

const modelOf = (log: Log) => wordOf(log.text("model")) ?? "unknown";

export function parseOtlpLogs(body: unknown): RequestRecord[] {
  return logsOf(body).flatMap((log) => {
    const id = log.text("request_id");
    const input = log.count("input_tokens");
    const output = log.count("output_tokens");
    // Without an id it could be counted twice.
    if (log.text("event.name") !== "api_request" || !id || input === undefined || output === undefined) return [];
    const cached = figures(log, { cacheRead: "cache_read_tokens", cacheWrite: "cache_creation_tokens" });
    return [{ id, at: log.at, model: modelOf(log), input, output, ...cached }];
  });
}

/** Behind some gateways requests have no ids. Each program numbers what it tells, and a report that it repeats stays the same. */
export function parseOtlpPrices(body: unknown): RequestPrice[] {
  return logsOf(body).flatMap((log) => {
    const usd = log.count("cost_usd");
    const conversation = log.text("session.id");
    const time = log.text("event.timestamp");
    if (log.text("event.name") !== "api_request" || usd === undefined || !conversation || !time) return [];
    const id = `${conversation} ${time} ${log.count("event.sequence")}`;
    return [{ id, at: log.at, model: modelOf(log), usd, conversation }];
  });
}

/** The session that the newest of them is of. */
export const parseOtlpSession = (body: unknown): string | undefined =>
  wordOf(
    logsOf(body)
      .findLast((log) => log.text("session.id"))
      ?.text("session.id"),
  );

const REQUEST_FIGURES = {
  input: "input_tokens",
  output: "output_tokens",
  cacheRead: "cache_read_tokens",
  cacheWrite: "cache_creation_tokens",
  costUsd: "cost_usd",
  durationMs: "duration_ms",
  firstTokenMs: "ttft_ms",
};

export function parseOtlpReadings(body: unknown): Reading[] {
  return logsOf(body).flatMap((log): Reading[] => {
    const turn = wordOf(log.text("prompt.id"));
    const common = { at: log.at, ...(turn && { turn }) };
    const name = log.text("event.name");
    if (name === "api_request") return [{ kind: "request", ...common, v: figures(log, REQUEST_FIGURES) }];
    const tool = log.text("tool_name");
    const success = log.text("success");
    if (name !== "tool_result" || !tool || (success !== "true" && success !== "false")) return [];
    const v = { ...figures(log, { durationMs: "duration_ms" }), failed: success === "true" ? 0 : 1 };
    return [{ kind: "tool", ...common, tool, v }];
  });
}
