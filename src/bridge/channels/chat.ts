import type { AgentProc } from "../../shared/agents";
import type { ChatItem, ChatSnapshot } from "../../shared/chat";
import type { DevServer } from "../../shared/devServer";
import type { PermissionDecision, PtyBuffer, QuestionAnswer } from "../../shared/events";
import type { ComingBack, Unsent } from "../../shared/unsent";
import { ask, tell, texts, type } from "../kinds";

// An agent's conversation, prompts and terminal.
export const chat = {
  "chat:get": ask("chatGet", texts<(id: string) => ChatSnapshot>),
  "chat:earlier": ask("chatEarlier", texts<(id: string) => { items: ChatItem[]; more: boolean }>),
  /** With `now` the agent's turn is stopped for it, and what that had not answered yet goes along. */
  "chat:send": ask("chatSend", type<(id: string, text: string, now?: boolean) => void>),
  /** `instead` is the path of the attachment that the new one replaces, `of` that of the person's own file. */
  "attach-save": ask(
    "saveAttachment",
    type<(id: string, name: string, bytes: Uint8Array, mime?: string, instead?: string, of?: string) => string>,
  ),
  // What waits in an agent's message box: kept for the window, and given to it, or to another one, when it begins anew.
  "unsent:keep": tell("keepUnsent", type<(id: string, unsent: Unsent) => void>),
  "unsent:take": ask("takeUnsent", type<() => { agent: string; boxed: unknown[]; back: ComingBack[] }[]>),
  /** What came back stands in the message box now. */
  "unsent:back": tell("isBack", texts<(id: string) => void>),
  /** Into any field: an agent's program tells its model of long pastes. */
  pasted: tell("tellPasted", texts<(text: string) => void>),
  "read-image": ask("readImage", texts<(id: string, path: string) => string>),
  "chat:set-mode": ask("setMode", texts<(id: string, mode: string) => void>),
  "chat:cycle-mode": ask("chatCycleMode", texts<(id: string) => void>),
  "chat:interrupt": ask("chatInterrupt", texts<(id: string, restore?: string) => void>),
  /** Takes back what waits to be heard, into the message box, and tells what that was. */
  "chat:unqueue": ask("chatUnqueue", texts<(id: string) => string[]>),
  "rewind-to": ask("rewindTo", texts<(id: string, text: string, message?: string) => void>),
  /** `read` is the key of the prompt that the answer is for. */
  "menu:answer": ask("answerMenu", type<(id: string, i: number, read?: string) => void>),
  "menu:cancel": ask("cancelMenu", texts<(id: string, read?: string) => void>),
  "need:cancel": ask("cancelNeed", texts<(id: string, read?: string) => void>),
  "answer-plan": ask("answerPlan", type<(id: string, choice: number, feedback?: string, read?: string) => void>),
  "answer-question": ask("answerQuestions", type<(id: string, answers: QuestionAnswer[], read?: string) => void>),
  "answer-trust": ask("answerTrust", type<(agentId: string, trust: boolean) => void>),
  decide: ask("decide", type<(requestId: string, d: PermissionDecision) => void>),
  "btw:close": ask("closeBtw", texts<(id: string) => void>),
  resync: ask("resync", type<() => void>),
  "notes:save": ask("saveNotes", texts<(id: string) => string>),
  /** The last lines of agents' screens; with `talk` those of the conversation, without the program's own around it. */
  peek: ask("peek", type<(ids: string[], talk?: boolean) => Record<string, string[]>>),
  "terminal:menu": ask("terminalMenu", texts<(selected: string) => string | null>),
  "pty-buffer": ask("ptyBuffer", texts<(id: string) => PtyBuffer>),
  /** A view of an agent's terminal shows, or goes away: only then it hears what the agent prints. */
  "pty-watch": tell("ptyWatch", type<(id: string, shows: boolean) => void>),
  "pty-write": tell("ptyWrite", texts<(id: string, data: string) => void>),
  "pty-resize": tell("ptyResize", type<(id: string, cols: number, rows: number) => void>),
  "procs:list": ask("listProcs", texts<(id: string) => AgentProc[]>),
  "procs:stop": ask("stopProc", type<(id: string, pid: number) => boolean>),
  "get-servers": ask("getServers", type<() => Record<string, DevServer[]>>),
  "probe-port": ask("probePort", type<(port: number) => boolean>),
};
