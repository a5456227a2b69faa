import type { Asker, Push } from "../../bridge/table";
import type { AgentRecord } from "../../shared/agents";
import type { AccountLimits, PtyBuffer } from "../../shared/events";
import type { Preferences } from "../../shared/preferences";
import type { Role } from "../../shared/projects";
import type { ComingBack } from "../../shared/unsent";
import type { AgentProvider, Environment, EventHandle } from "../providers/provider";
import type { Records } from "./crew/records";
import type { LedgerEvent } from "./doing/ledger";
import type { OwnServices } from "./services";
import type { Mailbox } from "./talk/mailbox";

/** What the parts of this domain share, besides what it is given. */
export interface AgentsParts extends AgentsDeps {
  mailbox: Mailbox;
  /** The handle of the provider's event source, once it has started. */
  eventsOf(provider: AgentProvider): EventHandle | undefined;
  /** Every provider's, as far as they have started. */
  eventSources(): EventHandle[];
}

/** What the agents take of the other domains. */
export interface AgentsDeps {
  /** The app's home folder. */
  home: string;
  records: Records;
  /** Where other services join in. */
  services: OwnServices;
  /** What every agent's program starts from. */
  environment(): Promise<Environment>;
  push: Push;
  preferences(): Preferences;
  providerOf(agent: Pick<AgentRecord, "provider">): AgentProvider;
  /** The path of a provider's program. */
  binFor(provider: AgentProvider): string;
  /** The followed conversations. */
  chats: {
    follow(agent: AgentRecord, start?: boolean): void;
    clearNow(id: string): void;
    forget(id: string): void;
  };
  /** The windows' message boxes. */
  unsent: {
    holds(agent: string, text: string): Promise<boolean>;
    /** To the window that asked, or to the one that shows the project when that one is gone. */
    giveBack(asker: Asker, agent: AgentRecord, text: string, reason: ComingBack["reason"]): void;
    /** A page may be gone before it hears how that ended. */
    sending(agent: string, text: string, said: Promise<unknown>): void;
  };
  accounts: {
    /** Puts the agent on that login; the program's own for an unknown id. */
    assign(agent: AgentRecord, account: string): void;
    envFor(provider: string, configDir: string | undefined): Environment;
    /** Refuses a login that the agent's program doesn't have. */
    check(provider: string | undefined, account: string): void;
    /** Refuses one on which nobody can work: it is signed out. */
    checkSignIn(provider: string | undefined, account: string): Promise<void>;
    /** Puts the agent on that login, where it finds its conversation. When that fails, nothing has changed. */
    moveConversation(agent: AgentRecord, account: string): void;
    /** Gives it its conversation back that its login lost, when another login has it. */
    findConversation(agent: AgentRecord): void;
    /** A program's logins with their config folders, its own first. */
    folders(provider: string): { id: string; dir: string }[];
  };
  /** The git and GitHub environment of whoever works in that folder. */
  identityFor(folder: string): Promise<Environment>;
  /** The roles that agents are hired in there. */
  rolesIn(folder: string): Promise<Role[]>;
  /** Makes the folder the active and newest remembered project. */
  rememberProject(folder: string): void;
  usage: {
    record(event: LedgerEvent): void;
    /** Keeps a login's reading; gives the tightest of all logins when that changed anything. */
    noteLimits(account: string, limits: AccountLimits): AccountLimits | undefined;
    /** Dollars for the tokens, or null when the model has no price. */
    estimate(model: string, input: number, output: number): number | null;
  };
  desktop: DesktopForAgents;
  /** The person's own terminals, which share the agents' requests. */
  shells?: {
    write(id: string, data: string): void;
    /** False for an id that isn't one of them. */
    resize(id: string, cols: number, rows: number): boolean;
    buffer(id: string): PtyBuffer | undefined;
  };
  /** The running agents changed. */
  noteRunning(): void;
}

interface DesktopForAgents {
  hidden: boolean;
  /** Some main window has the person's attention. */
  focused(): boolean;
  notify(notice: { title: string; body: string; silent: boolean; onClick(): void }): void;
  setBadge(count: number): void;
  keepAwake(reason: string): { stop(): void };
  comeForward(agent: AgentRecord): void;
}
