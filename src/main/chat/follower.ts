// The newest part of every agent's conversation, and the word to the windows when it grows.
import type { Push } from "../../bridge/table";
import type { AgentRecord } from "../../shared/agents";
import type { ChatItem } from "../../shared/chat";
import type { OnItems, TranscriptFollower } from "../providers/provider";
import { trimImages } from "../providers/trimPictures";

/** Items kept of an agent's conversation, besides older ones that were asked for. */
const MAX_CHAT = 800;
/** How long the old conversation stays away after a clear whose new session never showed up. */
const CLEAR_MS = 60_000;

interface ChatFollowerDeps {
  /** Made stopped: what an agent said is read once a window looks or its program runs. */
  follow(agent: AgentRecord, onItems: OnItems): TranscriptFollower;
  byId(id: string): AgentRecord | undefined;
  push: Push;
  max?: number;
}

export type ChatFollower = ReturnType<typeof chatFollower>;

interface FollowedChat {
  tail: TranscriptFollower;
  sessionId: string;
  items: ChatItem[];
  started: boolean;
  /** The first read is under way, and one reset at its end stands for all it finds. */
  loading: boolean;
  cap: number;
  paused: boolean;
  /** Whose conversation a clone goes on with, as it was then: its own begins with its first message. */
  copied?: { from: string; at: number };
}

const laterOn = (act: () => void, ms: number) => setTimeout(act, ms).unref();

export function chatFollower({ follow, byId, push, max = MAX_CHAT }: ChatFollowerDeps) {
  const chats = new Map<string, FollowedChat>();

  const hasMore = ({ tail, items }: FollowedChat) =>
    tail.hasEarlier || (items.length > 0 && tail.holdsBefore(items[0]!.id));

  function begin(id: string, chat: FollowedChat) {
    if (chat.started || chat.paused) return;
    chat.started = true;
    chat.tail.start();
    const { ready } = chat.tail;
    chat.loading = true;
    void ready.then(() => {
      if (chats.get(id) !== chat || chat.tail.ready !== ready) return;
      chat.loading = false;
      push("chat-reset", id, chat.sessionId);
    });
  }

  function open(agent: AgentRecord): FollowedChat {
    const { id, sessionId } = agent;
    const chat: FollowedChat = {
      sessionId,
      items: [],
      started: false,
      loading: false,
      cap: max,
      paused: false,
      copied: agent.forkOf && agent.cloneOf ? { from: agent.cloneOf, at: agent.hiredAt ?? Date.now() } : undefined,
      tail: follow(agent, (items, replace) => {
        if (chats.get(id) !== chat || chat.paused) return;
        chat.items = trimImages((replace ? items : [...chat.items, ...items]).slice(-chat.cap));
        if (chat.loading) return;
        if (replace) push("chat-reset", id, sessionId);
        else push("chat-items", id, sessionId, items);
      }),
    };
    return chat;
  }

  /** What a clone knows before it has said anything itself. */
  function copiedBy(id: string, { copied, sessionId, items }: FollowedChat) {
    const source = copied && !items.length ? chats.get(copied.from) : undefined;
    if (!copied || !source) return undefined;
    begin(copied.from, source);
    if (source.loading) void source.tail.ready.then(() => push("chat-reset", id, sessionId));
    return { items: source.items.filter(({ at }) => at <= copied.at), loading: source.loading };
  }

  return {
    /** Knows the agent's conversation; `start` reads it now. */
    follow(agent: AgentRecord, start = true) {
      const known = chats.get(agent.id);
      if (known?.sessionId === agent.sessionId) {
        if (start) begin(agent.id, known);
        return;
      }
      known?.tail.stop();
      const chat = open(agent);
      chats.set(agent.id, chat);
      if (known) push("chat-reset", agent.id, agent.sessionId);
      if (start) begin(agent.id, chat);
    },

    /** A window opened the chat. */
    visit(id: string) {
      const chat = chats.get(id);
      if (!chat) return { sessionId: "", items: [], loading: false, more: false, bytes: 0 };
      if (byId(id)) begin(id, chat);
      const { sessionId, items, loading, tail } = chat;
      return { sessionId, items, loading, more: hasMore(chat), bytes: tail.bytes, ...copiedBy(id, chat) };
    },

    async earlier(id: string) {
      const nothing = { items: [], more: false };
      const chat = chats.get(id);
      if (!chat) return nothing;
      const { items, replace } = await chat.tail.earlier(chat.items[0]?.id);
      if (chats.get(id) !== chat || chat.paused) return nothing;
      if (replace) {
        chat.items = trimImages(items.slice(-chat.cap));
        push("chat-reset", id, chat.sessionId);
        return { items: [], more: hasMore(chat) };
      }
      chat.cap += items.length;
      chat.items = trimImages([...items, ...chat.items]);
      return { items: chat.items.slice(0, items.length), more: hasMore(chat) };
    },

    /** Empties the chat at once: the session that a clear begins is heard of only later. */
    clearNow(id: string, later: (act: () => void, ms: number) => unknown = laterOn) {
      const chat = chats.get(id);
      if (!chat || !byId(id)) return;
      chat.tail.stop();
      Object.assign(chat, { items: [], started: false, loading: false, paused: true, copied: undefined });
      push("chat-reset", id, chat.sessionId);
      later(() => {
        chat.paused = false;
        if (chats.get(id) === chat && byId(id)?.sessionId === chat.sessionId) begin(id, chat);
      }, CLEAR_MS);
    },

    /** What is kept now, oldest first; asking reads nothing. */
    itemsOf: (id: string) => chats.get(id)?.items ?? [],

    /** The agent is gone for good. */
    forget(id: string) {
      chats.get(id)?.tail.stop();
      chats.delete(id);
    },
  };
}
