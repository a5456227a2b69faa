// What the library did for the agents that are looked at.
import { useEffect } from "react";
import { create } from "zustand";
import type { ListedItem } from "../../../shared/library/items";
import type { LibraryUse } from "../../../shared/library/uses";
import { oneAtATime } from "../../ui/oneAtATime";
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
  let stopped = false;
  let named = new Set<string>();
  const load = oneAtATime(async () => {
    const uses = useLogs.getState().get(agentId);
    const news = await qm.library.uses(agentId, uses?.length ?? 0).catch(() => undefined);
    if (!news || stopped) return;
    if (uses && news.uses.length === 0 && news.from === uses.length) return;
    const all = [...(uses ?? []).slice(0, news.from), ...news.uses];
    useLogs.setState(new Map(useLogs.getState()).set(agentId, all), true);
    const ids = new Set(all.map(({ id }) => id).filter(Boolean));
    if ([...ids].some((id) => !named.has(id))) void learnNames();
    named = ids;
  });
  void load();
  const stops = [qm.onLibraryUse((agent) => agent === agentId && void load()), qm.onReconnected(() => void load())];
  return () => {
    stopped = true;
    for (const stop of stops) stop();
  };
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
