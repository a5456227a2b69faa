/*
 * Builds the table of requests that pages may make about agents: a handler brings its arguments
 * into form where needed and hands the work to one of the agents' parts. Handlers that need an
 * agent look it up in the roster on every call, because it may have gone since the page was drawn.
 * Depending on the request, a missing agent is refused with a message, passed over in silence or
 * answered with an empty result. Texts that the person wrote are also given to `unsent`, together
 * with the promise of their delivery. Keys, sizes and buffers for an id that no agent has go to
 * the shells, if there are any.
 */
import type { Asker, Handlers } from "../../bridge/table";
import type { LeftoverChoice, RemovalMode } from "../../shared/agents";
import { isRecord, wordOf } from "../../shared/clean";
import type { PermissionDecision } from "../../shared/events";
import { Refusal } from "../../shared/refusal";
import { steadyNow } from "../base/clock";
import { isFolder } from "../base/files";
import { unmerged, unmergedBeside } from "../git/unmerged";
import type { Agent } from "./agent";
import type { Attention } from "./asks/attention";
import type { Menus } from "./asks/menus";
import type { Permissions } from "./asks/permissions";
import type { Hiring } from "./crew/hire";
import type { Lifecycle } from "./crew/lifecycle";
import type { Moving } from "./crew/moving";
import type { Remove } from "./crew/remove";
import type { Roster } from "./crew/roster";
import type { AgentsParts } from "./deps";
import { profileOf } from "./doing/profile";
import type { Watch } from "./doing/screenWatch";
import type { Processes } from "./program/processes";
import type { AgentTerminals } from "./program/terminal";
import type { Chat } from "./talk/chat";
import type { Control } from "./talk/control";
import type { Pastes } from "./talk/pastes";
import type { Rewind } from "./talk/rewind";
import { toMessageBox } from "./talk/toMessageBox";

interface AgentServices {
  attention: Attention;
  roster: Roster;
  hiring: Hiring;
  lifecycle: Lifecycle;
  moving: Moving;
  remove: Remove;
  chat: Chat;
  control: Control;
  menus: Menus;
  rewind: Rewind;
  terminals: AgentTerminals;
  permissions: Permissions;
  watch: Watch;
  processes: Processes;
  pastes: Pastes;
}

type RequestDeps = Pick<AgentsParts, "push" | "unsent" | "providerOf" | "shells" | "services">;

