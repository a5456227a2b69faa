// Cards that claim certain calls before the built-in ones.
import type { ComponentType } from "react";
import type { ToolRun } from "../../row";

type Call = Pick<ToolRun, "name" | "input">;

export interface ToolCardEntry {
  id: string;
  match(call: Call): boolean;
  Card: ComponentType<{ run: ToolRun; agentId: string; working: boolean }>;
}

const entries: ToolCardEntry[] = [];

/** A second one with the same id is ignored. */
export function registerToolCard(entry: ToolCardEntry): void {
  if (!entries.some(({ id }) => id === entry.id)) entries.push(entry);
}

export const toolCardFor = (call: Call): ToolCardEntry | undefined => entries.find((entry) => entry.match(call));
