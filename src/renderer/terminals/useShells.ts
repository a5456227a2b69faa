// The shells of one project: their tabs, which one shows, and what runs in them.
import { useCallback, useEffect, useRef, useState } from "react";
import { errText } from "../../bridge/errors";
import { parseJson } from "../../shared/clean";
import { isBusy, type ShellProcess } from "../text/terminal/shells";
import { type Hold, holdKeys } from "../ui/keyboard";
import { keep, recall } from "../ui/memory";
import { qm } from "../ui/qm";

const POLL_MS = 2000;
const idsKey = (folder: string) => `qm.terms.${folder}`;
const activeKey = (folder: string) => `qm.termactive.${folder}`;

function recallIds(folder: string): string[] {
  const ids = parseJson(recall(idsKey(folder)) ?? "");
  return Array.isArray(ids) ? ids.filter((id) => typeof id === "string") : [];
}

/** Other windows start shells in the same project: their list is changed, never replaced. */
function changeIds(folder: string, change: (ids: string[]) => string[]): void {
  keep(idsKey(folder), JSON.stringify(change(recallIds(folder))));
}

interface Tabs {
  /** The project they belong to; null until its list has been read. */
  folder: string | null;
  ids: string[];
  active: string | undefined;
}

/** Those that are there now; one that is gone hands over to the last. */
const withIds = (tabs: Tabs, ids: string[]): Tabs => ({
  ...tabs,
  ids,
  active: ids.find((id) => id === tabs.active) ?? ids.at(-1),
});

type Processes = Record<string, ShellProcess>;

const none: Tabs = { folder: null, ids: [], active: undefined };

export function useShells(folder: string | null) {
  const [tabs, setTabs] = useState(none);
  const [error, setError] = useState("");
  const [processes, setProcesses] = useState<Processes>({});
  const started = useRef(new Set<string>());
  const shown = useRef(folder);
  shown.current = folder;
  const loaded = folder !== null && tabs.folder === folder;
  const { ids, active } = loaded ? tabs : none;
  const any = ids.length > 0;
  /** What the project begins with, once that is told. */
  const first = useRef(Promise.resolve(none));

  useEffect(() => {
    setTabs(none);
    setError("");
    // Back in this project, their views begin anew with what was answered long ago.
    started.current.clear();
    if (!folder) return;
    let current = true;
    const before = recallIds(folder);
    const load = (live: string[]) => {
      if (!current) return none;
      changeIds(folder, (all) => all.filter((id) => live.includes(id) || !before.includes(id)));
      const ids = recallIds(folder);
      const last = recall(activeKey(folder));
      const tabs = { folder, ids, active: ids.find((id) => id === last) ?? ids[0] };
      setTabs(tabs);
      return tabs;
    };
    // Without an answer none is given up: the list would be kept without them.
    first.current = qm.listShells().then(load, () => load(before));
    const onMemory = ({ key }: StorageEvent) => {
      if (key === idsKey(folder)) setTabs((now) => (now.folder === folder ? withIds(now, recallIds(folder)) : now));
    };
    window.addEventListener("storage", onMemory);
    return () => {
      current = false;
      window.removeEventListener("storage", onMemory);
    };
  }, [folder]);

  useEffect(() => {
    if (tabs.folder && tabs.active) keep(activeKey(tabs.folder), tabs.active);
  }, [tabs]);

  const drop = useCallback(
    (id: string) => {
      if (folder) changeIds(folder, (ids) => ids.filter((one) => one !== id));
      setTabs((now) =>
        withIds(
          now,
          now.ids.filter((one) => one !== id),
        ),
      );
    },
    [folder],
  );
  useEffect(() => qm.onPtyExit(drop), [drop]);

  useEffect(() => {
    if (!any) return;
    let current = true;
    const poll = () =>
      qm.shellProcesses().then(
        (answer) => current && setProcesses(answer),
        () => {},
      );
    void poll();
    const timer = setInterval(poll, POLL_MS);
    return () => {
      current = false;
      clearInterval(timer);
    };
  }, [any]);

  const busyIn = (all: Processes, id: string) => isBusy(all[id]);

  return {
    loaded,
    ids,
    active,
    error,
    /** Its program was started by this window. */
    isFresh: (id: string) => started.current.has(id),
    /** What runs in front, once it is known. */
    nameOf: (id: string) => processes[id]?.front || "terminal",
    busy: (id: string) => busyIn(processes, id),
    /** Asked afresh: something may have been started a moment ago. */
    busyNow: async (id: string) => busyIn(await qm.shellProcesses().catch(() => processes), id),
    choose: (id: string) => setTabs((before) => (before.ids.includes(id) ? { ...before, active: id } : before)),
    /** The active one, also when that isn't known yet. */
    activeSoon: async () => (loaded ? active : (await first.current).active),
    /** Starts a shell and shows it; undefined when it couldn't start. It gets what is typed until then. */
    async start(early?: Hold): Promise<string | undefined> {
      if (!folder) return undefined;
      setError("");
      const typed = early ?? holdKeys();
      try {
        // Else the list that comes would be without it.
        await first.current;
        const id = await typed.until(qm.openShell(folder));
        changeIds(folder, (ids) => [...ids, id]);
        // The project changed meanwhile: its shell is found again when it comes back.
        if (shown.current !== folder) return void typed.end();
        typed.name(id);
        started.current.add(id);
        setTabs((now) => (now.folder === folder ? { ...now, ids: [...now.ids, id], active: id } : now));
        return id;
      } catch (failure) {
        setError(errText(failure));
        return undefined;
      }
    },
    close(id: string): void {
      qm.closeShell(id);
      drop(id);
    },
  };
}