/** What a page may ask of the agents. Its arguments are only its word, so each is brought into its form first. */
export function agentRequests(parts: AgentServices, deps: RequestDeps): Handlers {
  const { push, unsent, providerOf, shells, services } = deps;
  const {
    attention,
    roster,
    hiring,
    lifecycle,
    moving,
    remove,
    chat,
    control,
    menus,
    rewind,
    terminals,
    permissions,
    watch,
    processes,
    pastes,
  } = parts;
  // For requests where the person has to learn that nothing happened. Handlers for which a missing
  // agent is no problem ask `roster.byId` themselves and skip the work.
  const known = (id: string, refusal: string): Agent => {
    const agent = roster.byId(id);
    if (!agent) throw new Refusal(refusal);
    return agent;
  };
  // Differs from `known` only in its message: it doesn't look at `stint`, so the called part must
  // itself cope with an agent that has no program.
  const running = (id: string) => known(id, "That agent is not running.");
  // Checked at the time of the request, as a folder that a page still lists may have been deleted
  // meanwhile. The type check comes first, so `isFolder` only gets strings.
  const folderOf = (folder: unknown): string => {
    if (typeof folder !== "string" || !isFolder(folder)) throw new Refusal("That folder is not there any more.");
    return folder;
  };
  // Made anew for each request, because it is bound to the page that asked as well as to the
  // agent.
  const giveBack = (asker: Asker, { record }: Agent) => toMessageBox({ push, unsent }, asker, record);
  /** The person's own words on a card may outlive its page, as a message does. */
  const answering = (id: string, words: (string | undefined)[], said: Promise<void>) => {
    // Skips answers without words. Several texts of one card share the one promise, which goes
    // back unchanged, so the caller still sees its failure.
    for (const text of words) if (text) unsent.sending(id, text, said);
    return said;
  };

  return {
    "list-agents": () => lifecycle.listed(),
    "agents:seen": (_asker, ids) => push("seen", Array.isArray(ids) ? ids.map(String) : []),
    "agents:waits": () => attention.waits(),
    "hire:leftover": (_asker, folder, name, inPlace) => hiring.leftover(String(folder), String(name), Boolean(inPlace)),
    "add-agent": (_asker, folder, options, name, base, leftover) =>
      hiring.hire({
        folder: folderOf(folder),
        options: isRecord(options) ? options : {},
        name: wordOf(name),
        base: wordOf(base),
        leftover: oneOf<LeftoverChoice>(leftover, ["replace", "reuse"]),
      }),
    "resume-session": (_asker, folder, id) => hiring.resume(folderOf(folder), id),
    "clone-agent": (_asker, id, model) => hiring.clone(known(id, "Unknown agent."), wordOf(model)),
    "rename-agent": (_asker, id, name) => lifecycle.rename(known(id, "Unknown agent."), name),
    "set-group": (_asker, id, group) => {
      // A group that is null or undefined becomes the empty string, and an unknown agent is left
      // alone without a refusal.
      const agent = roster.byId(id);
      if (agent) lifecycle.setGroup(agent, group ?? "");
    },
    "agent-reconfigure": (_asker, id, change) =>
      lifecycle.reconfigure(running(id), { model: wordOf(change?.model), effort: wordOf(change?.effort) }),
    "agent-set-role": (_asker, id, role) => lifecycle.setRole(running(id), role ?? null),
    "agent:set-remote": (_asker, id, on) => lifecycle.setRemote(known(id, "No such agent."), Boolean(on)),
    "agent:restart": (_asker, id) => lifecycle.restart(known(id, "No such agent.")),
    "agent:sleep": (_asker, id) => lifecycle.sleep(known(id, "No such agent.")),
    "agent-set-account": (_asker, id, account) => moving.move(known(id, "Unknown agent."), account),
    "accounts:agents": () => moving.listed(),
    "accounts:switch-all": (_asker, account, stopWorking, ids) =>
      moving.switchAll(
        wordOf(account) ?? "",
        Boolean(stopWorking),
        Array.isArray(ids) ? ids.filter((id) => typeof id === "string") : undefined,
      ),
    "accounts:switch-stop": () => moving.stopSwitch(),
    "wake-agent": async (_asker, id) => {
      const agent = roster.byId(id);
      if (agent) await lifecycle.wake(agent);
    },
    "remove-agent": (_asker, id, mode, seen) =>
      remove(id, oneOf<RemovalMode>(mode, ["keep-worktree", "discard"]), false, seen),
    "agent:unmerged": async (_asker, id) => {
      // Null tells the page that there is no such agent, as opposed to an agent with nothing
      // unmerged.
      const record = roster.byId(id)?.record;
      if (!record) return null;
      const { repoPath, branch, base } = record;
      // Has to come first: the search beside the branch takes this result as its input.
      const own = await unmerged(repoPath, branch ?? "", base);
      return { ...own, others: await unmergedBeside(repoPath, own, services.ask.commitsOf(record.id)) };
    },
    "list-history": (_asker, folder, all) => lifecycle.history(String(folder), all === true),
    "agent:profile": (_asker, id) => profileOf(known(id, "That agent is not there any more."), { providerOf }, roster),

    "chat:send": (asker, id, text, now) => {
      const agent = known(id, "That agent is not running. Wake it first.");
      const words = String(text ?? "");
      // The sending starts before `unsent` hears of it, since `unsent` needs its promise. Only a
      // real `true` counts as `now`; any other value leaves it off.
      const said = chat.send(asker, agent, words, giveBack(asker, agent), now === true);
      unsent.sending(id, words, said);
      return said;
    },
    "chat:interrupt": (asker, id, restore) => {
      const agent = roster.byId(id);
      if (agent) chat.stop(agent, giveBack(asker, agent), wordOf(restore));
    },
    "chat:unqueue": async (asker, id) => {
      const agent = roster.byId(id);
      // The texts go two ways: each is given back through `unsent`, and the whole list is the
      // answer to the page. Without an agent the list is empty, so the loop never reaches
      // `agent!`.
      const taken = agent ? await chat.takeBack(agent) : [];
      for (const text of taken) unsent.giveBack(asker, agent!.record, text, "queue");
      return taken;
    },
    pasted: (_asker, text) => pastes.add(text ?? ""),
    "chat:cycle-mode": async (_asker, id) => {
      const agent = roster.byId(id);
      if (agent) await control.cycleMode(agent);
    },
    "chat:set-mode": (_asker, id, mode) => control.setMode(running(id), mode),
    "rewind-to": (asker, id, text, message) => {
      // Looked up once, so that the rewind and the giving back concern the same agent even if the
      // roster changes meanwhile.
      const agent = running(id);
      return rewind(agent, text, wordOf(message), giveBack(asker, agent));
    },

    "menu:answer": (_asker, id, option, read) => menus.answer(running(id), Number(option), wordOf(read)),
    "menu:cancel": async (_asker, id, read) => {
      const agent = roster.byId(id);
      if (agent) await menus.cancel(agent, wordOf(read));
    },
    "answer-plan": (_asker, id, option, feedback, read) =>
      answering(id, [wordOf(feedback)], menus.answerPlan(running(id), Number(option), wordOf(feedback), wordOf(read))),
    "answer-question": (_asker, id, given, read) => {
      // A malformed answer is turned into one without picks, not dropped: dropping it would move
      // the later answers to the wrong questions.
      const answers = Array.isArray(given) ? given.map(cleanAnswer) : [];
      const words = answers.map(({ other }) => other);
      return answering(id, words, menus.answerQuestions(running(id), answers, wordOf(read)));
    },
    "answer-trust": async (_asker, id, trust) => {
      const agent = roster.byId(id);
      if (agent) await menus.answerTrust(agent, trust === true);
    },
    "need:cancel": (_asker, id, read) => menus.cancelNeed(known(id, "That is no longer open."), wordOf(read)),
    "btw:close": async (_asker, id) => {
      const agent = roster.byId(id);
      if (agent) await menus.closeAside(agent);
    },
    decide: (_asker, id, decision) => {
      // Here the id goes straight to the permissions and isn't looked up in the roster. A decision
      // of an unknown form is dropped without an error, so the request stays undecided.
      if (isDecision(decision)) permissions.decide(String(id), decision);
    },

    "pty-watch": (_asker, id, shows) => {
      // Counts the views that show this terminal. It stops at 0, so a surplus "hidden" does no
      // lasting harm: at 0 it gives max(0, -1) = 0, and the next "shown" makes 1 again.
      const agent = roster.byId(id);
      if (agent) agent.views = Math.max(0, agent.views + (shows ? 1 : -1));
    },
    "pty-write": (_asker, id, data) => {
      // Agents and shells share these channels, and the roster decides: an id that it doesn't know
      // is taken for a shell's.
      const agent = roster.byId(id);
      if (agent) terminals.write(agent, data);
      else shells?.write(id, data);
    },
    "pty-resize": (_asker, id, cols, rows) => {
      const agent = roster.byId(id);
      if (agent) terminals.resize(agent, cols, rows);
      else shells?.resize(id, cols, rows);
    },
    "pty-buffer": (_asker, id) => {
      // The page gets a buffer in any case: with neither an agent nor a shell it is an empty one
      // that ends at 0.
      const agent = roster.byId(id);
      return agent ? terminals.buffer(agent) : (shells?.buffer(id) ?? { text: "", end: 0 });
    },
    "procs:list": (_asker, id) => {
      // No pid means that no program runs or that it hasn't started yet, so there is nothing below
      // it to list.
      const pid = roster.byId(id)?.stint?.pid;
      return pid === undefined ? [] : processes.list(pid);
    },
    "procs:stop": (_asker, id, pid) => {
      // The agent's own program is passed along as the root, so the page names only the process to
      // stop and can't choose the root.
      const program = roster.byId(id)?.stint?.pid;
      return program === undefined ? false : processes.stop(program, Number(pid));
    },
    peek: (_asker, ids, talk) => terminals.peek(Array.isArray(ids) ? ids.map(String) : [], talk === true),
    ...(process.env.QM_DEBUG && { "debug:screen": (_asker, id) => describeScreen(roster.byId(id), providerOf) }),
    // Tells the open permissions and the watched state again, for a page that has missed what was
    // told before.
    resync: () => {
      permissions.replay();
      watch.replay();
    },
  };
}

