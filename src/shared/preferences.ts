// The person's settings: their defaults, and how any value becomes a valid record of them.
import { entriesOf, isRecord } from "./clean";
import type { Account, Preferences } from "./projects";
import { DEFAULT_PROVIDER, isProviderId, PROVIDER_IDS } from "./providers";
import { isWorkflowId } from "./workflows/definition";
import { DIALS } from "./workflows/prefs";

export const DEFAULT_PREFS: Preferences = {
  notifications: "all",
  keepAwake: true,
  wrapUp: true,
  openPagesInApp: true,
  agentBrowser: true,
  openPreviewOnBrowse: false,
  libraryEnabled: true,
  officeLife: true,
  updateMirror: true,
  sleepIdleMinutes: 30,
  todoTracking: "deferred",
  todoListLimit: 0,
  subagents: { maxDepth: 2, maxRunning: 3 },
  setup: { done: false, defaultProvider: "" },
  providers: {},
  seenVersion: "",
  houseRules: "",
  roleModels: {},
  defaults: { provider: "", model: "", permissionMode: "", inPlace: false, accounts: {} },
  accounts: [],
  ownNames: {},
  workflows: { enabled: false, dial: "balanced", since: 0, defaults: {} },
};

const MAX_PROJECTS = 200;

/** A complete record from any value; what is missing or of the wrong kind is taken from `base`. */
export function cleanPrefs(raw: unknown, base: Preferences = DEFAULT_PREFS): Preferences {
  const given = isRecord(raw) ? raw : {};
  const subagents = isRecord(given.subagents) ? given.subagents : {};
  const setup = isRecord(given.setup) ? given.setup : {};
  return {
    notifications: oneOf(given.notifications, ["all", "attention", "off"], base.notifications),
    keepAwake: flag(given.keepAwake, base.keepAwake),
    wrapUp: flag(given.wrapUp, base.wrapUp),
    openPagesInApp: flag(given.openPagesInApp, base.openPagesInApp),
    agentBrowser: flag(given.agentBrowser, base.agentBrowser),
    openPreviewOnBrowse: flag(given.openPreviewOnBrowse, base.openPreviewOnBrowse),
    libraryEnabled: flag(given.libraryEnabled, base.libraryEnabled),
    officeLife: flag(given.officeLife, base.officeLife),
    updateMirror: flag(given.updateMirror, base.updateMirror),
    sleepIdleMinutes: wholeUpTo(given.sleepIdleMinutes, 1440, base.sleepIdleMinutes),
    todoTracking: oneOf(given.todoTracking, ["deferred", "full"], base.todoTracking),
    todoListLimit: wholeUpTo(given.todoListLimit, 1000, base.todoListLimit),
    subagents: {
      maxDepth: clamped(subagents.maxDepth, 4, base.subagents.maxDepth),
      maxRunning: clamped(subagents.maxRunning, 10, base.subagents.maxRunning),
    },
    setup: {
      done: flag(setup.done, base.setup.done),
      defaultProvider:
        setup.defaultProvider === "" || isProviderId(setup.defaultProvider)
          ? setup.defaultProvider
          : base.setup.defaultProvider,
    },
    providers: cleanProviders(given, base.providers),
    seenVersion:
      typeof given.seenVersion === "string" && given.seenVersion.length <= 40
        ? given.seenVersion.trim()
        : base.seenVersion,
    houseRules: text(given.houseRules, 4000, base.houseRules),
    roleModels: isRecord(given.roleModels) ? cleanRoleModels(given.roleModels) : base.roleModels,
    defaults: cleanDefaults(given.defaults, base.defaults),
    accounts: Array.isArray(given.accounts) ? cleanAccounts(given.accounts) : base.accounts,
    ownNames: isRecord(given.ownNames) ? byProvider(given.ownNames, (name) => name.slice(0, 40).trim()) : base.ownNames,
    workflows: given.workflows === undefined ? base.workflows : cleanWorkflows(given.workflows, base.workflows),
  };
}

function flag(value: unknown, current: boolean): boolean {
  return typeof value === "boolean" ? value : current;
}

function oneOf<T extends string>(value: unknown, known: readonly T[], current: T): T {
  return known.includes(value as T) ? (value as T) : current;
}

function text(value: unknown, max: number, current: string): string {
  return typeof value === "string" ? value.slice(0, max) : current;
}

