import { type ChangeEvent, useContext, useRef, useState } from "react";
import { clipped } from "../../../shared/words";
import { useTodos } from "../../state/todos";
import { AskContext } from "../../ui/AskContext";
import { keepWriting, recallWriting } from "../../ui/writing";
import { useWhenGone } from "../useWhenGone";

interface DraftProps {
  /** The task's number. */
  id: string;
  /** What the board says, as the field shows it. */
  text: string;
  /** "title", "notes" */
  name: string;
  /** Who changed the task last. */
  by: string;
  /** An emptied one isn't saved. */
  needed?: boolean;
  /** Whether the board took it. */
  onSave(text: string): Promise<boolean>;
}

interface Typed {
  text: string;
  /** What the board said when it was typed. */
  over: string;
  /** It is on its way to the board, and shows until the board has it. */
  sent?: boolean;
}

/** What is written of a task is kept under that name. */
export const useWritingKey = (id: string, name: string): string =>
  useTodos(({ folder }) => `qm.task.${name}.${id} ${folder}`);

const isSame = (one: string, other: string) => one.trim() === other.trim();

/**
 * A text of the task's in a field. It follows the board until the person types; what was typed is saved when they leave the
 * field, or when the field goes. Where somebody else changed the text meanwhile, the person decides.
 */
export function useDraft(props: DraftProps) {
  const { text } = props;
  const ask = useContext(AskContext);
  const key = useWritingKey(props.id, props.name);
  const [typed, setTyped] = useState(() => {
    const left = recallWriting<Typed>(key);
    return left && isSame(left.text, text) ? undefined : left;
  });
  if (typed?.sent && typed.over !== text) setTyped(undefined);
  const latest = useRef({ ...props, typed });
  latest.current = { ...props, typed };

  const set = (next?: Typed, kept = next) => {
    keepWriting(key, kept?.sent ? undefined : kept);
    latest.current.typed = next;
    setTyped(next);
  };
  const save = async () => {
    const { text, typed, name, by, needed, onSave } = latest.current;
    if (!typed || typed.sent) return;
    if (isSame(typed.text, text) || (needed && !typed.text.trim())) return set();
    const sent = { text: typed.text, over: text, sent: true };
    const isNews = !isSame(typed.over, text);
    // Its window may go before the person has answered.
    if (isNews) set(sent, typed);
    const mine =
      !isNews ||
      (await ask({
        title: `Save your ${name} over the new one?`,
        body:
          `${by === "you" ? "You changed it elsewhere" : `${by} changed it`} while you typed. It now reads “${clipped(text, 300)}”, ` +
          `yours “${clipped(typed.text, 300)}”. Cancel keeps the new one.`,
        confirm: "Save mine",
      }));
    if (!mine) return set();
    // The board hears of it before what is kept goes: the window may go in between.
    const saving = onSave(typed.text);
    if (isNews) keepWriting(key, undefined);
    else set(sent);
    if (!(await saving) && latest.current.typed === sent) set({ ...typed, over: text });
  };
  useWhenGone(() => void save());

  const onChange = ({ target }: ChangeEvent<HTMLInputElement | HTMLTextAreaElement>) =>
    set({ text: target.value, over: typed ? (typed.sent ? typed.text : typed.over) : text });
  return { value: typed?.text ?? text, onChange, onBlur: () => void save() };
}