/** What a developer wants to know of an agent that doesn't do what it should. */
function describeScreen(agent: Agent | undefined, providerOf: RequestDeps["providerOf"]): string {
  // An agent without a running program has no screen to describe.
  if (!agent?.stint) return "";
  const { stint, turn, record } = agent;
  const { screen: ui } = providerOf(record);
  // Taken once, so that the judgements below and the printed text speak of the same moment.
  const screen = stint.screen();
  // `rewinding` goes through JSON, which escapes line breaks in the message and so keeps all facts
  // on one line; without a rewind it reads `undefined`.
  const facts = {
    activity: turn.activity,
    session: record.sessionId,
    rewinding: JSON.stringify(stint.rewind && { text: stint.rewind.message.text, at: stint.rewind.at }),
    lastOutputAgo: steadyNow() - stint.lastOutput,
    working: ui.looksWorking(screen),
    inputReady: ui.inputReady(screen),
  };
  const words = Object.entries(facts).map(([name, value]) => `${name}=${value}`);
  return `${screen.text}\n--- ${words.join(" ")}`;
}

/**
 * Compares strictly and returns the word from the list: "discard" stays "discard", while
 * "Discard", 1 or null give undefined, which callers treat as no choice made.
 */
const oneOf = <Word extends string>(value: unknown, words: readonly Word[]): Word | undefined =>
  words.find((word) => word === value);

/**
 * An object passes by its `option` alone, which must be a whole number: `{ option: 2 }` passes, `{
 * option: "2" }` doesn't. Whether such an option exists isn't checked here.
 */
const isDecision = (value: unknown): value is PermissionDecision =>
  value === "allow" || value === "deny" || (isRecord(value) && Number.isInteger(value.option));

/**
 * Never throws, whatever the page sent: `{ picks: [0, -1, 1.5, "2", 3], other: 5 }` becomes `{
 * picks: [0, 3] }`, and a value that is no record becomes `{ picks: [] }`.
 */
const cleanAnswer = (value: unknown) => {
  const { picks, other } = isRecord(value) ? value : {};
  // Without a text the key `other` is left out altogether, as spreading `false` adds nothing. An
  // empty text is kept.
  return {
    picks: Array.isArray(picks) ? picks.filter((pick) => Number.isInteger(pick) && pick >= 0) : [],
    ...(typeof other === "string" && { other }),
  };
};
