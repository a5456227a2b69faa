// The person's settings. A new one is a line in this table: its value at first, and what is kept of a given one.
import { entriesOf, isRecord } from "./clean";
import type { Account } from "./projects";
import { DEFAULT_PROVIDER, isProviderId, PROVIDER_IDS } from "./providers";
import { isWorkflowId } from "./workflows/definition";
import { isDial, type WorkflowPrefs } from "./workflows/prefs";

/** Their file has them in this order. */
const SETTINGS = group({
  notifications: oneOf(["all", "attention", "off"], "all"),
  keepAwake: flag(true),
  wrapUp: flag(true),
  openPagesInApp: flag(true),
  agentBrowser: flag(true),
  openPreviewOnBrowse: flag(false),
  libraryEnabled: flag(true),
  officeLife: flag(true),
  updateMirror: flag(true),
  /** Minutes of quiet after which an agent is put to sleep; 0 never. */
  sleepIdleMinutes: wholeUpTo(1440, 30),
  todoTracking: oneOf(["deferred", "full"], "deferred"),
  todoListLimit: wholeUpTo(1000, 0),
  subagents: group({ maxDepth: clampedTo(4, 2), maxRunning: clampedTo(10, 3) }),
  setup: group({
    done: flag(false),
    defaultProvider: setting("", (given, current) => (given === "" || isProviderId(given) ? given : current)),
  }),
  providers: setting({}, cleanPrograms),
  seenVersion: setting("", (given, current) =>
    typeof given === "string" && given.length <= 40 ? given.trim() : current,
  ),
  houseRules: textUpTo(4000),
  roleModels: setting({}, cleanRoleModels),
  defaults: group({
    provider: setting("", (given, current) => (isProviderId(given) ? given : current)),
    model: textUpTo(60),
    permissionMode: textUpTo(30),
    inPlace: flag(false),
    accounts: byProvider((id) => id.slice(0, 40)),
  }),
  accounts: setting([], cleanAccounts),
  ownNames: byProvider((name) => name.slice(0, 40).trim()),
  workflows: setting({ enabled: false, dial: "balanced", since: 0, defaults: {} }, cleanWorkflows),
});

export type Preferences = typeof SETTINGS.initial;
export const DEFAULT_PREFS: Preferences = SETTINGS.initial;

/** A window sends only the top-level keys that it changed. */
export type PreferencesPatch = Partial<Preferences>;

/** A complete record from any value; what is missing or of the wrong kind is taken from `base`. */
export const cleanPrefs = (raw: unknown, base = DEFAULT_PREFS): Preferences => SETTINGS.clean(raw, base, {});

interface Setting<Value> {
  initial: Value;
  /** What is kept of a given value; `current` is the one in force, `beside` the record in which the given one stands. */
  clean(given: unknown, current: Value, beside: Record<string, unknown>): Value;
}

function setting<Value>(initial: Value, clean: Setting<Value>["clean"]): Setting<Value> {
  return { initial, clean };
}

type ValuesOf<Settings> = { [Key in keyof Settings]: Settings[Key] extends Setting<infer Value> ? Value : never };

/** A record of settings, each cleaned by itself. */
function group<Settings extends Record<string, Setting<unknown>>>(settings: Settings): Setting<ValuesOf<Settings>> {
  const each = (value: (one: Setting<unknown>, key: string) => unknown) =>
    Object.fromEntries(Object.entries(settings).map(([key, one]) => [key, value(one, key)])) as ValuesOf<Settings>;
  return setting(
    each(({ initial }) => initial),
    (raw, current) => {
      const given = isRecord(raw) ? raw : {};
      return each((one, key) => one.clean(given[key], current[key], given));
    },
  );
}

function flag(initial: boolean) {
  return setting(initial, (given, current) => (typeof given === "boolean" ? given : current));
}

function oneOf<const Known extends string>(known: readonly Known[], initial: NoInfer<Known>) {
  return setting<Known>(initial, (given, current) => known.find((one) => one === given) ?? current);
}

function textUpTo(max: number) {
  return setting("", (given, current) => (typeof given === "string" ? given.slice(0, max) : current));
}

function wholeUpTo(max: number, initial: number) {
  return setting(initial, (given, current) => (isWhole(given) && given >= 0 && given <= max ? given : current));
}

function clampedTo(max: number, initial: number) {
  return setting(initial, (given, current) => (isWhole(given) ? Math.min(max, Math.max(1, given)) : current));
}

function isWhole(value: unknown): value is number {
  return Number.isInteger(value);
}

/** A text for each agent program; one that `clean` leaves empty has no entry. */
function byProvider(clean: (text: string) => string) {
  return setting<Record<string, string>>({}, (given, current) => {
    if (!isRecord(given)) return current;
    const texts = PROVIDER_IDS.map((id) => [id, typeof given[id] === "string" ? clean(given[id]) : ""]);
    return Object.fromEntries(texts.filter(([, text]) => text));
  });
}

type Programs = Record<string, { path: string }>;

function cleanPrograms(given: unknown, current: Programs, { claudePath }: Record<string, unknown>): Programs {
  const kept: Programs = {};
  for (const id of PROVIDER_IDS) {
    const entry = isRecord(given) ? given[id] : undefined;
    let path = isRecord(entry) ? entry.path : undefined;
    // Files from before programs could be chosen name one path.
    if (typeof path !== "string" && id === DEFAULT_PROVIDER) path = claudePath;
    const clean = typeof path === "string" ? path.slice(0, 500).trim() : current[id]?.path;
    if (clean) kept[id] = { path: clean };
  }
  return kept;
}

function cleanRoleModels(given: unknown, current: Record<string, string>): Record<string, string> {
  if (!isRecord(given)) return current;
  return Object.fromEntries(
    Object.entries(given).flatMap(([title, model]) =>
      title.length <= 60 && typeof model === "string" && model.trim() ? [[title, model.trim().slice(0, 60)]] : [],
    ),
  );
}

function cleanAccounts(given: unknown, current: Account[]): Account[] {
  if (!Array.isArray(given)) return current;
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

const MAX_PROJECTS = 200;

/** The choices per project are taken as given, so whoever changes one sends them all. */
function cleanWorkflows(raw: unknown, current: WorkflowPrefs): WorkflowPrefs {
  if (raw === undefined) return current;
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
    enabled: typeof given.enabled === "boolean" ? given.enabled : current.enabled,
    dial: isDial(given.dial) ? given.dial : current.dial,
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
