// The agent programs as the windows see them.

/** All of them, by their short names for lists. */
const BRANDS = { claude: "Claude", agy: "agy" };
export type ProviderId = keyof typeof BRANDS;
export const PROVIDER_IDS = Object.keys(BRANDS) as ProviderId[];
export const DEFAULT_PROVIDER: ProviderId = "claude";

/** What stands in lists for the program of an agent. */
export const brandOf = (id: string = DEFAULT_PROVIDER): string => (isProviderId(id) ? BRANDS[id] : id);

export function isProviderId(value: unknown): value is ProviderId {
  return PROVIDER_IDS.includes(value as ProviderId);
}

export interface Capabilities {
  permissionsInWorld: boolean;
  liveModeSwitch: boolean;
  subagents: boolean;
  rewind: boolean;
  compact: boolean;
  limits: boolean;
  accounts: boolean;
  liveLimits: boolean;
  tools: boolean;
  mail: boolean;
  clone: boolean;
  changeRole: boolean;
  chrome: boolean;
  budget: boolean;
  sideQuestion: boolean;
  nativeSkills: boolean;
  remote: boolean;
}

export interface Detection {
  state: "ready" | "needs-sign-in" | "not-installed";
  version?: string;
  path?: string;
  /** A sentence for the person, when it isn't ready. */
  hint?: string;
  /** The command line that installs the program. */
  install?: string;
}

export interface ModelEntry {
  value: string;
  label: string;
  efforts?: string[];
}

export interface ModeInfo {
  id: string;
  label: string;
  blurb: string;
  /** 24-bit RGB. */
  color: number;
  /** Five rows of "#" and ".". */
  glyph?: readonly string[];
}

export interface HireMode {
  value: string;
  label: string;
  hint: string;
}

/** What both sides know of an agent program. */
export interface ProgramTraits {
  id: ProviderId;
  label: string;
  capabilities: Capabilities;
  models: ModelEntry[];
  modes: readonly ModeInfo[];
  /** Those it can be moved to while it runs. */
  liveModes: string[];
  /** Those that it only starts with. */
  relaunchModes: string[];
  hireModes: HireMode[];
  /** Its mode for each of four levels. */
  autonomy: { ask: string; edit: string; plan: string; full: string };
  /** The file with a project's instructions that it reads. */
  handbook: string;
  /** What being continued from a phone asks of the person. */
  remoteNote: string;
}

/** One agent program, as `list-providers` answers it. */
export interface ProviderSummary extends ProgramTraits {
  detection: Detection;
  mail: MailState;
}

/** Whether a program's agents reach the office's tools: by themselves, by a connection that is up or missing, or not at all. */
export type MailState = "yes" | "connected" | "missing" | "no";

/** How a program is connected to the office: the files it changes, the command lines that do it, and a word on it. */
export interface MailPlan {
  files: string[];
  commands: string[];
  note: string;
}

/** An entry of a program's list of servers that names a program which is gone. */
export interface StaleMail {
  name: string;
  program: string;
}

/** Whether an agent's program reaches the office, and the command lines that would mend it. */
export interface OfficeCheck {
  problem: "left-behind" | "missing" | null;
  /** The one that is gone. */
  program?: string;
  commands: string[];
}

/** One entry of an agent's command palette. */
export interface SlashCommand {
  name: string;
  description: string;
  source: string;
  /** It takes words after its name. */
  args: boolean;
}

/** What the changelog says about a version. */
export interface ReleaseNotes {
  version: string;
  date?: string;
  body: string;
}

export interface AppInfo {
  version: string;
  notes?: ReleaseNotes;
}