function wholeUpTo(value: unknown, max: number, current: number): number {
  return Number.isInteger(value) && (value as number) >= 0 && (value as number) <= max ? (value as number) : current;
}

function clamped(value: unknown, max: number, current: number): number {
  return Number.isInteger(value) ? Math.min(max, Math.max(1, value as number)) : current;
}

/** The texts given for agent programs, cleaned; what is empty then has no entry. */
function byProvider(given: Record<string, unknown>, clean: (value: string) => string): Record<string, string> {
  const kept: Record<string, string> = {};
  for (const id of PROVIDER_IDS) {
    const value = given[id];
    const name = typeof value === "string" ? clean(value) : "";
    if (name) kept[id] = name;
  }
  return kept;
}

function cleanProviders(given: Record<string, unknown>, current: Preferences["providers"]): Preferences["providers"] {
  const kept: Preferences["providers"] = {};
  for (const id of PROVIDER_IDS) {
    const entry = isRecord(given.providers) ? given.providers[id] : undefined;
    let path = isRecord(entry) ? entry.path : undefined;
    // Files from before programs could be chosen name one path.
    if (typeof path !== "string" && id === DEFAULT_PROVIDER) path = given.claudePath;
    const clean = typeof path === "string" ? path.slice(0, 500).trim() : current[id]?.path;
    if (clean) kept[id] = { path: clean };
  }
  return kept;
}

function cleanRoleModels(given: Record<string, unknown>): Record<string, string> {
  return Object.fromEntries(
    Object.entries(given).flatMap(([title, model]) =>
      title.length <= 60 && typeof model === "string" && model.trim() ? [[title, model.trim().slice(0, 60)]] : [],
    ),
  );
}

function cleanDefaults(raw: unknown, current: Preferences["defaults"]): Preferences["defaults"] {
  const given = isRecord(raw) ? raw : {};
  return {
    provider: isProviderId(given.provider) ? given.provider : current.provider,
    model: text(given.model, 60, current.model),
    permissionMode: text(given.permissionMode, 30, current.permissionMode),
    inPlace: flag(given.inPlace, current.inPlace),
    accounts: isRecord(given.accounts) ? byProvider(given.accounts, (id) => id.slice(0, 40)) : current.accounts,
  };
}

function cleanAccounts(given: unknown[]): Account[] {
  const kept: Account[] = [];
  for (const raw of given) {
    if (!isRecord(raw)) continue;
    const id = typeof raw.id === "string" ? raw.id.slice(0, 40) : "";
    const name = typeof raw.name === "string" ? raw.name.slice(0, 40).trim() : "";
    const provider = raw.provider === undefined ? DEFAULT_PROVIDER : raw.provider;
    // Ids become folder names.
    if (!/^[a-z0-9][a-z0-9-]*$/.test(id) || !name || !isProviderId(provider)) continue;
    if (!kept.some((account) => account.id === id)) kept.push({ id, name, provider });
  }
  return kept;
}

/** The choices per project are taken as given, so whoever changes one sends them all. */
function cleanWorkflows(raw: unknown, current: Preferences["workflows"]): Preferences["workflows"] {
  const given = isRecord(raw) ? raw : {};
  const off = entriesOf(given.off)
    .map(
      ([project, ids]) =>
        [project, Array.isArray(ids) ? ids.filter((id) => isWorkflowId(id)).slice(0, 50) : []] as const,
    )
    .filter(([project, ids]) => project && ids.length > 0);
  const offAll = Array.isArray(given.offAll)
    ? given.offAll.filter((project) => typeof project === "string" && project !== "")
    : [];
  return {
    enabled: flag(given.enabled, current.enabled),
    dial: oneOf(given.dial, DIALS, current.dial),
    since: typeof given.since === "number" && given.since >= 0 ? given.since : current.since,
    defaults: Object.fromEntries(
      entriesOf(given.defaults)
        .filter((entry): entry is [string, string] => entry[0] !== "" && isWorkflowId(entry[1]))
        .slice(0, MAX_PROJECTS),
    ),
    ...(off.length > 0 && { off: Object.fromEntries(off.slice(0, MAX_PROJECTS)) }),
    ...(offAll.length > 0 && { offAll: offAll.slice(0, MAX_PROJECTS) }),
  };
}
