// The page's side of the table: `qm`, one method a channel.
import { wrapFailure } from "./errors";
import {
  type Answer,
  type Args,
  type AskChannel,
  type PushChannel,
  type Table,
  type TellChannel,
  table,
} from "./table";

/** What carries `qm`: the desktop layer's connection to the main process. */
export interface Line {
  /** Fails with an error whose message is the refusal's sentence. */
  ask(channel: string, args: unknown[]): Promise<unknown>;
  tell(channel: string, args: unknown[]): void;
  hear(channel: string, listener: (...args: never[]) => void): () => void;
  /** The place on disk of a file that was dropped or chosen; empty when it has none. */
  pathOf(file: File): Promise<string>;
}

type Member<C extends keyof Table> = Table[C]["member"];
type Group = Member<keyof Table> extends infer M ? (M extends `${infer G}.${string}` ? G : never) : never;

type Method<C extends keyof Table> = C extends AskChannel
  ? (...args: Args<C>) => Promise<Answer<C>>
  : C extends TellChannel
    ? (...args: Args<C>) => void
    : C extends PushChannel
      ? (listener: (...args: Args<C>) => void) => () => void
      : never;

type Flat = { [C in keyof Table as Member<C> extends `${string}.${string}` ? never : Member<C>]: Method<C> };
type Grouped = {
  [G in Group]: { [C in keyof Table as Member<C> extends `${G}.${infer Name}` ? Name : never]: Method<C> };
};

export type Qm = Omit<Flat, "saveAttachment"> &
  Grouped & {
    saveAttachment(
      id: string,
      name: string,
      bytes: ArrayBuffer,
      mime?: string,
      instead?: string,
      of?: string,
    ): Promise<string>;
    pathOf(file: File): Promise<string>;
  };

const ask = (line: Line, channel: string, args: unknown[]) =>
  line.ask(channel, args).catch((error: Error) => {
    throw wrapFailure(channel, error.message);
  });

/** For a developer at the page's console. */
export const makeQmDebug = (line: Line) => ({ screen: (id: string) => ask(line, "debug:screen", [id]) });

export function makeQm(line: Line): Qm {
  const qm: Record<string, unknown> = { pathOf: (file: File) => line.pathOf(file) };
  for (const [channel, { kind, member }] of Object.entries(table)) {
    const [name, group] = member.split(".").reverse() as [string, string?];
    let home = qm;
    if (group) {
      qm[group] ??= {};
      home = qm[group] as Record<string, unknown>;
    }
    if (kind === "ask") home[name] = (...args: unknown[]) => ask(line, channel, args);
    else if (kind === "tell") home[name] = (...args: unknown[]) => line.tell(channel, args);
    else home[name] = (listener: (...args: never[]) => void) => line.hear(channel, listener);
  }
  const attach = qm.saveAttachment as (...args: unknown[]) => Promise<string>;
  qm.saveAttachment = (id: string, name: string, bytes: ArrayBuffer, ...more: unknown[]) =>
    attach(id, name, new Uint8Array(bytes), ...more);
  return qm as unknown as Qm;
}
