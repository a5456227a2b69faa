// The agents' domain with stand-in programs behind it, for tests.
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { type StandinOptions, type Standins, startStandins } from "../../../tests/support/standins";
import type { Args, AskChannel, Handlers, Push, PushChannel, TellChannel } from "../../bridge/table";
import { DEFAULT_PREFS } from "../../shared/preferences";
import type { AgentProvider, EventHandle, LaunchInput, MenuState, ScreenMenu } from "../providers/provider";
import { answerMenu } from "../providers/shared/answerMenu";
import { createUsage } from "../usage/usage";
import type { AgentsDeps } from "./deps";
import { type Agents, createAgents } from "./index";

export interface Office {
  home: string;
  /** A project folder without git. */
  project: string;
  agents: Agents;
  standins: Standins;
  deps: AgentsDeps;
  /** Requests of the held event source that were decided. */
  decided: [string, unknown][];
  /** Every push so far, as [channel, …arguments]. */
  pushes: unknown[][];
  /**
   * Only the arguments, without the channel's name, in the order of the pushes.
   */
  of<C extends PushChannel>(channel: C): Args<C>[];
  /** Asks as a window would. */
  ask<C extends AskChannel | TellChannel>(
    channel: C,
    ...args: Args<C>
  ): Promise<Awaited<ReturnType<NonNullable<Handlers[C]>>>>;
  /**
   * Gives the first truthy result of `look`, so 0 and an empty string count as not there yet.
   */
  until<T>(look: () => T | undefined | null | false, ms?: number): Promise<T>;
  close(): Promise<void>;
}

export async function openOffice(options: StandinOptions = {}, change: (deps: AgentsDeps) => void = () => {}) {
  const home = mkdtempSync(join(tmpdir(), "qm-agents-"));
  const project = join(home, "My App");
  mkdirSync(project);
  const standins = await startStandins(options);
  const pushes: unknown[][] = [];
  const decided: [string, unknown][] = [];
  // Notes the push instead of sending it. The array is shared with the office, so a test also sees
  // pushes that come later.
  const push = ((...args: unknown[]) => void pushes.push(args)) as Push;
  const nothing = () => {};
  const source: EventHandle = {
    url: "http://127.0.0.1:9/hook",
    decide: (id, decision) => void decided.push([id, decision]),
    dismiss: nothing,
    // With nothing pending, `seemsBusy` takes an agent at a permission prompt for busy, so a
    // cut-off can end that turn.
    hasPending: () => false,
    close: nothing,
  };
  const deps: AgentsDeps = {
    home,
    environment: { ...process.env, ...standins.env, HOME: home },
    push,
    // A push meant for one window lands in the same list as those for all.
    pushTo: () => push,
    preferences: () => DEFAULT_PREFS,
    providerOf: () => provider,
    eventsOf: () => source,
    eventSources: () => [source],
    binFor: () => standins.env.QM_CLAUDE_BIN!,
    chats: { follow: nothing, clearNow: nothing, forget: nothing },
    mailbox: {
      restarting: nothing,
      started: nothing,
      ready: nothing,
      busy: nothing,
      turnEnded: nothing,
      looksIdle: nothing,
      gone: nothing,
    },
    accounts: { assign: nothing, envFor: () => ({}) },
    identityFor: () => ({}),
    rememberProject: nothing,
    usage: createUsage(home),
    desktop: {
      hidden: true,
      focused: () => false,
      notify: nothing,
      setBadge: nothing,
      keepAwake: () => ({ stop: nothing }),
      comeForward: nothing,
    },
    sleepBlocker: async () => "",
    noteRunning: nothing,
  };
  // Runs before the agents are created, so a test can replace any dependency before the domain
  // reads it.
  change(deps);
  const agents = createAgents(deps);
  const office: Office = {
    home,
    project,
    agents,
    standins,
    deps,
    decided,
    pushes,
    // Filters anew at each call, so an earlier result doesn't grow with later pushes.
    of: (channel) => pushes.filter(([name]) => name === channel).map(([, ...args]) => args) as never,
    // Handlers get the asking window as their first argument. As this is async, one that throws at
    // once also rejects the promise.
    ask: async (channel, ...args) =>
      (agents.requests[channel] as (...all: unknown[]) => never)({ id: "window" }, ...args),
    // Looks every 20 ms. The error prints the source of `look`, which tells what was awaited.
    async until(look, ms = 10_000) {
      for (const end = Date.now() + ms; Date.now() < end; await new Promise((resolve) => setTimeout(resolve, 20))) {
        const found = look();
        if (found) return found;
      }
      throw new Error(`Waited ${ms} ms for ${look}`);
    },
    // The agents close before the programs they talk to, and the folder goes last, when neither
    // should need it. Removal is retried, as a file in it may still be held for a moment.
    async close() {
      await agents.close();
      await standins.close();
      rmSync(home, { recursive: true, force: true, maxRetries: 5, retryDelay: 50 });
    },
  };
  return office;
}

