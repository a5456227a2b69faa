// Short messages over the whole window; any code of the page can raise one.
import { create } from "zustand";
import { errText } from "../../bridge/errors";

type Tone = "bad" | "ok";

export interface Toast {
  id: number;
  text: string;
  tone: Tone;
}

/** How long a toast stays while the pointer is not on it. */
export const SECONDS: Record<Tone, number> = { bad: 8, ok: 4 };
const MOST = 4;

export const useToasts = create<{ toasts: Toast[]; next: number }>(() => ({ toasts: [], next: 1 }));

/** Shows a message: mostly a failed request's error, whose sentence the person reads. */
export function toast(what: unknown, tone: Tone = "bad"): void {
  const text = errText(what);
  useToasts.setState(({ toasts, next }) =>
    toasts.some((one) => one.text === text && one.tone === tone)
      ? {}
      : { toasts: [...toasts, { id: next, text, tone }].slice(-MOST), next: next + 1 },
  );
}

export function dismissToast(id: number): void {
  useToasts.setState(({ toasts }) => ({ toasts: toasts.filter((one) => one.id !== id) }));
}

/** Runs an action; a failure is told as a toast and goes no further. */
export async function run(action: () => unknown): Promise<void> {
  try {
    await action();
  } catch (error) {
    toast(error);
  }
}
