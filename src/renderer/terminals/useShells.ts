// The shells of one project: their tabs, which one shows, and what runs in them.
import { useCallback, useEffect, useRef, useState } from "react";
import { errText } from "../../bridge/errors";
import { isBusy, type ShellProcess } from "../text/terminal/shells";
import { keep, recall } from "../ui/memory";
import { qm } from "../ui/qm";
import { type Hold, holdKeys } from "../ui/typeAhead";

const POLL_MS = 2000;
const idsKey = (folder: string) => `qm.terms.${folder}`;
const activeKey = (folder: string) => `qm.termactive.${folder}`;

function recallIds(folder: string): string[] {
  try {
    const ids: unknown = JSON.parse(recall(idsKey(folder)) ?? "[]");
    return Array.isArray(ids) ? ids.filter((id) => typeof id === "string") : [];
  } catch {
    return [];
  }
}

interface Tabs {
  /** The project they belong to; null until its list has been read. */
  folder: string | null;
  ids: string[];
  active: string | undefined;
}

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
    const load = (live: string[]) => {
      if (!current) return none;
      const ids = recallIds(folder).filter((id) => live.includes(id));
      const last = recall(activeKey(folder));
      const tabs = { folder, ids, active: ids.find((id) => id === last) ?? ids[0] };
      setTabs(tabs);
      return tabs;
    };
    // Without an answer none is given up: the list would be kept without them.
    first.current = qm.listShells().then(load, () => load(recallIds(folder)));
    return () => {
      current = false;
    };
  }, [folder]);

  useEffect(() => {
    if (!tabs.folder) return;
    keep(idsKey(tabs.folder), JSON.stringify(tabs.ids));
    if (tabs.active) keep(activeKey(tabs.folder), tabs.active);
  }, [tabs]);

  const drop = useCallback((id: string) => {
    setTabs((before) => {
      if (!before.ids.includes(id)) return before;
      const ids = before.ids.filter((one) => one !== id);
      return { ...before, ids, active: before.active === id ? ids.at(-1) : before.active };
    });
  }, []);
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
        const id = await qm.openShell(folder);
        if (shown.current !== folder) {
          typed.end();
          // The project changed meanwhile: its shell is found again when it comes back.
          keep(idsKey(folder), JSON.stringify([...recallIds(folder), id]));
          return undefined;
        }
        typed.name(id);
        started.current.add(id);
        setTabs((now) => (now.folder === folder ? { ...now, ids: [...now.ids, id], active: id } : now));
        return id;
      } catch (failure) {
        typed.end();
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
