// Which dialogs and boxes are open. Nothing here outlives a reload.
import { create } from "zustand";

interface Dialogs {
  hiring: boolean;
  palette: boolean;
  shortcuts: boolean;
  /** The setup was asked for again, beginning with a program. */
  setupAgain: boolean;
  setupFor?: string;
  /** The agent whose need shows in the box over the window. */
  dialogFor?: string;
  /** The agent whose name, whose group is being typed. */
  renaming?: string;
  grouping?: string;
  /** An agent that was not removed because of changes nobody committed. */
  dirty?: { id: string; status: string };
}

const closed = (): Dialogs => ({
  hiring: false,
  palette: false,
  shortcuts: false,
  setupAgain: false,
  setupFor: undefined,
  dialogFor: undefined,
  renaming: undefined,
  grouping: undefined,
  dirty: undefined,
});

export const useDialogs = create<Dialogs>(closed);

export function open(change: Partial<Dialogs>): void {
  useDialogs.setState(change);
}

export function close(...names: (keyof Dialogs)[]): void {
  const all = closed();
  useDialogs.setState(Object.fromEntries(names.map((name) => [name, all[name]])));
}

export function closeAll(): void {
  useDialogs.setState(closed());
}
