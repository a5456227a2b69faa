// A tool of the office, as a service writes it down.
import { type output, type ZodObject, z } from "zod";
import type { OfficeToolNames } from "../../shared/mcp/office";
import { OFFICE_SERVER } from "../../shared/mcp/tools";

/** A text, or a PNG picture in base64. */
export type ToolAnswer = string | { png: string };

export interface OfficeTool<Input extends ZodObject = ZodObject> {
  /** Its program asks the person before a call; the others are allowed from the launch on. */
  asks: boolean;
  /** What the agent reads about it. */
  description: string;
  /** Each field with its limits and what the agent reads about it; `run` gets only what fits. */
  input: Input;
  /** The agent has it at once; others its program may hide behind a search. */
  alwaysLoad?: boolean;
  /**
   * It changes nothing, so the calls of one reply run side by side, not one after another. While the program plans, a
   * permission for such a tool is asked in its terminal alone: allow it at the launch.
   */
  readOnly?: boolean;
  /**
   * What it throws is the agent's answer, too, marked as an error: a sentence that says what to do next. `left` tells
   * that the agent doesn't wait for the answer any more, `callId` which call of its conversation this is.
   */
  run(callerId: string, args: output<Input>, left?: AbortSignal, callId?: string): ToolAnswer | Promise<ToolAnswer>;
}

/** All tools of a family by their names, in the order in which agents list them. */
export type OfficeTools<Family extends keyof OfficeToolNames = keyof OfficeToolNames> = Record<
  OfficeToolNames[Family],
  OfficeTool
>;

/** Lets `run` know its arguments by the fields of `input`. */
export const tool = <Input extends ZodObject>(one: OfficeTool<Input>): OfficeTool => one as unknown as OfficeTool;

/** One that is often needed, so every agent has it at once. */
export const atHand = <Input extends ZodObject>(one: OfficeTool<Input>): OfficeTool =>
  tool({ ...one, alwaysLoad: true });

// Texts that an agent gives, with what it reads about them.
export const text = (max: number, about: string) => z.string().max(max).describe(about);
export const given = (max: number, about: string) => z.string().min(1).max(max).describe(about);

/** The name by which an agent program's list of allowed tools knows a tool of the office. */
export const allowed = (name: string): string => `mcp__${OFFICE_SERVER}__${name}`;
