// The answer to a form that an agent showed, as the agent gets it: a message of the person's.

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

export const isObject = (value: unknown): value is Record<string, unknown> =>
  typeof value === "object" && value !== null && !Array.isArray(value);

export const answerText = (name: string, json: string): string =>
  `A2UI action "${name}" (the answer to the form you showed): ${json}`;

export function parseFormAnswer(text: string): FormAnswer | undefined {
  const raw = FORM.exec(text.trim())?.[1];
  if (!raw) return undefined;
  try {
    const { action } = JSON.parse(raw);
    const { name, surfaceId, sourceComponentId, context } = action;
    if ([name, surfaceId, sourceComponentId].some((each) => typeof each !== "string")) return undefined;
    return { name, surfaceId, sourceComponentId, context: isObject(context) ? context : {}, raw };
  } catch {
    return undefined;
  }
}