// The stand-in's screen, read just as far as the tests go.

const ruled = (line = "") => /^─{8}/.test(line);
/**
 * Blank rows at the end are cut, so that the last row is the last one drawn.
 */
const rowsOf = (screen: string) => screen.trimEnd().split("\n");

/** The input box when it is the last thing drawn. */
function boxOf(screen: string): string | null {
  // The last row is the footer, and the one above it must be the box's lower rule. With a rule, "❯
  // hi", a rule and a footer, `end` is 2, `top` is 0 and the text is "hi". Null means no box, an
  // empty string an empty one.
  const rows = rowsOf(screen);
  const end = rows.length - 2;
  if (!ruled(rows[end])) return null;
  const top = rows.slice(0, end).findLastIndex(ruled);
  const inside = rows.slice(top + 1, end);
  if (top < 0 || !inside[0]?.startsWith("❯")) return null;
  const text = inside
    .map((row) => row.slice(2))
    .join("\n")
    .trim();
  // The hint about queued messages stands in the box but nobody typed it, so it counts as empty.
  return text.startsWith("Press up to edit") ? "" : text;
}

/**
 * A screen with an input box has no menu, so `inputReady` and `anyMenu` are never both true for
 * one screen.
 */
function menuOf(screen: string): ScreenMenu | null {
  if (boxOf(screen) !== null) return null;
  const rows = rowsOf(screen);
  // Everything below the last rule, or the whole screen if there is none, less its first column.
  const block = rows.slice(rows.findLastIndex(ruled) + 1).map((row) => row.slice(1));
  // The row "❯ 2. No" is an option and is later shown as "No". The trust question's answers are
  // also known without a number.
  const options = block.filter((row) => /^[❯ ] (\d\. |No, exit|Yes, I trust)/.test(row));
  // A single such row may be ordinary output, so it takes two to make a menu.
  if (options.length < 2) return null;
  const head = block.slice(0, block.indexOf(options[0]!)).filter((row) => row.trim());
  return {
    title: head[0] ?? "",
    context: head.slice(1).join("\n"),
    options: options.map((row) => row.replace(/^[❯ ] (\d\. )?/, "")),
    highlighted: options.findIndex((row) => row.startsWith("❯")),
    hint: block.at(-1) ?? "",
  };
}

const menuTitled = (title: string) => (screen: string) => {
  const menu = menuOf(screen);
  return menu?.title === title ? menu : null;
};
const trustMenu = menuTitled("Trust this folder?");
const planMenu = menuTitled("Ready to code?");
/**
 * Cuts a menu down to the highlighted row, and keeps null where the menu isn't on the screen.
 */
const state = (menu: ScreenMenu | null): MenuState | null => menu && { highlighted: menu.highlighted };

/**
 * From the words in the footer to the names of the permission modes.
 */
const footerModes: Record<string, string> = {
  manual: "default",
  "accept edits": "acceptEdits",
  plan: "plan",
  auto: "auto",
};
/**
 * "plan mode on" and "accept edits on" both match, as "mode" may be left out. A footer without a
 * known mode gives null.
 */
const readMode = (screen: string) =>
  footerModes[/(manual|accept edits|plan|auto) (?:mode )?on/.exec(rowsOf(screen).at(-1)!)?.[1] ?? ""] ?? null;

