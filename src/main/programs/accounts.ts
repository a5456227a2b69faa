// Further logins of agent programs, each in a config folder of its own. The empty id is a program's own login.
import { existsSync, lstatSync, mkdirSync, readFileSync, symlinkSync } from "node:fs";
import { join } from "node:path";
import { lockSync } from "proper-lockfile";
import { accountName, isUsable, OWN_LOGIN } from "../../shared/accounts";
import type { AgentRecord } from "../../shared/agents";
import { isRecord } from "../../shared/clean";
import type { Preferences } from "../../shared/preferences";
import type { Account, AccountRow } from "../../shared/projects";
import { DEFAULT_PROVIDER, type Detection } from "../../shared/providers";
import { Refusal } from "../../shared/refusal";
import type { PreferencesStore } from "../app/preferences";
import { writeWhole } from "../base/files";
import { shared } from "../base/once";
import type { AccountSupport, AgentProvider, Environment, LoginStatus } from "../providers/provider";

const MAX_NAME = 40;
/** Each question starts the program, and who is signed in changes rarely. */
const KNOWN_MS = 900_000;
/** For those who are about to work on a login. */
const SURE_MS = 5_000;
const PRIVATE = 0o600;

interface AccountsDeps {
  /** The app's home folder. */
  home: string;
  userHome: string;
  providers: readonly AgentProvider[];
  prefs: PreferencesStore;
  /** The path of a program, as a launch uses it. */
  binFor(provider: AgentProvider): string;
  /** What programs start from. */
  environment(): Promise<Environment>;
  now?(): number;
}

export type Accounts = ReturnType<typeof createAccounts>;

