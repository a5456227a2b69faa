// A call's arguments, which an agent's program may send in any form.
import type { ToolRun } from "../../row";

type Input = Record<string, unknown>;

export const textOf = (input: Input, name: string): string => {
  const value = input[name];
  return typeof value === "string" ? value : "";
};

export const listOf = (input: Input, name: string): Input[] => {
  const value = input[name];
  return Array.isArray(value) ? value.filter((one): one is Input => typeof one === "object" && one !== null) : [];
};

export type CallState = "running" | "done" | "failed" | "unknown";

/** A call without a result is still going while its agent works on; else it was left behind. */
export function stateOf({ result, lost }: ToolRun, working: boolean): CallState {
  if (result) return result.isError ? "failed" : "done";
  return working && !lost ? "running" : "unknown";
}
