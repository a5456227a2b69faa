// What the person does to agents. A refusal shows as a toast unless the caller shows it itself.
import type {
  AgentRecord,
  HandoffKind,
  HandoffReceiver,
  HireOptions,
  LeftoverChoice,
  Losses,
  RemovalMode,
  Unmerged,
} from "../../shared/agents";
import type { SubagentInfo } from "../../shared/chat";
import { DEFAULT_PREFS } from "../../shared/preferences";
import { DEFAULT_PROVIDER } from "../../shared/providers";
import { BUILT_IN_ROLES, STARTER_CREW, usualModel } from "../../shared/roles";
import { isOffices, subagentState } from "../../shared/subagents";
import type { MessageLink } from "../../shared/todos/board";
import { listed } from "../../shared/words";
import type { Ask } from "../ui/AskContext";
import * as keyboard from "../ui/keyboard";
import { followWriting } from "../ui/press";
import { qm } from "../ui/qm";
import { sleepOrWake } from "../ui/shortcuts";
import { run, toast } from "../ui/toasts";
import { addAgent, agentOf, agentsHere, changeAgent, dropAgent, setSelected, useTeam } from "./agents";
import { openSubagent } from "./besideChat";
import { isBusy } from "./fold";
import { needsOf } from "./held";
import { chooseHome, showPanel, showPicked, showView, useLayout } from "./layout";
import { close, open, openNow } from "./open";
import { usePrefs } from "./preferences";
import { folderNow, reloadProjects } from "./projects";
import { useProviders } from "./providers";
import { subagentsNow, subagentsOf } from "./subagentRecords";
import { waitOf } from "./waits";
import { activityOf, useWorld } from "./world";

/** The one way an agent becomes the selected one. */
export function select(id: string): void {
  const { home } = useLayout.getState();
  setSelected(id);
  showView(home);
  // The chat shows what an agent waits for; a terminal doesn't.
  if (home !== "chat" && needsOf(id).length) {
    open("answer", { agentId: id });
    return;
  }
  if (waitOf(id)) showView("chat");
  showPicked(id);
  keyboard.open(undefined, true);
}

/** What an agent waits for opens over the window; what stands only in its chat, there. */
export function answer(id: string): void {
  if (needsOf(id).length) open("answer", { agentId: id });
  else {
    showPanel();
    select(id);
  }
}

/** The selected agent's profile card comes up; one that is open already comes anew. */
export function showCard(): void {
  open("card", { n: performance.now() });
}

export function showChat(): void {
  showPanel();
  chooseHome("chat");
}

/** Turns to an agent's terminal without changing which of chat and terminal is the chosen one. */
export function finishInTerminal(id: string): void {
  close("answer");
  setSelected(id);
  showView("terminal");
  showPanel();
  keyboard.open();
}

/** Turns to an agent's chat from a window that covers it, and there to a message. */
function turnToChat(id: string, message?: Pick<MessageLink, "itemId" | "excerpt">): void {
  close("todos");
  setSelected(id);
  showView("chat", message && { jump: { agentId: id, ...message, n: Date.now() } });
  showPanel();
  keyboard.open();
}

/** Turns the side panel to an agent, for what stands only there. */
export function turnPanelTo(id: string): void {
  // A builder has no panel.
  if (!agentsHere().some((agent) => agent.id === id)) return;
  setSelected(id);
  showPanel();
}

const GONE = "That agent is gone.";

export async function openMessage({ agentId, itemId, excerpt }: MessageLink): Promise<void> {
  if (agentOf(agentId)) return turnToChat(agentId, { itemId, excerpt });
  // A subagent's conversation stands beside its agent's.
  for (const { id } of agentsHere()) {
    if (!(await subagentsOf(id)).some((info) => info.agentId === agentId)) continue;
    turnToChat(id);
    return openSubagent(id, agentId);
  }
  toast(GONE);
}

/** Says something to an agent in the person's name; one that sleeps is woken for it. Fails with the refusal. */
export async function tellAgent(id: string, message: string, openChat: boolean): Promise<void> {
  const agent = agentOf(id);
  if (!agent) throw new Error(GONE);
  const writes = followWriting();
  if (activityOf(id) === "asleep") await qm.wakeAgent(id);
  await qm.chatSend(id, message);
  if (openChat && !writes()) turnToChat(id);
}

/** Makes an agent's terminal the chosen view. */
export function showTerminal(id: string): void {
  setSelected(id);
  showPanel();
  chooseHome("terminal");
}

/** The agent before or after the selected one, around the ends. */
export function step(by: 1 | -1): void {
  const agents = agentsHere();
  const at = agents.findIndex((agent) => agent.id === useTeam.getState().selected);
  const next = agents[(at + by + agents.length) % agents.length];
  if (next) select(next.id);
}

