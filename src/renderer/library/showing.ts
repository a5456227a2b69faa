// What the library window shows, and what is being written in it.
import { useCallback, useContext } from "react";
import { create } from "zustand";
import type { ItemKind, ItemWords, ListedItem } from "../../shared/library/items";
import { AskContext } from "../ui/AskContext";
import { keepWriting, recallWriting } from "../ui/writing";

/** An item being written; one that exists has an id. */
export interface ItemDraft extends ItemWords {
  id?: string;
  kind: ItemKind;
  /** How it read when it was opened. */
  opened?: ItemWords;
}

export type ShelfView = "use" | "rest" | "all" | "others";

interface Showing {
  section: string;
  /** What the section about use tells of. */
  usage: string;
  find: string;
  /** What the person chose to see of the shelf. */
  view?: ShelfView;
  /** An item's id, or the folder of a found skill. */
  open?: string;
  draft?: ItemDraft;
  /** Many skills at once. */
  bulk?: "add" | "remove";
  installing: boolean;
  /** The playbook of all projects, though one is open. */
  everywhere: boolean;
  /** The words of the playbook are explained. */
  help: boolean;
  /** The rule that is to take the keyboard. */
  point?: string;
  /** The program whose opening text is shown. */
  program?: string;
  /** Asked before an item leaves the library, beside the button that was pressed. */
  removing?: { id: string; at: DOMRect };
  /** Asked before a copy goes that differs from its original. */
  differs?: { id: string; dir: string; files: string[]; at: DOMRect };
}

const AT_FIRST: Showing = {
  section: "skills",
  usage: "skills",
  find: "",
  installing: false,
  everywhere: false,
  help: false,
};

const DRAFT = "qm.library.draft";

export const useShowing = create<Showing>(() => ({ ...AT_FIRST, draft: recallWriting<ItemDraft>(DRAFT) }));

export function show(change: Partial<Showing>): void {
  useShowing.setState(change);
  if ("draft" in change) keepWriting(DRAFT, change.draft && wasTyped(change.draft) ? change.draft : undefined);
}

const wasTyped = ({ name, description, body, opened }: ItemDraft): boolean =>
  name !== (opened?.name ?? "") || description !== (opened?.description ?? "") || body !== (opened?.body ?? "");

/** For the next opening. Words that nobody dropped are still there, whatever closed the window over them. */
export function showAfresh(): void {
  const { draft, section, open } = useShowing.getState();
  const kept = draft && wasTyped(draft) ? { draft, section, open } : {};
  useShowing.setState({ ...AT_FIRST, ...kept }, true);
}

/** Closes what is read; what was written stays until somebody drops it. */
export function closeItem(): void {
  const { draft } = useShowing.getState();
  show({ open: undefined, draft: draft && wasTyped(draft) ? draft : undefined });
}

/** Lets the draft go, but asks once something was typed; whether it went. */
export function useLeaveDraft(): () => Promise<boolean> {
  const ask = useContext(AskContext);
  return useCallback(async () => {
    const { draft } = useShowing.getState();
    if (draft && wasTyped(draft)) {
      const name = draft.name.trim() || `The new ${draft.kind}`;
      const question = {
        title: "Drop what you wrote?",
        body: `${name} is not saved.`,
        confirm: "Drop it",
        danger: true,
      };
      if (!(await ask(question))) return false;
    }
    show({ draft: undefined });
    return true;
  }, [ask]);
}

/** Opens something to read, from wherever it is named. */
export function useOpenItem(): (key: string | undefined, further?: Partial<Showing>) => Promise<void> {
  const leave = useLeaveDraft();
  return useCallback(
    async (key, further) => {
      if (await leave()) show({ open: key, ...further });
    },
    [leave],
  );
}

export const draftOf = ({ id, kind, name, description, body }: ListedItem): ItemDraft => {
  const words = { name, description, body };
  return { id, kind, ...words, opened: words };
};
