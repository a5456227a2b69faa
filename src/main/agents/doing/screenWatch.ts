// What an agent's screen says, read once after each batch of output and told to the windows once per change.
import { join, resolve } from "node:path";
import type { Push } from "../../../bridge/table";
import type { RemoteState } from "../../../shared/events";
import { isInside } from "../../base/folders";
import type { AgentProvider } from "../../providers/provider";
import type { Screen } from "../../providers/screen";
import type { Agent } from "../agent";
import type { Attention } from "../asks/attention";
import { arrival, mayTrust } from "../crew/family";
import type { Roster } from "../crew/roster";
import type { AgentsParts } from "../deps";
import { type Modes, tellMode } from "../modes";
import type { ScreenAsks, Stint } from "../program/stint";
import { giveBackRefused } from "../talk/refusedByHook";
import { isHalfDrawn } from "../talk/typing";
import { budgetAlert } from "./figures";

/** Enough of a stint's newest output for a link that flashes by. */
const LINK_CHARS = 2_000;
/** Between the dialogs of two requests the screen is free for a moment. */
const ANSWERED_MS = 1_000;
/** A program that can't be reached from a phone may say nothing about it. */
const REMOTE_MS = 30_000;
/** How long a program that takes input may take to find the office. */
const OFFICE_MS = 5_000;

export type Watch = ReturnType<typeof createWatch>;

type WatchDeps = Pick<AgentsParts, "home" | "push" | "providerOf" | "eventsOf" | "mailbox" | "services"> & {
  modes: Pick<Modes, "shows">;
  /** Its input box shows for the first time. */
  onReady(agent: Agent): void;
};

