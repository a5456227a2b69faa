// Moving agents to another login of their program, one or many at once. Each goes on in its conversation, with all that
// still waits for it.

import { setTimeout as pause } from "node:timers/promises";
import type { Push } from "../../../bridge/table";
import { isWorking, planSwitch, type SwitchAgent, type SwitchReport } from "../../../shared/accounts";
import { reasonOf } from "../../../shared/failure";
import { DEFAULT_PROVIDER } from "../../../shared/providers";
import { GO_ON } from "../../../shared/queue";
import { Refusal } from "../../../shared/refusal";
import { clipped, oneLine } from "../../../shared/words";
import { steadyNow } from "../../base/clock";
import { fewAtOnce } from "../../base/fewAtOnce";
import { BLANK } from "../../providers/screen";
import { type Agent, doing, isAtRest, isAwake, isBusy, seemsAtRest } from "../agent";
import type { AgentsParts } from "../deps";
import { startMode } from "../modes";
import type { Launcher } from "../program/launch";
import { lastLines } from "../program/terminal";
import type { Control } from "../talk/control";
import { firstStoppedMessage } from "../talk/lastStop";
import { lastStop } from "../talk/said";
import type { Undelivered } from "../talk/undelivered";
import type { Roster } from "./roster";

const AT_ONCE = 3;
const STOP_MS = 12_000;
const READY_MS = 30_000;
const LOOK_MS = 250;
const MAX_SHOWN = 200;

export type Moving = ReturnType<typeof createMoving>;

type MovingDeps = Pick<AgentsParts, "accounts" | "mailbox" | "providerOf"> & { push: Push };

