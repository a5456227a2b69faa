// A form's answer: what the agent is told, and how the person reads it afterwards.
import { isRecord } from "../../shared/clean";
import { answerText, type FormAnswer } from "../../shared/formAnswer";
import { type A2uiSurface, childrenOf, type Data, pathOf, read, resolve, segments, write } from "./surface";

/**
 * The title is missing if the form has no heading; the card and the copy then say "Form".
 */
export interface AnswerWords {
  title?: string;
  rows: { label: string; value: string }[];
}

/**
 * Of one length whatever was typed, so it doesn't tell how long the secret is.
 */
const HIDDEN = "••••••";

/**
 * An unknown button, or one without an event, gives an empty object, so callers can take it apart
 * without checks.
 */
function eventOf({ components }: A2uiSurface, buttonId: string): Data {
  const action = components.get(buttonId)?.action;
  return isRecord(action) && isRecord(action.event) ? action.event : {};
}

/**
 * The context as the form writes it, with bindings not yet resolved. It tells which path each
 * entry of an answer came from.
 */
const contextOf = (surface: A2uiSurface, buttonId: string): Data => {
  const { context } = eventOf(surface, buttonId);
  return isRecord(context) ? context : {};
};

/** What the agent is told when a button is pressed. */
export function actionText(surface: A2uiSurface, buttonId: string, data: Data, now = new Date()): string {
  // Bindings are resolved against the data at the moment of the press. A name that isn't text is
  // sent as "pressed".
  const { name } = eventOf(surface, buttonId);
  const action = {
    name: typeof name === "string" ? name : "pressed",
    surfaceId: surface.id,
    sourceComponentId: buttonId,
    timestamp: now.toISOString(),
    context: Object.fromEntries(
      Object.entries(contextOf(surface, buttonId)).map(([key, value]) => [key, resolve(value, data)]),
    ),
  };
  return answerText(action.name, JSON.stringify({ version: "v0.9", action }));
}

/** Where in the form's data an entry of the answer comes from. */
const placeOf = (context: Data, key: string): string => pathOf(context[key]) ?? `/${key}`;

/**
 * The rest of the path below outer, "" if both are the same, or undefined if it lies elsewhere.
 * Segments login, pin within login give "pin".
 */
const within = (path: string, outer: string): string | undefined => {
  const [inside, around] = [segments(path), segments(outer)];
  return around.every((each, i) => each === inside[i]) ? inside.slice(around.length).join("/") : undefined;
};

/** The answer without what was typed into fields that hide it. */
export function withoutSecrets(surface: A2uiSurface, answer: FormAnswer): FormAnswer {
  // Fields that aren't bound have no path and drop out here.
  const secrets = [...surface.components.values()].flatMap(({ component, variant, value }) =>
    component === "TextField" && variant === "obscured" ? (pathOf(value) ?? []) : [],
  );
  if (!secrets.length) return answer;
  const bound = contextOf(surface, answer.sourceComponentId);
  let { context } = answer;
  for (const key of Object.keys(context)) {
    for (const secret of secrets) {
      // An entry may be the secret itself or an object that holds it further down. In the second
      // case only the inner value is replaced, and the rest of the object stays readable.
      const inner = within(secret, placeOf(bound, key));
      // An empty secret is left alone, so a field that was left blank doesn't look filled in.
      if (inner === undefined || !read(context[key], inner)) continue;
      const value = inner ? write(context[key] as Data, inner, HIDDEN) : HIDDEN;
      context = { ...context, [key]: value };
    }
  }
  // The raw text holds the same values, so it is rebuilt with the masked context. It has to be
  // JSON.
  const said = JSON.parse(answer.raw);
  return { ...answer, context, raw: JSON.stringify({ ...said, action: { ...said.action, context } }) };
}

/** The form's data as the answer left it. */
export function answeredData(surface: A2uiSurface, { sourceComponentId, context }: FormAnswer): Data {
  // The answer's keys are names chosen by the button, not places in the form. Each value goes back
  // to the path its key was bound to, on top of the data the form came with.
  const bound = contextOf(surface, sourceComponentId);
  return Object.entries(context).reduce((data, [key, value]) => write(data, placeOf(bound, key), value), surface.data);
}

/**
 * Goes depth first, in the order of the children, and takes the first heading with text of its
 * own. A bound heading isn't a string and is passed over.
 */
function titleOf(surface: A2uiSurface, id = "root"): string | undefined {
  const component = surface.components.get(id)!;
  const { text, variant } = component;
  if (component.component === "Text" && /^h[1-5]$/.test(String(variant)) && typeof text === "string" && text)
    return text;
  for (const child of childrenOf(component)) {
    const title = titleOf(surface, child);
    if (title) return title;
  }
  return undefined;
}

/**
 * Only undefined and null become empty; 0 and false are written out, and lists and objects become
 * JSON.
 */
export const textOf = (value: unknown): string =>
  value === undefined || value === null ? "" : typeof value === "object" ? JSON.stringify(value) : String(value);

const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : [value]);

/**
 * Writes a value the way its field showed it: a tick as yes or no, a choice by its option's label.
 * A choice without a matching label, and a value without a field, appear as plain text.
 */
function words(value: unknown, { component, options }: Data): string {
  if (component === "CheckBox") return value ? "yes" : "no";
  if (component !== "ChoicePicker") return Array.isArray(value) ? value.map(textOf).join(", ") : textOf(value);
  const all = listOf(options).filter(isRecord);
  const chosen = listOf(value).map((each) => {
    const label = all.find((option) => option.value === each)?.label;
    return typeof label === "string" ? label : textOf(each);
  });
  return chosen.join(" · ");
}

export function describeAnswer(surface: A2uiSurface, buttonId: string, context: Data): AnswerWords {
  const bound = contextOf(surface, buttonId);
  // The field is the first component bound to the entry's path. Without one, or if its label isn't
  // plain text, the key is the label.
  const rows = Object.entries(context).map(([key, value]) => {
    const path = placeOf(bound, key);
    const field: Data = [...surface.components.values()].find((one) => pathOf(one.value) === path) ?? {};
    return { label: typeof field.label === "string" ? field.label : key, value: words(value, field) };
  });
  return { title: titleOf(surface), rows };
}