export function createWatch(
  { home, push, providerOf, eventsOf, mailbox, services, modes, onReady }: WatchDeps,
  roster: Roster,
  attention: Attention,
) {
  const worktrees = join(home, "worktrees");

  /** How the windows hear what the program asks, or without a value that it doesn't ask it any more. */
  const pushes: { [Kind in keyof ScreenAsks]: (agent: Agent, asked?: ScreenAsks[Kind]) => void } = {
    question: ({ record }, questions) => push("question-menu", record.id, questions !== undefined, questions),
    plan({ record: { id, sessionId }, turn }, options) {
      // A window may have opened since the program told of the plan, or show an earlier one.
      if (options) push("agent-event", turn.plan ?? { type: "plan", agentId: id, sessionId, plan: "", steps: [] });
      push("plan-menu", id, options !== undefined, options);
    },
    trust: ({ record }, folder) => push("trust-prompt", record.id, folder ?? null),
  };
  const askKinds = Object.keys(pushes) as (keyof ScreenAsks)[];
  const tell = <Kind extends keyof ScreenAsks>(agent: Agent, kind: Kind, asked?: ScreenAsks[Kind]) =>
    pushes[kind](agent, asked);

  function asksNow<Kind extends keyof ScreenAsks>(
    agent: Agent,
    { prompts: { asks } }: Stint,
    kind: Kind,
    now?: ScreenAsks[Kind],
  ) {
    if (JSON.stringify(now) === JSON.stringify(asks[kind])) return;
    if (now === undefined) delete asks[kind];
    else asks[kind] = now;
    tell(agent, kind, now);
    attention.refresh();
  }

  function heldPermission({ record }: Agent, stint: Stint, provider: AgentProvider, screen: Screen) {
    const { prompts } = stint;
    const { screen: ui } = provider;
    const source = eventsOf(provider);
    const isOpen = (now: Screen) => ui.anyMenu(now) || ui.promptWaits(now);
    // Where something else covers the dialog, or the screen is half drawn, nobody has answered it.
    const isAnswered = (now: Screen) => !isOpen(now) && ui.inputReady(now) && !ui.inSubagent(now);
    if (!source?.hasPending(record.id)) prompts.menuWhileHeld = undefined;
    else if (isOpen(screen)) prompts.menuWhileHeld = "open";
    else if (prompts.menuWhileHeld === "open" && isAnswered(screen)) {
      prompts.menuWhileHeld = "gone";
      stint.later(ANSWERED_MS, () => {
        if (prompts.menuWhileHeld !== "gone") return;
        // The person answered the program's own dialog.
        if (isAnswered(stint.screen())) source.dismiss(record.id);
        else prompts.menuWhileHeld = "open";
      });
    }
  }

  function permissionMode(agent: Agent, { screen: ui }: AgentProvider, screen: Screen) {
    const mode = ui.readMode(screen);
    if (mode) modes.shows(agent, mode);
  }

  /** It is kept at once: an app that is killed could not look any more. */
  function afterLimit({ record }: Agent, { screen: ui }: AgentProvider, screen: Screen) {
    const goesOn = ui.goesOnLater(screen);
    if (goesOn === undefined || goesOn === (record.goesOnLater === true)) return;
    if (goesOn) record.goesOnLater = true;
    else delete record.goesOnLater;
    roster.persistNews();
  }

  function remoteControl(agent: Agent, stint: Stint, provider: AgentProvider, screen: Screen) {
    const { screen: ui } = provider;
    const read = stint.remoteLink ? { link: stint.remoteLink } : ui.readRemote(screen.text);
    const silent = stint.remoteSilent ? { unavailable: saysNothing(provider) } : null;
    tellRemote(push, agent, remoteState(agent.record.options?.remote === true, read ?? silent));
  }

  function trust(agent: Agent, stint: Stint, { screen: ui }: AgentProvider, screen: Screen) {
    const { prompts } = stint;
    const prompt = ui.trustPrompt(screen);
    const mine = roster.all().map(({ record }) => record);
    // Programs ask again under another login, and each one of those that were started together.
    const known = mine.some((other) => other.trusted && other.repoPath === agent.record.repoPath);
    const trusted = known || mayTrust(mine, agent.record.id, worktrees);
    if (prompt && prompts.trustAnswer !== "failed" && trusted) {
      if (prompts.trustAnswer) return;
      prompts.trustAnswer = "under way";
      stint.keyboard
        .take((io) => ui.answerTrust(io, true))
        .then((took) => {
          // The person has to see a prompt that the office can't answer, and whatever the program asks after it.
          prompts.trustAnswer = took ? undefined : "failed";
        })
        .catch(() => {});
      return;
    }
    asksNow(agent, stint, "trust", prompt ? prompt.path || agent.record.repoPath : undefined);
  }

  function addedFolder(stint: Stint, { screen: ui }: AgentProvider, screen: Screen) {
    const prompt = ui.addDirPrompt(screen);
    if (!prompt || stint.prompts.addingFolder || !isInside(resolve(home), resolve(prompt.path))) return;
    stint.prompts.addingFolder = true;
    stint.keyboard
      .take(async (io) => {
        // Its turn may come when another folder is asked for.
        const now = ui.addDirPrompt(io.screen());
        if (now && isInside(resolve(home), resolve(now.path))) await ui.answerAddDir(io, true);
      })
      .catch(() => {})
      .finally(() => {
        stint.prompts.addingFolder = false;
      });
  }

  /** The person may be writing their answer to what was open before the program drew itself anew. */
  const stillOpen = <Open>(screen: Screen, ui: AgentProvider["screen"], open: Open): Open | undefined =>
    isHalfDrawn(screen, ui) ? open : undefined;

  /** The program can use the office's tools now: only then is it told what may need them. */
  const knowsOffice = ({ record }: Agent, stint: Stint) => {
    stint.knowsOffice = true;
    if (stint.ready) mailbox.started(record.id);
  };

  return {
    knowsOffice,
    /** Reads one screen, in a fixed order. */
    read(agent: Agent, stint: Stint) {
      // Told to end, it may still draw itself; its prompts are taken back when it is gone.
      if (stint.stopping) return;
      const provider = providerOf(agent.record);
      const screen = stint.screen();
      giveBackRefused(stint, provider);
      heldPermission(agent, stint, provider, screen);
      permissionMode(agent, provider, screen);
      afterLimit(agent, provider, screen);
      remoteControl(agent, stint, provider, screen);
      if (provider.screen.inputReady(screen)) {
        if (!stint.ready) {
          if (!agent.record.trusted) {
            agent.record.trusted = true;
            roster.persistNews();
            for (const other of roster.all()) {
              if (other.stint?.prompts.asks.trust)
                trust(other, other.stint, providerOf(other.record), other.stint.screen());
            }
          }
          onReady(agent);
          stint.later(REMOTE_MS, () => {
            stint.remoteSilent = true;
            remoteControl(agent, stint, provider, stint.screen());
          });
          if (!services.usesOffice(provider)) stint.knowsOffice = true;
          else stint.later(OFFICE_MS, () => knowsOffice(agent, stint));
        }
        stint.ready = true;
        if (stint.knowsOffice) mailbox.started(agent.record.id);
      }
      trust(agent, stint, provider, screen);
      addedFolder(stint, provider, screen);
      // What it asked is still to be answered.
      if (provider.screen.promptWaits(screen)) return;
      const { screen: ui } = provider;
      const { question, plan } = stint.prompts.asks;
      const { asked } = agent.turn;
      // Of all that it asked, those questions that its screen shows; a small terminal may show too little of them.
      const shows = (questions: (typeof asked)[number]) => questions.some((one) => ui.showsQuestion(one)(screen));
      const last = question?.length ? question : (asked.at(-1) ?? []);
      const open = ui.parseAsk(screen) && (asked.findLast(shows) ?? last);
      asksNow(agent, stint, "question", open ?? stillOpen(screen, ui, question));
      asksNow(agent, stint, "plan", ui.planMenu(screen)?.options ?? stillOpen(screen, ui, plan));
    },
    /** Looks for a remote link in what was just printed, which the screen may never show. */
    readOutput(agent: Agent, text: string) {
      const { stint, record } = agent;
      if (!stint || stint.remoteLink || !record.options?.remote) return;
      const printed = stint.lastOutputText + text;
      stint.lastOutputText = printed.slice(-LINK_CHARS);
      const found = providerOf(record).screen.readRemote(printed);
      if (found && "link" in found) stint.remoteLink = found.link;
    },
    /** Takes back what was shown of a stint that is over. */
    stintOver(agent: Agent, stint: Stint) {
      for (const kind of askKinds) asksNow(agent, stint, kind);
      if (stint.sideQuestion.shown) push("btw", agent.record.id, null);
      // Its link went with it.
      tellRemote(push, agent, remoteState(agent.record.options?.remote === true, null));
      attention.refresh();
    },
    /** Tells a window that opens late what stands open. */
    replay() {
      const running = roster.running();
      for (const { record } of running) {
        const parent = record.parent && roster.byId(record.parent)?.record;
        if (parent && !record.taskEnd) push("agent-event", arrival(parent, record));
      }
      for (const { record, stint } of running) {
        const { id: agentId, sessionId } = record;
        for (const [subagentId, subagentType] of stint.subagents)
          push("agent-event", { type: "subagent-start", agentId, sessionId, subagentId, subagentType });
      }
      for (const agent of running) {
        const { stint } = agent;
        const { asks } = stint.prompts;
        for (const kind of askKinds) if (kind in asks) tell(agent, kind, asks[kind]);
        // The next looks at the screen offer these again.
        stint.menus.again();
        stint.sideQuestion.shown = "";
      }
      for (const agent of roster.all()) if (agent.mode) tellMode(push, agent, agent.mode);
      for (const { record, remote } of roster.all()) if (remote.state !== "off") push("remote", record.id, remote);
      // An idle program prints no figures: the new window would know neither model nor cost.
      for (const { record, turn } of roster.all()) {
        if (!turn.stats) continue;
        push("agent-stats", record.id, turn.stats);
        const alert = budgetAlert(0, turn.stats.costUsd, record.options?.budgetUsd);
        if (alert) push("budget-alert", record.id, alert);
      }
    },
  };
}

const saysNothing = ({ label, remoteNote }: AgentProvider) =>
  `${label} says nothing about remote control. ${remoteNote}`;

export function tellRemote(push: Push, agent: Agent, state: RemoteState): void {
  if (JSON.stringify(state) === JSON.stringify(agent.remote)) return;
  agent.remote = state;
  push("remote", agent.record.id, state);
}

function remoteState(asked: boolean, read: { link: string } | { unavailable: string } | null): RemoteState {
  if (!asked) return { state: "off" };
  if (!read) return { state: "starting" };
  return "link" in read ? { state: "on", link: read.link } : { state: "unavailable", reason: read.unavailable };
}