/** Selects the next agent after that one which waits for the person; whether there is another. */
export function toNextWaiting(id: string): boolean {
  const agents = agentsHere();
  const at = agents.findIndex((agent) => agent.id === id);
  const next = [...agents.slice(at + 1), ...agents.slice(0, Math.max(0, at))].find((agent) => waitOf(agent.id));
  if (next) select(next.id);
  return next !== undefined;
}

function welcome(record: AgentRecord): void {
  addAgent(record);
  run(reloadProjects);
}

/** What was typed for an agent that was refused: it is said to the next one. */
let unsaid = "";

/** The agent that was asked for is selected once it is there, unless the person closed the form and writes elsewhere. */
async function bring(coming: Promise<AgentRecord>, form?: "hire" | "history"): Promise<AgentRecord> {
  const opened = form && openNow(form);
  const writes = followWriting();
  // What is typed from now on is said to it.
  const typed = form && keyboard.holdKeys();
  const record = await (typed?.until(coming, (text) => (unsaid += text)) ?? coming);
  typed?.name(record.id, unsaid);
  if (typed) unsaid = "";
  const isAtForm = form !== undefined && openNow(form) === opened;
  if (isAtForm) close(form);
  welcome(record);
  if (isAtForm || !writes()) select(record.id);
  return record;
}

/** Fails with the refusal: the form that hires shows it. */
export async function hire(
  options: HireOptions,
  name: string,
  base?: string,
  leftover?: LeftoverChoice,
): Promise<void> {
  const folder = folderNow();
  if (!folder) return;
  await bring(qm.addAgent(folder, options, name, base, leftover), "hire");
}

/** Goes on with a past conversation of the project, as a new agent. */
export function takeUp(session: string, onTaken?: (record: AgentRecord) => void): Promise<void> {
  return run(async () => onTaken?.(await bring(qm.resumeSession(folderNow() ?? "", session), "history")));
}

/** The projects whose crew is on its way: a second click there hires nobody else. */
const crewComesTo = new Set<string>();

export async function hireCrew(): Promise<void> {
  const folder = folderNow();
  if (!folder || crewComesTo.has(folder)) return;
  crewComesTo.add(folder);
  for (const id of STARTER_CREW) {
    const { options, title, nameHint } = BUILT_IN_ROLES.find((one) => one.id === id)!;
    const model = usualModel(usePrefs.getState() ?? DEFAULT_PREFS, title);
    await run(async () => welcome(await qm.addAgent(folder, { ...options, ...(model && { model }) }, nameHint)));
  }
  crewComesTo.delete(folder);
}

/** Asks another agent to review the branch, or with "new" one that is hired for it. */
export function askReview(id: string, reviewer: string): Promise<void> {
  return run(async () => {
    const hired = await qm.requestReview(id, reviewer);
    if (hired) welcome(hired);
  });
}

/** Whether the branch was handed over. */
export async function handOver(id: string, to: HandoffReceiver, kind: HandoffKind, note: string): Promise<boolean> {
  try {
    const hired = await qm.sendHandoff(id, to, kind, note);
    if (hired) welcome(hired);
    return true;
  } catch (error) {
    toast(error);
    return false;
  }
}

export function clone(id: string, model?: string): Promise<void> {
  return run(() => bring(qm.cloneAgent(id, model)));
}

export const wake = (id: string) => run(() => qm.wakeAgent(id));

export const sleep = (id: string) => run(() => qm.sleepAgent(id));

export function sleepOrWakeSelected(): void {
  const { selected } = useTeam.getState();
  if (!selected) return;
  void (sleepOrWake(activityOf(selected)) === "wake" ? wake(selected) : sleep(selected));
}

/** What else ends with the terminals of agents: their commands, and the subagents that work inside their programs. */
export async function endsToo(
  ids: readonly string[],
  isEnding = (info: SubagentInfo) => !isOffices(info),
): Promise<string> {
  const count = async (ask: (id: string) => Promise<readonly unknown[]>) =>
    (await Promise.all(ids.map(ask))).flat().length;
  const [commands, subagents] = await Promise.all([
    count(qm.listProcs),
    count(async (id) => {
      const known = await subagentsNow(id);
      return known.filter((info) => subagentState(info, Date.now()) === "working" && isEnding(info));
    }),
  ]);
  const one = ids.length === 1;
  const running = commands === 1 ? "A command" : `${commands} commands`;
  const working = subagents === 1 ? "A subagent that works" : `${subagents} subagents that work`;
  return [
    commands > 0 && ` ${running} ${one ? "it is" : "they are"} running will be stopped.`,
    subagents > 0 && ` ${working} for ${one ? "it" : "them"} will be stopped${commands > 0 ? ", too" : ""}.`,
  ]
    .filter(Boolean)
    .join("");
}

