// How a channel is declared: the member of `qm` that reaches it, and the function it stands for.

/** Carries a function's type without a value: `type<(id: string) => boolean>`. */
export const type = <F>(): F => undefined as F;

/** The same where all arguments are texts: whatever else a page sends, the handler gets nothing in its place. */
export const texts = <F extends (...args: string[]) => unknown>(): F => undefined as unknown as F;

/**
 * The pushes that follow a request which may have changed what several windows show: each asks again for what it has on
 * screen, whoever made the change.
 */
export type News = "code" | "library-sizes" | "pads" | "projects" | "roles" | "sites" | "tools" | "workflows";

// biome-ignore lint/suspicious/noExplicitAny: the table holds functions of every shape
type AnyFunction = (...args: any[]) => unknown;

export interface Channel<Kind extends "ask" | "tell" | "push", Member extends string, F extends AnyFunction> {
  kind: Kind;
  member: Member;
  /** What all windows are told once it is through. */
  changes?: News;
  getsTexts?: boolean;
  /** Only for the compiler. */
  fn?: F;
}

/** A request: the page waits for the answer. */
export function ask<M extends string, F extends AnyFunction>(
  member: M,
  fn: () => F,
  changes?: News,
): Channel<"ask", M, F> {
  return { kind: "ask", member, changes, getsTexts: fn === texts };
}

/** A one-way send from a page. */
export function tell<M extends string, F extends AnyFunction>(member: M, fn: () => F): Channel<"tell", M, F> {
  return { kind: "tell", member, getsTexts: fn === texts };
}

/** What the main process says to pages; the function's arguments are the push's. */
export function push<M extends string, F extends AnyFunction>(member: M, _fn: () => F): Channel<"push", M, F> {
  return { kind: "push", member };
}
