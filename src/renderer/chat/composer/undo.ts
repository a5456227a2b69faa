// The message box's own undo: it also covers what the box itself writes, such as completions and recalled messages.

interface Typed {
  text: string;
  caret: number;
}

/** "type" for typing; everything else is a step of its own. */
export type EditKind = "type" | "paste" | "edit";

const GROUP_MS = 1000;

export class UndoStack<T extends Typed> {
  private past: T[] = [];
  private future: T[] = [];
  /** When the last change was typed; long ago after any other. */
  private typedAt = Number.NEGATIVE_INFINITY;

  constructor(
    private cur: T,
    private readonly max = 200,
  ) {}

  record(next: T, kind: EditKind, now: number): void {
    if (next.text === this.cur.text) return;
    const sameBurst = kind === "type" && now - this.typedAt < GROUP_MS;
    if (!sameBurst) this.past = [...this.past, this.cur].slice(-this.max);
    this.future = [];
    this.typedAt = kind === "type" ? now : Number.NEGATIVE_INFINITY;
    this.cur = next;
  }

  undo(): T | undefined {
    return this.step(this.past, this.future);
  }

  redo(): T | undefined {
    return this.step(this.future, this.past);
  }

  reset(to: T): void {
    Object.assign(this, { past: [], future: [], typedAt: Number.NEGATIVE_INFINITY, cur: to });
  }

  private step(from: T[], to: T[]): T | undefined {
    const next = from.pop();
    if (!next) return undefined;
    to.push(this.cur);
    this.typedAt = Number.NEGATIVE_INFINITY;
    this.cur = next;
    return next;
  }
}