export function createAccounts(deps: AccountsDeps) {
  const { home, providers, prefs, now } = deps;
  const provider = (id = DEFAULT_PROVIDER as string) => providers.find((each) => each.id === id);
  const support = (id?: string): AccountSupport | undefined => provider(id)?.accounts;
  const accounts = () => prefs.get().accounts;
  const ownName = (id: string) => prefs.get().ownNames[id] || OWN_LOGIN;
  const logins = shared<LoginStatus>(KNOWN_MS, now);

  function supported(id?: string): AccountSupport {
    const found = support(id);
    if (!found) throw new Refusal("That program does not keep separate accounts.");
    return found;
  }

  /** The folder of an added account; undefined for the own login, a removed account or another program's. */
  function dirOf(providerId: string | undefined, id: string | undefined): string | undefined {
    const of = providerId ?? DEFAULT_PROVIDER;
    const known = id && support(of) && accounts().some((account) => account.id === id && account.provider === of);
    return known ? accountDir(home, id) : undefined;
  }

  /** What points a program at a login's folder. */
  function envFor(providerId: string | undefined, folder: string | undefined): Record<string, string> {
    const program = support(providerId);
    if (!folder || !program) return {};
    attempt(() => prepareAccount(folder, program));
    return program.env(folder);
  }

  /** What the app's own questions to a program run with, under that login; without a folder its own. */
  async function reach(providerId: string | undefined, folder?: string) {
    const env = { ...(await deps.environment()), ...envFor(providerId, folder) };
    return support(providerId)?.reach(env, folder) ?? { env, settings: {} };
  }

  /** The conversations that an agent needs: its own, and the one that it is to begin from. */
  const talksOf = (agent: AgentRecord) => [agent, ...(agent.forkOf ? [{ ...agent, sessionId: agent.forkOf }] : [])];

  /** Points an agent's record at a login; one that is gone means the program's own. */
  function assign(agent: AgentRecord, id: string | undefined): void {
    const folder = dirOf(agent.provider, id);
    delete agent.account;
    delete agent.configDir;
    if (folder) Object.assign(agent, { account: id, configDir: folder });
  }

  async function askStatus(of: AgentProvider, id: string): Promise<LoginStatus> {
    const signedOut = { loggedIn: false, email: "" };
    const { env } = await reach(of.id, dirOf(of.id, id));
    return of.accounts.status(deps.binFor(of), env).catch(() => signedOut);
  }

  /** Who is signed in to a login, as it was known at most that long ago. */
  const status = (of: AgentProvider, id: string, withinMs: number): Promise<LoginStatus> =>
    logins.get(`${of.id}/${id}`, () => askStatus(of, id), withinMs);

  /** Every login of every program that keeps several: its own first, then the added ones. */
  const everyLogin = () =>
    providers.flatMap((of) => {
      const own: Account = { id: "", name: ownName(of.id), provider: of.id };
      const all = [own, ...accounts().filter((account) => account.provider === of.id)];
      return all.map((account) => ({ of, account, dir: dirOf(of.id, account.id) ?? of.accounts.ownHome() }));
    });

  /** Whether another login of the program has that label; `id` is the login that gets it. */
  function taken(providerId: string, label: string, id: string): boolean {
    const same = (name: string) => name.toLowerCase() === label.toLowerCase();
    if (id && same(ownName(providerId))) return true;
    return accounts().some((other) => other.provider === providerId && other.id !== id && same(other.name));
  }

  /** Refuses a login that the program doesn't have. */
  function check(providerId: string | undefined, id: string): void {
    supported(providerId);
    if (id && !dirOf(providerId, id)) throw new Refusal("That account was removed.");
  }

  return {
    support,
    dirOf,
    envFor,
    reach,
    assign,
    check,

    /** A program's logins with their config folders, its own first. */
    folders: (providerId = DEFAULT_PROVIDER as string) =>
      everyLogin().flatMap(({ of, account, dir }) => (of.id === providerId ? [{ ...account, dir }] : [])),

    /** Refuses a login on which nobody can work. Many may ask at once, of the same one. */
    async checkSignIn(providerId: string | undefined, id: string): Promise<void> {
      check(providerId, id);
      const of = provider(providerId)!;
      if (isUsable(await status(of, id, SURE_MS))) return;
      const name = accountName(accounts(), id, of.id, prefs.get().ownNames);
      throw new Refusal(`${name} is signed out. Sign in to it first, in Settings under Accounts.`);
    },

    /** Makes a further login of a program, still signed out, and gives its id. */
    add(providerId: string, name: string): string {
      const program = supported(providerId);
      const label = labelOf(name);
      const same = ({ provider: of, name: other }: Account) =>
        of === providerId && other.toLowerCase() === label.toLowerCase();
      if (accounts().some(same)) throw new Refusal("An account with that name exists.");
      const account: Account = {
        // The folder of one that was removed still holds its sign-in.
        id: accountId(label, (id) => accounts().some((each) => each.id === id) || isThere(accountDir(home, id))),
        name: label,
        provider: providerId,
      };
      prepareAccount(accountDir(home, account.id), program);
      prefs.change({ accounts: [...accounts(), account] });
      return account.id;
    },

    /** Gives a login another label; nothing else of it changes. */
    rename(id: string, name: string, providerId: string): Preferences {
      if (!id && !provider(providerId)) throw new Refusal("That program is not known.");
      const label = labelOf(name);
      const account = accounts().find((each) => each.id === id);
      if (id && !account) throw new Refusal("That account was removed.");
      if (taken(account?.provider ?? providerId, label, id)) throw new Refusal("An account with that name exists.");
      if (!account) return prefs.change({ ownNames: { ...prefs.get().ownNames, [providerId]: label } });
      return prefs.change({ accounts: accounts().map((each) => (each === account ? { ...each, name: label } : each)) });
    },

    /** Takes a login off the list; its folder and sign-in stay on disk. */
    remove(id: string, agents: readonly AgentRecord[]): Preferences {
      const names = agents.filter(({ account }) => id && account === id).map(({ name }) => name);
      if (names.length > 0) {
        const [runs, them] = names.length === 1 ? ["runs", "it"] : ["run", "them"];
        throw new Refusal(`${names.join(", ")} still ${runs} on it. Move ${them} to another account first.`);
      }
      const current = prefs.get();
      const chosen = Object.entries(current.defaults.accounts).filter(([, account]) => account !== id);
      const without = {
        accounts: current.accounts.filter((account) => account.id !== id),
        defaults: { ...current.defaults, accounts: Object.fromEntries(chosen) },
      };
      // Nothing of the removed account may come back as the value in force.
      const base = { ...current, accounts: [], defaults: { ...current.defaults, accounts: {} } };
      return prefs.change(without, base);
    },

    /** Every login, and who is signed in there at this moment. */
    async list(agents: readonly AgentRecord[]): Promise<AccountRow[]> {
      logins.clear();
      return Promise.all(
        everyLogin().map(async ({ of, account, dir }) => {
          const login = await status(of, account.id, KNOWN_MS);
          const runsOn = (agent: AgentRecord) =>
            (agent.provider ?? DEFAULT_PROVIDER) === of.id && (agent.account ?? "") === account.id;
          return { ...account, dir: dir.replace(deps.userHome, "~"), ...login, agents: agents.filter(runsOn).length };
        }),
      );
    },

    /** How many logins wait for a sign-in. Windows ask again and again. */
    async needingSignIn(): Promise<number> {
      const all = await Promise.all(everyLogin().map(({ of, account }) => status(of, account.id, KNOWN_MS)));
      return all.filter((login) => !isUsable(login)).length;
    },

    /** How many added accounts of a program are signed in. */
    async signedIn(providerId: string): Promise<number> {
      const added = everyLogin().filter(({ of, account }) => of.id === providerId && account.id);
      const all = await Promise.all(added.map(({ of, account }) => status(of, account.id, SURE_MS)));
      return all.filter(isUsable).length;
    },

    /** Someone may have signed in just now. */
    lookAgain: logins.clear,

    /** How a login's sign-in is started: what the program's terminal gets. */
    signIn(providerId: string, id: string): { env: Record<string, string>; args: string[] } {
      const program = supported(providerId);
      const folder = dirOf(providerId, id);
      return { env: envFor(providerId, folder), args: folder ? program.signInArgs : [] };
    },

    /** Gives an agent its conversation back that its login lost, when another login has it. */
    findConversation(agent: AgentRecord): void {
      const program = support(agent.provider);
      if (!program) return;
      if (agent.configDir) attempt(() => prepareAccount(agent.configDir!, program));
      const mine = accounts().filter(({ provider: of }) => of === (agent.provider ?? DEFAULT_PROVIDER));
      for (const from of [undefined, ...mine.map(({ id }) => accountDir(home, id))]) {
        if (from === agent.configDir) continue;
        for (const talk of talksOf(agent)) attempt(() => program.shareConversation(talk, from, agent.configDir));
      }
    },

    /** Moves an agent to another login, with its conversations. */
    moveConversation(agent: AgentRecord, id: string): void {
      const folder = dirOf(agent.provider, id);
      if (folder !== agent.configDir) {
        for (const talk of talksOf(agent)) support(agent.provider)?.shareConversation(talk, agent.configDir, folder);
      }
      assign(agent, id);
    },
  };
}

