// What the window remembers, in the page's local storage. A storage that refuses reads as empty and forgets.
import { recordIn } from "../../shared/clean";

export function recall(key: string): string | null {
  try {
    return localStorage.getItem(key);
  } catch {
    return null;
  }
}

export function keep(key: string, value: string): void {
  try {
    localStorage.setItem(key, value);
  } catch {
    // The choice holds until the window closes.
  }
}

export function drop(key: string): void {
  try {
    localStorage.removeItem(key);
  } catch {
    // It held nothing, either.
  }
}

/** An object kept as JSON; anything else, or text that isn't JSON, reads as empty. */
export const recallSlots = <T>(key: string) => recordIn(recall(key) ?? "") as Record<string, T>;

/** Changes one slot of a kept object. Other windows write the same object, so it is read afresh, never written from memory. */
export function keepSlot<T>(key: string, slot: string, value: T): void {
  keep(key, JSON.stringify({ ...recallSlots<T>(key), [slot]: value }));
}
