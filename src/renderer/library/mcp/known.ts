// What the window knows of MCP servers and tools, and every change that it makes there.
import { create } from "zustand";
import { errText } from "../../../bridge/errors";
import type { McpServers, ProbeResult } from "../../../shared/mcp/connection";
import type { Policy, ToolUsageReport } from "../../../shared/mcp/tools";
import { oneAtATime } from "../../ui/oneAtATime";
import { qm } from "../../ui/qm";

interface Known {
  /** Missing until the files were read once. */
  report?: Omit<McpServers, "probes">;
  probes: Readonly<Record<string, ProbeResult>>;
  usage: ToolUsageReport;
  /** The ids of rows that are being connected. */
  connecting: ReadonlySet<string>;
  /** The sentence of what failed last. */
  fail: string;
}

export const useMcp = create<Known>(() => ({
  probes: {},
  usage: { tools: {}, servers: {} },
  connecting: new Set(),
  fail: "",
}));

const { setState: set, getState: get } = useMcp;

/** Whether it worked; the sentence of a failure shows over the lists until something else is begun. */
async function trying(work: () => Promise<unknown>): Promise<boolean> {
  set({ fail: "" });
  try {
    await work();
    return true;
  } catch (error) {
    set({ fail: errText(error) });
    return false;
  }
}

async function read(): Promise<void> {
  const before = get().probes;
  const [{ probes, ...report }, usage] = await Promise.all([qm.library.mcp(), qm.library.toolUsage()]);
  const foundMeanwhile = Object.entries(get().probes).filter(([id, probe]) => probe !== before[id]);
  set({ report, probes: { ...probes, ...Object.fromEntries(foundMeanwhile) }, usage });
}

export const load = (): Promise<boolean> => trying(read);

/** Reads it, and again whenever a window changed something; what the person was told of a failure stays meanwhile. */
export function followMcp(): () => void {
  void load();
  return qm.onTools(oneAtATime(() => read().catch(() => {})));
}

export async function switchServer(name: string, on: boolean): Promise<void> {
  const { report } = get();
  if (!(await trying(() => qm.library.setMcp(name, on)))) return;
  // Switched on, it may have been taken out of files, too.
  if (on || !report) await load();
  else set({ report: { ...report, off: [...report.off.filter((other) => other !== name), name] } });
}

/** All or none is told as done: what was switched off before one failed stays off. */
export async function switchOff(names: readonly string[]): Promise<void> {
  if (await trying(() => Promise.all(names.map((name) => qm.library.setMcp(name, false))))) await load();
}

/** `digest` names what the person read of an entry that comes with a project. */
export async function connect(id: string, digest?: string): Promise<void> {
  set({ connecting: new Set([...get().connecting, id]) });
  await trying(async () => {
    const probe = await qm.library.connectMcp(id, digest);
    set({ probes: { ...get().probes, [id]: probe } });
  });
  set({ connecting: new Set([...get().connecting].filter((other) => other !== id)) });
}

/** Without a policy the tool is left to its program. */
export async function setRule(tool: string, policy: Policy | undefined): Promise<void> {
  if (!(await trying(() => qm.library.setToolPolicy(tool, policy ?? null)))) return;
  const { report } = get();
  if (!report) return;
  const left = new Map(Object.entries(report.policy));
  if (policy) left.set(tool, policy);
  else left.delete(tool);
  set({ report: { ...report, policy: Object.fromEntries(left) } });
}