export function createMoving(
  { accounts, mailbox, providerOf, push }: MovingDeps,
  roster: Roster,
  launcher: Launcher,
  control: Control,
  undelivered: Undelivered,
) {
  let current: { stop: boolean } | undefined;

  const isThere = ({ record }: Agent, account: string) => (record.account ?? "") === account;

  function settle(agent: Agent, account: string, mode: string | undefined) {
    if (isThere(agent, account)) return;
    const moved = { ...agent.record };
    accounts.moveConversation(moved, account);
    const { configDir } = moved;
    roster.change(agent, { account: moved.account, configDir, ...(mode && { chosenMode: mode }) });
  }

  /** With `stopped` the person agreed to its turn being cut off. */
  async function relocate(agent: Agent, account: string, stopped: boolean) {
    await accounts.checkSignIn(agent.record.provider, account);
    if (agent.leaving) throw new Refusal("Unknown agent.");
    if (!stopped && isAwake(agent) && isBusy(agent)) throw new Refusal("Wait until it finishes its turn.");
    const { record, stint } = agent;
    // A conversation goes on in its mode. Before there is one, the settings of the other login would give it another.
    const mode = record.started || startMode(record) ? undefined : stint?.mode.first;
    await launcher.between(agent, () => settle(agent, account, mode));
  }

  /** Whether its turn is over, or may end with its program. */
  async function stopTurn(agent: Agent): Promise<boolean> {
    const { stint, record } = agent;
    if (!stint || isAtRest(agent)) return true;
    // A stopped turn makes room for what is queued, a subagent that stops counts as done, and a stop would refuse what is
    // asked, in the person's name.
    if (record.parent || agent.turn.activity === "permission" || (await undelivered.hasQueued(agent))) return true;
    const back: string[] = [];
    // What the person writes in its terminal stays there.
    control.interrupt(agent, stint.mayHoldDraft ? undefined : (texts) => void back.push(...texts));
    const isOver = await soon(() => agent.stint !== stint || isAtRest(agent), STOP_MS);
    // The person stopped nothing: what its program still has to give back is said again to the next.
    if (isOver) stint.interrupt = undefined;
    if (back.length) {
      const items = await providerOf(record).transcript.readAll(record);
      // Where the conversation still ends with what was given back, the next program goes on with that.
      if (isOver && firstStoppedMessage(items, lastStop(agent.journal.said))) agent.journal.tell({ fate: "stays" });
      else for (const text of back) mailbox.fromPerson(record.id, text);
    }
    return isOver;
  }

  /** Why its new program can't be talked to yet; nothing once its input box shows. */
  async function trouble(agent: Agent, before: Agent["stint"]): Promise<string | undefined> {
    const isUp = () => agent.stint !== undefined && agent.stint !== before && agent.stint.ready;
    await soon(() => isUp() || !isAwake(agent), READY_MS);
    if (isUp()) return undefined;
    if (!isAwake(agent)) return `Its program ended. ${agent.lastLine ?? ""}`.trim();
    const screen = agent.stint?.screen() ?? BLANK;
    const shown = providerOf(agent.record).screen.genericMenu(screen)?.title || lastLines(screen.text).join(" ");
    return `It hasn't come up within 30 seconds. Its terminal shows: ${clipped(oneLine(shown), MAX_SHOWN) || "nothing"}`;
  }

  async function moveOne({ id, name }: SwitchAgent, account: string, mayStop: boolean): Promise<SwitchReport> {
    const report = (state: SwitchReport["state"], error?: string): SwitchReport => {
      const told = { id, name, state, ...(error && { error }) };
      push("accounts-switch", told);
      return told;
    };
    try {
      const agent = roster.byId(id);
      if (!agent) throw new Refusal("Unknown agent.");
      // Nobody is stopped for a move that can't be.
      await accounts.checkSignIn(agent.record.provider, account);
      // It may have ended its turn, or begun one, while others moved.
      const now = asListed(agent);
      const works = mayStop && isWorking(now);
      // A limit cut its turn off: the person wants that to go on, too. What its program asks at its start is no turn.
      const isCut = works ? agent.record.atWork || now.activity !== "permission" : now.activity === "blocked";
      const goesOn = mayStop && isCut;
      if (works) {
        report("stopping");
        if (!(await stopTurn(agent))) {
          return report("failed", "It did not stop within 12 seconds, so it stays on its old account.");
        }
      }
      // Its program would go on by itself: its next one is told anyway.
      const isTold = agent.record.goesOnLater === true;
      const { stint } = agent;
      const isLive = isAwake(agent);
      if (isLive) report("starting");
      await relocate(agent, account, works);
      // It waits for the input box, however long that takes.
      if (goesOn && !isTold) mailbox.fromPerson(id, GO_ON);
      const error = isLive ? await trouble(agent, stint) : undefined;
      if (error) return report("failed", error);
      return report(goesOn || isTold ? "continued" : "moved");
    } catch (error) {
      return report("failed", reasonOf(error));
    }
  }

  /** Everybody who can be moved. */
  const listed = (): SwitchAgent[] =>
    roster
      .all()
      .filter(({ record }) => !record.builder)
      .map(asListed);

  return {
    listed,
    /** Moves one agent that rests, to the login with that id; the empty one is its program's own. */
    async move(agent: Agent, account: string) {
      accounts.check(agent.record.provider, account);
      if (!isThere(agent, account)) await relocate(agent, account, false);
    },
    /** Moves many, and tells the windows how far each is. Without `ids` all that aren't there. */
    async switchAll(account: string, stopWorking: boolean, ids?: readonly string[]) {
      const canSwitch = ({ id }: SwitchAgent) => providerOf(roster.byId(id)!.record).capabilities.accounts;
      const { stop, quiet } = planSwitch(listed(), account, canSwitch, ids);
      const mine = { stop: false };
      current = mine;
      const inTurn = fewAtOnce(AT_ONCE);
      const go = (agent: SwitchAgent) =>
        inTurn(async () => {
          if (!mine.stop) return moveOne(agent, account, stopWorking);
          const left: SwitchReport = { id: agent.id, name: agent.name, state: "left" };
          push("accounts-switch", left);
          return left;
        });
      const reports = await Promise.all([...(stopWorking ? stop : []), ...quiet].map(go));
      if (current === mine) current = undefined;
      return reports;
    },
    /** Those that are on their way arrive; nobody else leaves. */
    stopSwitch() {
      if (current) current.stop = true;
    },
  };
}

function asListed(agent: Agent): SwitchAgent {
  const { id, name, provider = DEFAULT_PROVIDER, account = "", repoPath: project, parent } = agent.record;
  const online = isAwake(agent);
  const wasJustTold = seemsAtRest(agent) && !isAtRest(agent);
  const activity = online ? (wasJustTold ? "thinking" : doing(agent.turn)) : null;
  return { id, name, provider, account, project, ...(parent && { parent }), online, activity };
}

/** Whether it comes true in time. */
async function soon(look: () => boolean, withinMs: number): Promise<boolean> {
  for (const end = steadyNow() + withinMs; !look(); await pause(LOOK_MS)) if (steadyNow() >= end) return false;
  return true;
}
