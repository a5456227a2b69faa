// How the agents' domain starts, in three steps: who was hired, their programs, and what goes on by itself.
import { join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import { HOUR } from "../../shared/times";
import { developmentPage } from "../app/pageSource";
import type { Frame } from "../app/start";
import { every } from "../base/timers";
import { commitAll } from "../git/commit";
import { notWork } from "../git/notWork";
import { shortStatus } from "../git/repository";
import { inSentences } from "../git/sentences";
import type { With } from "../made";
import { providerOf, providers } from "../providers/registry";
import { createAgents } from ".";
import { createRecords } from "./crew/records";
import { createWorkSince } from "./doing/workSince";
import { RESTART_MS, readLastRun, recentlyRunning, wakeInTurns, writeRunning } from "./program/running";
import { createSleeper } from "./program/sleeper";
import { wrapUp } from "./program/wrapUp";
import { createServices, type OwnServices } from "./services";
import { paletteRequests } from "./talk/palette";

export const startRecords = ({ home }: Pick<Frame, "home">) => ({
  records: createRecords(join(home, "agents.json")),
  lastRun: readLastRun(join(home, "running.json")),
  services: createServices(),
});

type Needs = With<
  | "records"
  | "lastRun"
  | "chats"
  | "unsent"
  | "accounts"
  | "environment"
  | "identity"
  | "programPath"
  | "terminals"
  | "usage"
  | "projects"
  | "roles"
> & { services: OwnServices };

export async function startAgents(app: Needs) {
  const { home, windows, prefs, desktop, quit, dispatch, environment, identity } = app;
  const agents = createAgents({
    ...app,
    providerOf,
    preferences: prefs.get,
    binFor: app.programPath,
    identityFor: identity.envFor,
    rolesIn: app.roles.list,
    rememberProject: app.projects.remember,
    shells: app.terminals,
    environment: environment.whole,
    desktop: {
      hidden: app.hidden,
      focused: () => windows.live().some((window) => window.isFocused()),
      notify: (notice) => void desktop.notify(notice).catch(() => {}),
      // Where the icon can't carry a number, the window's own list has to do.
      setBadge: (count) => void desktop.setBadge(count).catch(() => {}),
      keepAwake: desktop.keepAwake,
      comeForward: windows.comeForward,
    },
    noteRunning: () => noteRunning(),
  });
  /** They ran when the app ended, and their turn to start again hasn't come: it may end once more before that. */
  const comingBack = new Set(
    // Reckoned from when this process began: after an update it builds first.
    recentlyRunning(app.lastRun, performance.timeOrigin, RESTART_MS).filter((id) => {
      const record = app.records.byId(id);
      return record && !record.parent;
    }),
  );
  agents.comingBack(comingBack);
  for (const { id } of app.records.all()) if (!comingBack.has(id)) agents.mailbox.programEnded(id);
  const noteRunning = () => {
    // What runs when the app ends stays in the list: a quick restart brings it back.
    const ids = new Set([...agents.running(), ...comingBack]);
    if (!quit.quitting()) writeRunning(join(home, "running.json"), [...ids], Date.now());
  };
  for (const provider of providers()) await agents.listen(provider);
  quit.onEnd(agents.close);
  prefs.onChange(agents.attention.refresh);
  dispatch.handle(inSentences(agents.requests));
  dispatch.handle(paletteRequests(agents.commandTaker));
  const workSince = createWorkSince({ byId: app.records.byId, itemsOf: app.chats.itemsOf, on: app.services.on });
  return { agents, noteRunning, comingBack, workSince };
}

type Started = Needs & Awaited<ReturnType<typeof startAgents>>;

/** The agents whose programs ran when the app ended a moment ago. */
export async function wakeRecent({
  agents,
  tokens,
  comingBack,
}: Started & { tokens: Promise<unknown> }): Promise<void> {
  await agents.tidy().catch((error) => console.error("what the last end cut off:", error));
  if (comingBack.size === 0) return;
  // Their programs get the person's GitHub login along.
  await Promise.race([tokens, pause(5_000)]);
  // The first window may have listed them as asleep: it is told.
  await wakeInTurns(comingBack, agents.wake);
  agents.comingBack(comingBack);
}

/** The list of running agents is kept, the quiet ones go to sleep, and what they leave is wrapped up at the end. */
export function startRounds({ agents, records, identity, noteRunning, prefs, quit }: Started): void {
  const sleeper = createSleeper({
    agents: agents.awake,
    afterMs: () => Number(process.env.QM_SLEEP_AFTER_MS) || prefs.get().sleepIdleMinutes * 60_000,
    blocker: agents.sleepBlocker,
    sleep: agents.sleep,
  });
  const keepYoung = () => Promise.all(records.all().map((agent) => providerOf(agent).transcript.keepYoung(agent)));
  keepYoung().catch((error) => console.error("conversations:", error));
  quit.onEnd(every(HOUR, "conversations", keepYoung));
  quit.onEnd(every(2_000, "running", noteRunning));
  quit.onEnd(sleeper.start(Number(process.env.QM_SLEEP_TICK_MS) || 60_000));
  quit.wrapUpWith(() => {
    if (!prefs.get().wrapUp || records.all().length === 0) return null;
    const all = records
      .all()
      .map(({ id, name, cwd, branch }) => ({ id, name, folder: cwd, ownBranch: branch !== null }));
    return wrapUp(
      all,
      {
        pidOf: agents.pidOf,
        listProcs: agents.processes.list,
        stopProc: agents.processes.stop,
        dirty: async (folder) => (await shortStatus(folder, [".", ...(await notWork(folder))])).length > 0,
        commit: async (folder, message) => {
          const project = records.all().find(({ cwd }) => cwd === folder)?.repoPath ?? folder;
          await commitAll(folder, message, await identity.envFor(project));
        },
      },
      { timeoutMs: 10_000, commit: !developmentPage },
    );
  });
}