/** Whether its program may start again. The person is asked where that stops what still runs. */
export async function mayRestart(id: string, ask: Ask): Promise<boolean> {
  // In the middle of a turn it is refused anyway.
  if (isBusy(useWorld.getState().world.get(id))) return true;
  const stopped = await endsToo([id]).catch(() => "");
  if (!stopped) return true;
  return ask({
    title: `Restart ${agentOf(id)?.name}?`,
    body: `Its program starts again on the same conversation.${stopped}`,
    confirm: "Restart",
  });
}

/** Starts its program again with what is new since it began; false when the person would rather not. Fails with the refusal. */
export async function renew(id: string, ask: Ask): Promise<boolean> {
  const may = await mayRestart(id, ask);
  if (may) await qm.reconfigure(id, {});
  return may;
}

/** A change for which its program starts again. */
export function changeProgram(id: string, ask: Ask, change: () => Promise<unknown>): Promise<void> {
  return run(async () => {
    if (await mayRestart(id, ask)) await change();
  });
}

export function restart(id: string, ask: Ask): Promise<void> {
  return run(async () => {
    const stopped = await endsToo([id]);
    const sure = await ask({
      title: `Restart ${agentOf(id)?.name}?`,
      body: `Its terminal stops and starts again on the same conversation.${stopped} Nothing is lost from its worktree.`,
      confirm: "Restart",
    });
    if (sure) await qm.restartAgent(id);
  });
}

/** So many commits are named. */
const NAMED = 3;

function leftBehind(name: string, { base, others = [], ...own }: Unmerged): string {
  const stay = ({ branch, subjects }: Pick<Unmerged, "branch" | "subjects">) => {
    const named = subjects.slice(0, NAMED).map((subject) => `"${subject}"`);
    const more = subjects.length - named.length;
    const [are, they] = subjects.length === 1 ? ["commit isn't", "It stays"] : ["commits aren't", "They stay"];
    const which = listed([...named, ...(more > 0 ? [`${more} more`] : [])]);
    return `${subjects.length} ${are} merged into ${base}: ${which}. ${they} on the branch ${branch}`;
  };
  const goOn = `to go on with that, hire an agent under the same name, ${name}`;
  return [...(own.subjects.length > 0 ? [`${stay(own)}; ${goOn}.`] : []), ...others.map((on) => `${stay(on)}.`)].join(
    " ",
  );
}

/** Removes an agent, and asks first when that ends its work. */
export function askToRemove(id: string, ask: Ask): Promise<void> {
  return run(async () => {
    const works = isBusy(useWorld.getState().world.get(id));
    // Those that the office started for it go with it.
    const [stopped, left] = await Promise.all([
      endsToo([id], () => true).catch(() => ""),
      qm.unmergedWork(id).catch(() => null),
    ]);
    const name = agentOf(id)?.name ?? "";
    const ends =
      works || stopped ? `${works ? "It is working, and its" : "Its"} terminal stops at once.${stopped}` : "";
    const stays = left ? leftBehind(name, left) : "";
    if (ends || stays) {
      const sure = await ask({
        title: `Remove ${name}?`,
        body: [ends, stays].filter(Boolean).join(" "),
        confirm: "Remove",
        danger: true,
      });
      if (!sure) return;
    }
    await remove(id);
  });
}

/** With a mode the person has decided about what they saw would be lost, and about nothing else. */
export function remove(id: string, mode?: RemovalMode, seen?: Losses): Promise<void> {
  return run(async () => {
    const writes = followWriting();
    const asked = openNow("dirty");
    const ran = activityOf(id) !== "asleep" || (asked?.agentId === id && asked.ran);
    const { ok, ...losses } = await qm.removeAgent(id, mode, seen);
    if (!ok) {
      if (writes()) toast(`${agentOf(id)?.name} is still here: its panel asks about work that would be lost.`);
      else turnPanelTo(id);
      return open("dirty", { agentId: id, losses: losses as Losses, ran });
    }
    close("dirty");
    dropAgent(id);
    await reloadProjects();
  });
}

/** Fails with the refusal: the box that asks keeps what was typed. */
export async function rename(id: string, name: string): Promise<void> {
  changeAgent(id, { name: await qm.renameAgent(id, name) });
}

export async function regroup(id: string, typed: string): Promise<void> {
  const group = typed.trim();
  await qm.setGroup(id, group);
  changeAgent(id, { group: group || undefined });
}

const HANDBOOK = `# Project notes

What every agent here should know: how to build and test, conventions, things to avoid.
`;

/** Opens the file that an agent's program reads at every start; it is made when it isn't there. */
export function openHandbook(id: string): Promise<void> {
  return run(async () => {
    const provider = useProviders.getState()?.find((one) => one.id === (agentOf(id)?.provider ?? DEFAULT_PROVIDER));
    const path = provider?.handbook || "CLAUDE.md";
    if (!(await qm.code.files(id)).includes(path)) await qm.code.write(id, path, HANDBOOK);
    // Another agent's worktree has such a file too.
    if (useTeam.getState().selected === id) showView("code", { path });
  });
}