export const provider = {
  id: "claude",
  label: "Claude Code",
  models: [{ value: "opus", label: "Opus" }],
  liveModes: ["default", "acceptEdits", "plan", "auto"],
  relaunchModes: ["dontAsk"],
  capabilities: { budget: true, remote: true },
  transcript: {
    // Looks for the session's id in `.started` in the folder above the agent's, which is the home
    // folder for an agent in `project`. Without that file no conversation exists yet.
    exists: ({ sessionId, cwd }) => {
      try {
        return readFileSync(join(cwd, "..", ".started"), "utf8").includes(sessionId);
      } catch {
        return false;
      }
    },
    forgetInstructions: () => {},
    forkedSession: () => null,
    readAll: () => [],
    subagents: () => [],
  } as Partial<AgentProvider["transcript"]>,
  // The settings file carries the hook's address and the agent's token to the program; `args`
  // passes its path on, so this has to run first.
  async prepare({ dir, hookUrl, agentToken }) {
    mkdirSync(dir, { recursive: true });
    const settingsFile = join(dir, "settings.json");
    writeFileSync(settingsFile, JSON.stringify({ hookUrl, agentToken, hooks: {} }));
    return { settingsFile, env: {} };
  },
  args: ({ agent, files, options }: LaunchInput) => [
    agent.started ? "--session-id" : "--session-id",
    agent.sessionId,
    "--settings",
    files.settingsFile!,
    ...(options.model ? ["--model", options.model] : []),
    "--permission-mode",
    options.permissionMode ?? "manual",
  ],
  screen: {
    // The first context line is the folder's path. The second option, index 1, is yes, and
    // `answerTrust` counts on the same order.
    trustPrompt: (screen: string) => {
      const menu = trustMenu(screen);
      return menu && { path: menu.context.split("\n")[0]!, highlighted: menu.highlighted === 1 ? "yes" : "no" };
    },
    answerTrust: (io, trust) => answerMenu(io, (screen) => state(trustMenu(screen)), trust ? 1 : 0),
    inputReady: (screen) => boxOf(screen) !== null,
    looksWorking: (screen) => /esc to interrupt/.test(screen),
    anyMenu: (screen) => menuOf(screen) !== null,
    planMenu,
    genericMenu: menuOf,
    answerMenu,
    parseAsk: () => null,
    readMode,
    autoUnavailable: () => false,
    // Each press moves to the next mode, and the wait lets the screen follow before it is read
    // again. Five presses are enough to go round the four live modes. If the mode is already
    // shown, no key is sent.
    async setMode(io, mode) {
      for (let press = 0; press < 5 && readMode(io.screen()) !== mode; press++) {
        io.write("\x1b[Z");
        await io.sleep(100);
      }
      return readMode(io.screen()) === mode;
    },
    rewindList: () => null,
    btwOverlay: () => null,
    // No box and an empty box look the same here; `inputReady` tells them apart.
    typedText: (screen) => boxOf(screen) ?? "",
    lastLine: (screen) =>
      rowsOf(screen)
        .findLast((row) => row.trim())
        ?.trim() ?? "",
  } as Partial<AgentProvider["screen"]>,
  keys: {
    // Bracketed paste: line breaks in the text are taken as text and don't submit it.
    paste: (text) => `\x1b[200~${text}\x1b[201~`,
    submit: "\r",
    submitDelayMs: 60,
    clearInput: "\x15",
    editQueued: "\x1b[A",
    // Queued messages are first fetched back into the box, then the box is cleared, one key for
    // each call. The raw screen is checked first, because `boxOf` reports that hint as empty. Null
    // means there is nothing left to press.
    unqueueStep: (screen, started) => {
      if (/❯ Press up to edit queued/.test(screen)) return "\x1b[A";
      return started && boxOf(screen) ? "\x15" : null;
    },
    cancel: "\x1b",
    nextMode: "\x1b[Z",
    // biome-ignore lint/suspicious/noThenProperty: the provider's word for the keys that follow
    interrupt: { first: "\x1b", then: [[600, "\x1b"]] },
    // Counts the marks, because one from an earlier turn may still be on the screen.
    interrupted: (before, now) => now.split("Interrupted ·").length > before.split("Interrupted ·").length,
  } as AgentProvider["keys"],
} as AgentProvider;