function accountDir(home: string, id: string): string {
  return join(process.env.QM_ACCOUNTS_DIR || join(home, "accounts"), id);
}

/** A folder name from a label: plain letters and digits, numbered when it is taken. */
function accountId(name: string, isTaken: (id: string) => boolean): string {
  const plain = name
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, "-")
    .replace(/^-|-$/g, "")
    .slice(0, 24);
  const id = plain || "account";
  for (let n = 1; ; n++) {
    const numbered = n === 1 ? id : `${id}-${n}`;
    if (!isTaken(numbered)) return numbered;
  }
}

/**
 * Makes an account's folder, or what it lacks by now of what all logins have in common: a lost one the program makes itself,
 * but then asks its first-run questions of every agent there. What is there already stays.
 */
function prepareAccount(folder: string, { ownHome, shared, firstFiles }: AccountSupport): void {
  mkdirSync(folder, { recursive: true });
  for (const [name, text] of Object.entries(firstFiles(folder))) {
    const file = join(folder, name);
    if (isThere(file)) attempt(() => addAnswers(file, text));
    else writeWhole(file, text, PRIVATE);
  }
  for (const name of shared) {
    const own = join(ownHome(), name);
    const link = join(folder, name);
    attempt(() => {
      if (isThere(own) && !isThere(link)) symlinkSync(own, link);
    });
  }
}

/** What the file says already stays. Programs that run there write it too, under the same lock. */
function addAnswers(file: string, text: string): void {
  const unlock = lockSync(file, { realpath: false });
  try {
    const [answers, own] = [text, readFileSync(file, "utf8")].map((json) => JSON.parse(json));
    if (isRecord(own)) writeWhole(file, JSON.stringify({ ...answers, ...own }, null, 2), PRIVATE);
  } finally {
    unlock();
  }
}

/** For what the program can do without. */
function attempt(act: () => void): void {
  try {
    act();
  } catch (error) {
    console.error("accounts:", error);
  }
}

/** Also for a link whose target is gone. */
function isThere(path: string): boolean {
  return existsSync(path) || lstatSync(path, { throwIfNoEntry: false }) !== undefined;
}

function labelOf(name: string): string {
  const label = name.trim().slice(0, MAX_NAME).trim();
  if (!label) throw new Refusal("Give the account a name.");
  return label;
}

/** A program whose own login is out can still run agents on a login that is signed in. */
export function withAccounts(detection: Detection, signedIn: number): Detection {
  if (detection.state !== "needs-sign-in" || signedIn === 0) return detection;
  const { hint: _hint, ...rest } = detection;
  return { ...rest, state: "ready" };
}
