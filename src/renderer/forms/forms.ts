// What the window knows of the forms in its chats: which are answered, and what was filled in. The views come and go.
import { create } from "zustand";
import { type FormAnswer, parseFormAnswer } from "../../shared/formAnswer";
import type { ReadAlong } from "../chat/parts";
import type { AssistantRow, ChatRow } from "../chat/row";
import { fencedIn } from "../text/markdown/blocks";
import { actionText } from "./answer";
import { type A2uiSurface, type Data, isBound, parseSurface, pathOf, resolve, sliderValue, write } from "./surface";

/** The fence language of a form. */
export const LANGUAGE = "a2ui";

/** A form in the conversation. Written twice in one reply, it is still the same. */
interface Form {
  surface: A2uiSurface;
  answer?: FormAnswer;
  /** A later one has the same id: an answer would be taken for that one's. */
  replaced?: true;
}

interface Forms {
  /** By the replies that show them, and what they ask. */
  forms: ReadonlyMap<string, Form>;
  /** What each answer belongs to, by its message. */
  answered: ReadonlyMap<string, A2uiSurface>;
  /** Every form that there is stands in the conversation. */
  whole: boolean;
}

interface Draft {
  /** What was filled in, by paths. */
  values: ReadonlyMap<string, unknown>;
  /** The button whose answer is on its way. */
  sending?: string;
}

interface Known {
  chats: Readonly<Record<string, Forms>>;
  drafts: Readonly<Record<string, Draft>>;
}

export const useForms = create<Known>(() => ({ chats: {}, drafts: {} }));

const NEW: Draft = { values: new Map() };

/**
 * Names a form in its reply by what it asks: two may have the same id. In a list its text stands indented, so blanks don't
 * count.
 */
export const nameOf = (reply: string | undefined, text: string): string => `${reply} ${text.replace(/\s+/g, "")}`;

/** Rows stay the same while they say the same, and a long conversation is gone through with every event. */
const shown = new WeakMap<ChatRow, readonly (readonly [name: string, surface: A2uiSurface])[]>();
const said = new WeakMap<ChatRow, FormAnswer | false>();

function formsOf(row: AssistantRow) {
  let forms = shown.get(row);
  if (!forms) {
    const blocks = row.text.includes(LANGUAGE) ? fencedIn(row.text) : [];
    forms = blocks.flatMap(({ info, text, closed }) => {
      const surface = closed && info.split(/\s/)[0] === LANGUAGE && parseSurface(text);
      return surface ? [[nameOf(row.id, text), surface] as const] : [];
    });
    shown.set(row, forms);
  }
  return forms;
}

function answerOf(row: ChatRow & { kind: "user" }) {
  let answer = said.get(row);
  if (answer === undefined) {
    answer = parseFormAnswer(row.text) ?? false;
    said.set(row, answer);
  }
  return answer;
}

/** An answer belongs to the last form of its name before it. */
export function pairForms(rows: readonly ChatRow[]): Omit<Forms, "whole"> {
  const forms = new Map<string, Form>();
  const answered = new Map<string, A2uiSurface>();
  const last = new Map<string, Form>();
  for (const row of rows) {
    if (row.kind === "assistant") {
      for (const [name, surface] of formsOf(row)) {
        const before = last.get(surface.id);
        if (before && !before.answer) before.replaced = true;
        const form = { surface };
        forms.set(name, form);
        last.set(surface.id, form);
      }
    } else if (row.kind === "user") {
      const answer = answerOf(row);
      const form = answer && last.get(answer.surfaceId);
      if (!form) continue;
      form.answer = answer;
      answered.set(row.id, form.surface);
    }
  }
  return { forms, answered };
}

export function readForms({ agentId, rows, whole }: ReadAlong): void {
  const { forms, answered } = pairForms(rows);
  useForms.setState(({ chats }) => {
    const before = chats[agentId];
    // Most conversations have none.
    if (before?.whole === whole && !before.forms.size && !forms.size) return {};
    // The oldest rows go when a conversation grows: their answers still read as they did.
    const known = new Map([...(before?.answered ?? []), ...answered]);
    return { chats: { ...chats, [agentId]: { forms, answered: known, whole } } };
  });
}

const change = (key: string, more: Partial<Draft>) =>
  useForms.setState(({ drafts }) => ({ drafts: { ...drafts, [key]: { ...(drafts[key] ?? NEW), ...more } } }));

export const draftOf = ({ drafts }: Known, key: string): Draft => drafts[key] ?? NEW;

/** The form's data as it stands there. A slider always shows a number, so whoever leaves it there means that. */
export function filledIn({ components, data }: A2uiSurface, { values }: Draft): Data {
  let filled = data;
  for (const one of components.values()) {
    const isOpen = one.component === "Slider" && isBound(one.value) && resolve(one.value, data) === undefined;
    if (isOpen) filled = write(filled, pathOf(one.value)!, sliderValue(one, data));
  }
  return [...values].reduce((all, [path, value]) => write(all, path, value), filled);
}

export function fillIn(key: string, path: string, value: unknown): void {
  const values = new Map(draftOf(useForms.getState(), key).values);
  // The last change counts where one path lies in another.
  values.delete(path);
  change(key, { values: values.set(path, value) });
}

/** Sends the answer, once. What was filled in stays, in case the agent doesn't get it. */
export async function press(
  key: string,
  surface: A2uiSurface,
  buttonId: string,
  say: (text: string) => Promise<void>,
): Promise<void> {
  const draft = draftOf(useForms.getState(), key);
  if (draft.sending !== undefined) return;
  change(key, { sending: buttonId });
  const send = () => say(actionText(surface, buttonId, filledIn(surface, draft)));
  // Another window may be sending it. Why it failed is said by the chat.
  await navigator.locks.request(`form ${key}`, { ifAvailable: true }, (free) => free && send()).catch(() => {});
  change(key, { sending: undefined });
}
