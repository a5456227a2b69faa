// Brings the window's state up and keeps it true: first loads, what the main process tells, what views ask of the window.

import { ON_TASK } from "../../shared/agents";
import type { AgentEvent } from "../../shared/events";
import { fillChats } from "../chat/parts";
import { select } from "../state/agentActions";
import { agentOf, changeAgent, forgetAgents, settleSelection, takeAgents, useTeam } from "../state/agents";
import { look, watchAttention } from "../state/attention";
import { follow } from "../state/follow";
import { dropHeld, hold } from "../state/held";
import { forgetIdentity, loadIdentity, takeIdentity } from "../state/identity";
import { recallLayout } from "../state/layout";
import { holdMail, stopMail } from "../state/mail";
import { closeAll, open } from "../state/open";
import { forgetPrefs, setPrefs } from "../state/preferences";
import {
  beginProjects,
  folderNow,
  forgetProjects,
  reloadProjects,
  setWorkspaces,
  useProjects,
} from "../state/projects";
import { forgetProviders, scanProviders } from "../state/providers";
import { forgetRoles, reloadRoles } from "../state/roles";
import { fillSettings } from "../state/settingsPanes";
import { watchSubagents } from "../state/subagents";
import { watchWaits } from "../state/waits";
import {
  foldWaiting,
  missedEvents,
  queueEvent,
  queueReading,
  setBudgetAlert,
  stopWorld,
  workChanged,
} from "../state/world";
import { qm } from "../ui/qm";
import { run, toast } from "../ui/toasts";
import { listen } from "../ui/together";
import { VIEWS } from "./views";

const AGAIN_MS = 1000;

// The first draw can already have a chat in it.
fillChats(VIEWS.flatMap(({ chat }) => chat ?? []));
fillSettings(VIEWS.flatMap(({ settings = [] }) => settings));

/** Without these the window can't begin: a failed load is asked again until it works. */
async function insist<T>(load: () => Promise<T>, stopped: () => boolean): Promise<T> {
  for (;;) {
    try {
      return await load();
    } catch (error) {
      if (stopped()) throw error;
      await new Promise((resolve) => setTimeout(resolve, AGAIN_MS));
    }
  }
}

/** Other windows hire, rename and remove agents, too. */
async function loadAgents(): Promise<void> {
  const agents = await qm.listAgents();
  const { loaded, all } = useTeam.getState();
  takeAgents(agents);
  if (loaded && all.length !== useTeam.getState().all.length) await reloadProjects();
}

function onEvent(event: AgentEvent): void {
  queueEvent(event);
  if (event.type === "activity" && !event.subagentId && agentOf(event.agentId)?.started === false)
    changeAgent(event.agentId, { started: true });
  // A program may ask something before it goes on, or make room in its conversation.
  const goesOn = event.type === "activity" && !event.subagentId && ON_TASK.has(event.activity);
  if (goesOn && agentOf(event.agentId)?.cutOff) {
    // Else it would rest until then, as if it had finished.
    foldWaiting();
    changeAgent(event.agentId, { cutOff: undefined });
  }
  if (event.type !== "session-end") return;
  const { agentId, lastLine, cutOff } = event;
  changeAgent(agentId, { lastLine, cutOff });
  if (lastLine) toast(`${agentOf(agentId)?.name ?? "An agent"} isn't running: ${lastLine}`);
}

async function onSelectAgent(id: string): Promise<void> {
  const agent = agentOf(id) ?? (await qm.listAgents().catch(() => [])).find((one) => one.id === id);
  const folder = agent?.repoPath;
  if (folder && folder !== folderNow()) await run(async () => setWorkspaces(await qm.activateWorkspace(folder)));
  if (agent?.builder) open("workflows", { builder: agent });
  else select(id);
}

function pushes(): (() => void)[] {
  const subagents = watchSubagents();
  return [
    subagents.stop,
    qm.onAgentEvent(onEvent),
    qm.onAgentEvent(subagents.hear),
    qm.onAgentStats(queueReading),
    qm.onBudgetAlert(setBudgetAlert),
    qm.onPrefs(setPrefs),
    qm.onIdentity(takeIdentity),
    qm.onAgentMessage(holdMail),
    qm.onRemote((id, state) => hold("remotes", id, state)),
    qm.onSelectAgent((id) => void onSelectAgent(id)),
  ];
}

/** The page's menu over anything that carries a path is the system's, which shows that path. */
function onContextMenu(event: MouseEvent): void {
  const marked = (event.target as Element).closest?.<HTMLElement>("[data-reveal]");
  const path = marked?.dataset.reveal;
  if (!marked || !path) return;
  event.preventDefault();
  const agent = marked.closest<HTMLElement>("[data-reveal-agent]")?.dataset.revealAgent ?? "";
  void run(() => qm.revealMenu(agent, path));
}

/** Lets the styles rest what nobody sees. */
function markAway(): void {
  document.documentElement.toggleAttribute("data-away", document.hidden || !document.hasFocus());
}

/** Starts the window; what it returns stops it and forgets everything. */
export function startWindow(): () => void {
  let stopped = false;
  const gone = () => stopped;
  const load = (loading: Promise<unknown>) => void loading.catch(() => {});

  recallLayout();
  const onProject = () => {
    settleSelection();
    load(reloadRoles());
    load(loadIdentity());
  };
  const stops = [
    ...pushes(),
    qm.onReconnected(() => {
      missedEvents();
      load(qm.resync());
      onProject();
    }),
    qm.onRoles(() => load(reloadRoles())),
    qm.onPrograms(() => load(scanProviders())),
    qm.onCode(workChanged),
    follow(() => (useProjects.getState() ? reloadProjects() : beginProjects()), qm.onProjects),
    follow(loadAgents, qm.onAgents),
    watchWaits(),
    watchAttention(),
    useTeam.subscribe(settleSelection),
    useProjects.subscribe((now, before) => {
      if (now?.active !== before?.active) onProject();
    }),
    ...VIEWS.flatMap(({ start }) => start?.() ?? []),
  ];
  // The first draw knew it already, also that there is none.
  if (useProjects.getState()) onProject();
  load(qm.resync());
  load(insist(() => qm.getPrefs(), gone).then(setPrefs));
  load(loadIdentity());
  load(scanProviders());

  stops.push(
    listen(document, "contextmenu", onContextMenu),
    listen(document, "visibilitychange", markAway),
    listen(window, "focus", markAway),
    listen(window, "focus", look),
    listen(window, "blur", markAway),
  );
  markAway();

  return () => {
    stopped = true;
    for (const stop of stops) stop();
    for (const forget of [stopWorld, stopMail, dropHeld, closeAll, forgetAgents]) forget();
    for (const forget of [forgetProjects, forgetPrefs, forgetProviders, forgetRoles, forgetIdentity]) forget();
  };
}
