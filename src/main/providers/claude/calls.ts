// The chat's cards read Claude Code's tool calls as they are, but for those that wake it later.
import { type Json, numberOf, textOf } from "./json";

interface ToolCall {
  name: string;
  input: Json;
}

const text = (value: unknown) => textOf(value) ?? "";

/** Without an id the whole loop is cancelled. */
const unschedule = (id = ""): ToolCall => ({ name: "Unschedule", input: id ? { id } : {} });

const OTHERS = new Map<string, (input: Json) => ToolCall>([
  [
    "ScheduleWakeup",
    ({ stop, delaySeconds, reason, prompt, noop }) => {
      if (stop === true) return unschedule();
      const when = { inSeconds: numberOf(delaySeconds) ?? 0 };
      const input = { ...when, reason: text(reason), prompt: text(prompt), ...(noop === true && { noop }) };
      return { name: "Schedule", input };
    },
  ],
  [
    "CronCreate",
    ({ cron, recurring, prompt }) => {
      const when = { cron: text(cron), repeat: recurring !== false };
      return { name: "Schedule", input: { ...when, reason: "", prompt: text(prompt) } };
    },
  ],
  ["CronDelete", ({ id }) => unschedule(text(id))],
]);

export const callForChat = (name: string, input: Json): ToolCall => OTHERS.get(name)?.(input) ?? { name, input };
