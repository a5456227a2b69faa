// What the library did for the agents that are looked at.
import { useEffect } from "react";
import { create } from "zustand";
import type { ListedItem } from "../../../shared/library/items";
import type { LibraryUse, NewUses } from "../../../shared/library/uses";
import { lookOn } from "../../ui/lookUp";
import { qm } from "../../ui/qm";

const FRESH_MS = 10_000;

let asked: { at: number; items: Promise<readonly ListedItem[]> } | undefined;

/** The library's items, asked for once for all who want them at about the same time: each is a file to read. */
function libraryItems(): Promise<readonly ListedItem[]> {
  if (asked && performance.now() - asked.at < FRESH_MS) return asked.items;
  const mine = { at: performance.now(), items: qm.library.list().then(({ items }) => items) };
  asked = mine;
  mine.items.catch(() => {
    if (asked === mine) asked = undefined;
  });
  return mine.items;
}

/** The names and descriptions by which slips go; an item that has left the library keeps its id. */
export const useItemNames = create<ReadonlyMap<string, Pick<ListedItem, "name" | "description">>>(() => new Map());

async function learnNames(): Promise<void> {
  const items = await libraryItems().catch(() => []);
  if (items.length > 0) useItemNames.setState(new Map(items.map((item) => [item.id, item])), true);
}

/** By the agent's id, oldest first. */
const useLogs = create<ReadonlyMap<string, readonly LibraryUse[]>>(() => new Map());
const followed = new Map<string, { views: number; stop(): void }>();

/** Asks for what is new of an agent's lines, and again whenever there is more. */
function startLog(agentId: string): () => void {
  let named = new Set<string>();
  const known = () => useLogs.getState().get(agentId);
  const take = ({ from, uses }: NewUses) => {
    const before = known();
    if (before && uses.length === 0 && from === before.length) return;
    const all = [...(before ?? []).slice(0, from), ...uses];
    useLogs.setState(new Map(useLogs.getState()).set(agentId, all), true);
    const ids = new Set(all.map(({ id }) => id).filter(Boolean));
    if ([...ids].some((id) => !named.has(id))) void learnNames();
    named = ids;
  };
  const hearUses = (again: () => void) => qm.onLibraryUse((agent) => agent === agentId && again());
  return lookOn(() => qm.library.uses(agentId, known()?.length ?? 0), take, hearUses, qm.onReconnected);
}

/** The lines of an agent's log, kept up while any view shows them; undefined until they are there. */
export function useLibraryUses(agentId: string): readonly LibraryUse[] | undefined {
  useEffect(() => {
    const log = followed.get(agentId) ?? { views: 0, stop: startLog(agentId) };
    followed.set(agentId, log);
    log.views++;
    return () => {
      if (--log.views > 0) return;
      log.stop();
      followed.delete(agentId);
    };
  }, [agentId]);
  return useLogs((logs) => logs.get(agentId));
}
