import type { SwitchReport } from "../../shared/accounts";
import type { MailMessage } from "../../shared/agents";
import type { ChatItem } from "../../shared/chat";
import type { DevServer } from "../../shared/devServer";
import type {
  AccountLimits,
  AgentEvent,
  AskQuestion,
  BtwOverlay,
  PermissionCard,
  PrefillReason,
  RemoteState,
  StatusReading,
  TerminalMenu,
} from "../../shared/events";
import type { KeyPress } from "../../shared/keyPress";
import type { PlaybookRule } from "../../shared/library/playbook";
import type { UseHow } from "../../shared/library/uses";
import type { ChatModState, FeedResult, ShotAsk } from "../../shared/looks/state";
import type { Preferences } from "../../shared/preferences";
import type { BrowserActivity, PreviewPicture, PreviewState } from "../../shared/preview";
import type { Identity } from "../../shared/projects";
import type { ComingBack } from "../../shared/unsent";
import { push, type } from "../kinds";

// What the main process tells the windows.
export const pushes = {
  // An agent came or went, or the person changed one: list them again.
  agents: push("onAgents", type<() => void>),
  "agent-event": push("onAgentEvent", type<(event: AgentEvent) => void>),
  "agent-stats": push("onAgentStats", type<(id: string, reading: StatusReading) => void>),
  "agent-message": push("onAgentMessage", type<(message: MailMessage) => void>),
  "chat-items": push("onChatItems", type<(id: string, sessionId: string, items: ChatItem[]) => void>),
  "chat-reset": push("onChatReset", type<(id: string, sessionId: string) => void>),
  "chat-unsaid": push("onChatUnsaid", type<(id: string, text: string, reason: PrefillReason) => void>),
  "pty-data": push("onPtyData", type<(id: string, data: string, end: number) => void>),
  "pty-exit": push("onPtyExit", type<(id: string) => void>),
  // The person saw in some window that these finished.
  seen: push("onSeen", type<(ids: string[]) => void>),
  // Something else waits for the person now.
  waits: push("onWaits", type<() => void>),
  permission: push("onPermission", type<(card: PermissionCard) => void>),
  "permission-settled": push("onPermissionSettled", type<(id: string) => void>),
  "trust-prompt": push("onTrustPrompt", type<(id: string, folder: string | null) => void>),
  "question-menu": push(
    "onQuestionMenu",
    type<(id: string, open: boolean, questions?: readonly AskQuestion[]) => void>,
  ),
  "plan-menu": push("onPlanMenu", type<(id: string, open: boolean, options?: string[]) => void>),
  "terminal-menu": push("onTerminalMenu", type<(id: string, menu: TerminalMenu | null) => void>),
  "composer-prefill": push(
    "onComposerPrefill",
    type<(id: string, text: string, reason: ComingBack["reason"], back?: string) => void>,
  ),
  remote: push("onRemote", type<(id: string, state: RemoteState) => void>),
  btw: push("onBtw", type<(id: string, overlay: BtwOverlay | null) => void>),
  "budget-alert": push("onBudgetAlert", type<(id: string, alert: "near" | "over") => void>),
  usage: push("onUsage", type<(limits: AccountLimits) => void>),
  // Of all agents, by their ids.
  servers: push("onServers", type<(servers: Record<string, DevServer[]>) => void>),
  // A page or PDF that the agent opened. One window is told.
  "open-page": push("onOpenPage", type<(agentId: string, path: string) => void>),
  // The second says that it is over: answered in one window, or too late.
  "shot-ask": push("onShotAsk", type<(ask: ShotAsk) => void>),
  "shot-over": push("onShotOver", type<(id: string) => void>),
  "accounts-switch": push("onAccountsSwitch", type<(report: SwitchReport) => void>),
  "select-agent": push("onSelectAgent", type<(id: string) => void>),
  "app-key": push("onAppKey", type<(press: KeyPress) => void>),
  // The whole record, whichever window changed it.
  prefs: push("onPrefs", type<(prefs: Preferences) => void>),
  identity: push("onIdentity", type<(identity: Identity) => void>),
  // The page's own line tells it.
  reconnected: push("onReconnected", type<() => void>),
  // A page asked for one of these changes: whoever shows such a thing asks for it again. An agent's folder or branch:
  code: push("onCode", type<() => void>),
  pads: push("onPads", type<() => void>),
  projects: push("onProjects", type<() => void>),
  // What agent programs there are, and who is signed in to them.
  programs: push("onPrograms", type<() => void>),
  roles: push("onRoles", type<() => void>),
  // The sites that Previews know.
  sites: push("onSites", type<() => void>),
  // MCP servers, and what agents may use of them and of their programs' tools.
  tools: push("onTools", type<() => void>),
  "damaged-file": push("onDamagedFile", type<() => void>),
  saving: push("onSaving", type<(trouble: string) => void>),
  storage: push("onStorage", type<() => void>),
  // What agents know together; in whichever project.
  memory: push("onMemory", type<() => void>),
  workflows: push("onWorkflows", type<() => void>),
  landing: push("onLanding", type<() => void>),
  receipt: push("onReceipt", type<(id: string, text: string, at: number) => void>),
  "todos-changed": push("onTodosChanged", type<(key: string) => void>),
  "todos-tidy-progress": push(
    "onTidyProgress",
    type<(progress: { folder: string; done: number; total: number }) => void>,
  ),
  // One window is told, as of the question after it.
  "show-task": push("onShowTask", type<(folder: string, todoId: string) => void>),
  "notes-ask": push("onNotesAsk", type<(ask: { agentId: string; message: string }) => void>),
  "library-use": push("onLibraryUse", type<(agentId: string, how: UseHow, itemId: string) => void>),
  // Items, their sizes or their logos changed: list them again.
  "library-sizes": push("onLibrarySizes", type<() => void>),
  // What a playbook says now, whichever window changed it: a project's, or the one for all.
  playbook: push("onPlaybook", type<(folder: string | null, rules: PlaybookRule[]) => void>),
  "library-install-log": push("onLibraryInstallLog", type<(line: string) => void>),
  "chatmod-state": push("onChatMod", type<(state: ChatModState) => void>),
  "widget-feed": push("onWidgetFeed", type<(result: { key: string; feed: string; r: FeedResult }) => void>),
  "update-state": push("onUpdateState", type<(...args: unknown[]) => void>),
  "browser-activity": push("onBrowserActivity", type<(activity: BrowserActivity) => void>),
  "preview-state": push("onPreviewState", type<(state: PreviewState) => void>),
  // Only to windows that show the Preview.
  "preview-picture": push("onPreviewPicture", type<(picture: PreviewPicture) => void>),
  "preview-open": push("onPreviewOpen", type<(open: { agentId: string; url: string }) => void>),
};
