// The answer to a form that an agent showed, as the agent gets it: a message of the person's.
import { isRecord, recordIn } from "./clean";

export interface FormAnswer {
  /** What the pressed button stands for. */
  name: string;
  surfaceId: string;
  /** The pressed button. */
  sourceComponentId: string;
  context: Record<string, unknown>;
  /** What follows the words, as it stood. */
  raw: string;
}

const FORM = /^A2UI action "[^"]*" \(the answer to the form you showed\): (\{.*\})$/s;

export const answerText = (name: string, json: string): string =>
  `A2UI action "${name}" (the answer to the form you showed): ${json}`;

export function parseFormAnswer(text: string): FormAnswer | undefined {
  const raw = FORM.exec(text.trim())?.[1];
  if (!raw) return undefined;
  const { action } = recordIn(raw);
  const { name, surfaceId, sourceComponentId, context } = isRecord(action) ? action : {};
  if (typeof name !== "string" || typeof surfaceId !== "string" || typeof sourceComponentId !== "string")
    return undefined;
  return { name, surfaceId, sourceComponentId, context: isRecord(context) ? context : {}, raw };
}
