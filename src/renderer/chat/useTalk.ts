import { useEffect, useMemo, useRef } from "react";
import { useStore } from "zustand";
import { isResting, WORKING } from "../../shared/agents";
import { type AgentChat, chatOf, enter } from "./agentChats";
import type { ChatViewProps } from "./props";
import { PENDING_MS, type TalkState } from "./talk";

type Heard = Pick<ChatViewProps, "agentId" | "agentName" | "activity" | "visible">;

export interface UsedTalk extends AgentChat {
  state: TalkState;
  /** It works, or was just told something. */
  busy: boolean;
  /** It says so itself. */
  working: boolean;
  /** When the person began the turn; 0 when that isn't known yet. */
  since: number;
}

/** The agent's conversation for one view. Hidden, the view isn't drawn again for what happens meanwhile. */
export function useTalk({ agentId, agentName, activity, visible }: Heard): UsedTalk {
  const chat = useMemo(() => chatOf(agentId), [agentId]);
  const { talk } = chat;
  const shown = useRef(talk.state.getState());
  const state = useStore(talk.state, (now) => {
    if (visible) shown.current = now;
    return shown.current;
  });
  const working = WORKING.has(activity);
  const rests = activity === "asleep" || isResting(activity);
  const busy = working || (state.eagerAt > 0 && rests);

  useEffect(() => enter(chat), [chat]);
  useEffect(() => {
    if (visible) talk.open();
  }, [talk, visible]);
  // Only once it begins to: what shows when a message is sent may be the end of the turn before.
  useEffect(() => {
    const { eagerAt } = talk.state.getState();
    if (!working || !eagerAt) return;
    console.debug(`[qm] ${agentName} reported working ${Date.now() - eagerAt} ms after the message was sent`);
    talk.heardWorking();
  }, [talk, working, agentName]);
  useEffect(() => {
    if (!busy) talk.heardRest();
  }, [talk, busy]);
  useEffect(() => {
    if (activity === "idle" || activity === "asleep") talk.heardIdle();
  }, [talk, activity]);
  const { length } = state.sent;
  useEffect(() => {
    if (busy || !length) return;
    const timer = setTimeout(talk.forgetOld, PENDING_MS);
    return () => clearTimeout(timer);
  }, [talk, busy, length]);

  // The turn began with what the person said last, unless the agent has rested since.
  const restedAt = useRef(0);
  useEffect(() => {
    if (!busy) restedAt.current = Date.now();
  }, [busy]);
  const saidAt = useMemo(() => state.items.findLast((item) => item.kind === "user")?.at ?? 0, [state.items]);
  const since = saidAt >= restedAt.current ? saidAt : 0;

  return { ...chat, state, busy, working, since };
}
