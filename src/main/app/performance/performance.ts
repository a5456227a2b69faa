// The performance log: off unless `QM_PERF` asks for it, since watching wakes the process many times a second. It holds
// names, times and counts, never what a call was about.
import { join } from "node:path";
import { monitorEventLoopDelay } from "node:perf_hooks";
import type { WindowProcess } from "../../../desktop";
import { watchWith } from "../../base/watched";
import { aboutApp } from "../home";
import { LogFile } from "./logFile";
import { StallMonitor } from "./stallMonitor";

type PerfMode = "off" | "on" | "verbose";

const TICK_MS = 50;
const STALL_MS = 150;
const BLOCKED_MS = 100;
const SUMMARY_MS = 60_000;
const RESOLUTION_MS = 10;

export function perfMode({ QM_PERF: wanted }: NodeJS.ProcessEnv): PerfMode {
  if (!wanted || wanted === "0") return "off";
  return wanted === "1" ? "verbose" : "on";
}

interface Delays {
  percentile(share: number): number;
  max: number;
}

/** The delays are in ns, and each holds the pause between two looks. */
export function summaryEntry(delays: Delays, counts: { stalls: number; blocked: number }) {
  const ms = (ns: number) => Math.max(0, Math.round(ns / 1_000_000) - RESOLUTION_MS);
  return {
    loopMedianMs: ms(delays.percentile(50)),
    loopP99Ms: ms(delays.percentile(99)),
    loopMaxMs: ms(delays.max),
    ...counts,
  };
}

/** Gives each process's share of one processor since the last look, in percent. */
export function createShares(now = () => performance.now()) {
  let last = { at: now(), used: new Map<number, number>() };
  return (processes: readonly WindowProcess[]) => {
    const { at, used } = last;
    last = { at: now(), used: new Map(processes.map(({ id, cpuTime }) => [id, cpuTime])) };
    return processes.map(({ type, id, cpuTime }) => {
      return { type, cpu: Math.round(((cpuTime - (used.get(id) ?? 0)) * 100_000) / Math.max(1, last.at - at)) };
    });
  };
}

interface Perf {
  verbose: boolean;
  /** A page was busy for long. */
  logPage(entry: object): void;
  /** Writes what is still to be written. */
  end(): void;
}

/** `processes` is asked in verbose mode. */
export function startPerf(home: string, mode: PerfMode, processes: () => Promise<WindowProcess[]>): Perf {
  const verbose = mode === "verbose";
  if (mode === "off") return { verbose, logPage() {}, end() {} };
  const log = new LogFile(join(home, "perf.log"), { capBytes: 1_000_000, flushMs: 1_000 });
  const write = (entry: object) => log.add(JSON.stringify({ t: new Date().toISOString(), ...entry }));
  const monitor = new StallMonitor(TICK_MS, STALL_MS);
  const delays = monitorEventLoopDelay({ resolution: RESOLUTION_MS });
  const shares = createShares();
  let counts = { stalls: 0, blocked: 0 };
  let cpu = process.cpuUsage();

  watchWith((what, ms) => {
    monitor.note(what, performance.now() - ms, ms);
    if (ms < BLOCKED_MS) return;
    counts.blocked += 1;
    write({ kind: "blocked", what, ms: Math.round(ms) });
  });

  async function tick() {
    const { user, system } = process.cpuUsage(cpu);
    cpu = process.cpuUsage();
    const stall = monitor.tick(performance.now());
    if (!stall) return;
    counts.stalls += 1;
    const ran = stall.ran.map(({ what, ms }) => ({ what, ms: Math.round(ms) }));
    const entry = { kind: "main-stall", lateMs: Math.round(stall.lateMs), ran };
    if (!verbose) return write(entry);
    const procs = shares(await processes().catch(() => []));
    write({ ...entry, cpuMs: Math.round((user + system) / 1_000), procs });
  }

  monitor.tick(performance.now());
  delays.enable();
  write({ kind: "start", pid: process.pid, version: aboutApp().version });
  const timers = [
    setInterval(tick, TICK_MS),
    setInterval(() => {
      write({ kind: "summary", ...summaryEntry(delays, counts) });
      delays.reset();
      counts = { stalls: 0, blocked: 0 };
    }, SUMMARY_MS),
  ];
  for (const timer of timers) timer.unref();
  return {
    verbose,
    logPage: (entry) => write({ kind: "page", ...entry }),
    end() {
      for (const timer of timers) clearInterval(timer);
      log.flushSync();
    },
  };
}
