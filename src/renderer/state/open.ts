// What is open over the window and in it, the innermost last. Nothing of it outlives a reload.
import { create } from "zustand";
import type { Losses } from "../../shared/agents";

/**
 * Everything that can be open, by its name, with its data. A folder adds what it draws:
 * `declare module "../state/open" { interface Openable { board: { task?: string } } }`
 */
export interface Openable {
  /** The setup, asked for again; it begins with this program. */
  setup: { program?: string };
  /** What an agent waits for, in a box over the window. */
  answer: { agentId: string };
  /** The box for an agent's name, and the one for its group. */
  rename: { agentId: string };
  regroup: { agentId: string };
  /** Whether an agent's remote control is to go on or off. */
  remote: { agentId: string; on: boolean };
  /** The code by which a phone finds an agent. */
  phone: { agentId: string };
  /** The selected agent's profile card; each opening has its own number. */
  card: { n: number };
  /** An agent that was not removed because of changes nobody committed; `ran` before its program was ended for that. */
  dirty: { agentId: string; losses: Losses; ran: boolean };
}

export type OpenName = keyof Openable;

type Opened = { [Name in OpenName]: { name: Name; data: Openable[Name] } }[OpenName];

const useOpened = create<{ all: readonly Opened[] }>(() => ({ all: [] }));

const without = (all: readonly Opened[], names: readonly OpenName[]) => all.filter(({ name }) => !names.includes(name));

/** What is opened by its name alone. */
export type PlainName = {
  [Name in OpenName]: Partial<Openable[Name]> extends Openable[Name] ? Name : never;
}[OpenName];

type Data<Name extends OpenName> = Name extends PlainName ? [data?: Openable[Name]] : [data: Openable[Name]];

/** Opens it; what is open already comes to the front and is given the new data. */
export function open<Name extends OpenName>(name: Name, ...[data]: Data<Name>): void {
  const opened = { name, data: data ?? {} } as Opened;
  useOpened.setState(({ all }) => ({ all: [...without(all, [name]), opened] }));
}

export function close(...names: OpenName[]): void {
  useOpened.setState(({ all }) => ({ all: without(all, names) }));
}

export function closeAll(): void {
  useOpened.setState({ all: [] });
}

function find<Name extends OpenName>(all: readonly Opened[], name: Name): Openable[Name] | undefined {
  return all.find((opened) => opened.name === name)?.data as Openable[Name] | undefined;
}

/** Its data; undefined while it is closed. */
export const openNow = <Name extends OpenName>(name: Name) => find(useOpened.getState().all, name);
export const useOpen = <Name extends OpenName>(name: Name) => useOpened(({ all }) => find(all, name));
export const useAllOpen = () => useOpened(({ all }) => all);

/** Opens what is closed and closes what is open. */
export function toggle<Name extends OpenName>(name: Name, ...data: Data<Name>): void {
  if (openNow(name)) close(name);
  else open(name, ...data);
}
