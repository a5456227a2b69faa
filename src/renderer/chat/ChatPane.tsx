import { memo, useContext, useEffect, useMemo, useRef } from "react";
import { useShallow } from "zustand/react/shallow";
import type { ListedAgent } from "../../shared/agents";
import { parseHandoff } from "../../shared/handoff";
import {
  askReview,
  askToRemove,
  changeProgram,
  clone,
  openHandbook,
  restart,
  showTerminal,
  sleep,
  turnPanelTo,
} from "../state/agentActions";
import { type AgentActions, useInfoOf } from "../state/agentInfo";
import { changeAgent, useAgentsHere, useIsPicked, useMode } from "../state/agents";
import { isAsleep } from "../state/fold";
import { useNeeds } from "../state/held";
import { type Jump, showView, useLayout } from "../state/layout";
import { useLimitsOf } from "../state/limits";
import { useMail } from "../state/mail";
import { needActions } from "../state/needActions";
import { open } from "../state/open";
import { useRoles } from "../state/roles";
import { useActivity, useWorld } from "../state/world";
import { AskContext } from "../ui/AskContext";
import { late } from "../ui/late";
import { lookForNamed } from "../ui/links";
import { qm } from "../ui/qm";
import { run } from "../ui/toasts";
import type { ChatViewProps } from "./ChatView";
import { useOwnItems } from "./ownItems";
import type { HandoffItem } from "./row";

const ChatView = memo(late(() => import("./ChatView").then((chat) => chat.ChatView)));

function useActions(agent: ListedAgent): AgentActions {
  const { id, builder } = agent;
  const ask = useContext(AskContext);
  const roles = useRoles();
  const here = useAgentsHere();
  const awake = useWorld(useShallow(({ world }) => here.filter((one) => !isAsleep(world.get(one.id)))));
  return useMemo(
    () => ({
      roles,
      reviewers: awake.filter((one) => one.id !== id).map(({ id, name }) => ({ id, name })),
      switchTo: (change, onBegin) =>
        changeProgram(id, ask, () => {
          onBegin();
          return qm.reconfigure(id, change);
        }),
      setRole: (role) => changeProgram(id, ask, async () => changeAgent(id, { options: await qm.setRole(id, role) })),
      compact: () => run(() => qm.chatSend(id, "/compact")),
      handbook() {
        turnPanelTo(id);
        return openHandbook(id);
      },
      restart: () => restart(id, ask),
      sleep: () => sleep(id),
      // A builder stands in no list, and has no panel beside its chat.
      ...(!builder && {
        askReview: (reviewer) => void askReview(id, reviewer),
        handoff: () => open("handoff", { agentId: id }),
        memory() {
          turnPanelTo(id);
          showView("tools");
        },
        clone: (model) => clone(id, model),
        rename() {
          turnPanelTo(id);
          open("rename", { agentId: id });
        },
        group() {
          turnPanelTo(id);
          open("regroup", { agentId: id });
        },
        remove: () => askToRemove(id, ask),
      }),
    }),
    [id, builder, ask, roles, awake],
  );
}

/** The hand-offs that the agent sent, as far as the window has heard of them. */
function useOutgoing(id: string): readonly HandoffItem[] {
  const messages = useMail((mail) => mail.messages);
  const here = useAgentsHere();
  return useMemo(
    () =>
      messages.flatMap(({ id: mail, fromId, toId, status, at, text }): HandoffItem[] => {
        if (fromId !== id || status === "asleep" || status === "limit" || !parseHandoff(text)) return [];
        const to = here.find((one) => one.id === toId)?.name ?? "another agent";
        return [{ kind: "handoff-out", id: `handoff:${mail}`, at, to, status, text }];
      }),
    [id, messages, here],
  );
}

/** The message that the person was led to, when it is the agent's. */
function jumpTo(id: string, place: object = {}): Jump | undefined {
  const { jump } = place as { jump?: Jump };
  return jump?.agentId === id ? jump : undefined;
}

interface ChatPaneProps {
  agent: ListedAgent;
  visible: boolean;
  /** It stands in a tile among others, where this brings up the agent's terminal. */
  onTerminal?(): void;
}

/**
 * The chat of one agent with all that the window knows of it. It keeps its state while its project is open; hidden, it
 * isn't drawn again for what happens meanwhile, but hears of it when it is shown.
 */
export const ChatPane = memo(function ChatPane({ agent, visible, onTerminal }: ChatPaneProps) {
  const { id, name, builder } = agent;
  const activity = useActivity(id);
  const detail = useWorld(({ world }) => world.get(id)?.detail);
  const mode = useMode(id);
  const workDone = useWorld(({ world }) => world.get(id)?.workDone);
  // biome-ignore lint/correctness/useExhaustiveDependencies: its work may have made the files that it named
  useEffect(() => {
    if (visible) void lookForNamed(id).catch(() => {});
  }, [id, visible, workDone]);
  const outgoing = useOutgoing(id);
  const added = useOwnItems(id);
  const own = useMemo(() => [...outgoing, ...added], [outgoing, added]);
  const needs = useNeeds(id);
  const info = useInfoOf(agent);
  const actions = useActions(agent);
  const limits = useLimitsOf(agent);
  const tiled = onTerminal !== undefined;
  const isPicked = useIsPicked(id, tiled);
  // The person is led to a message in the side panel.
  const jump = useLayout(({ place }) => (tiled ? undefined : jumpTo(id, place)));
  const ways = useMemo(
    () => ({
      needActions: needActions(id),
      onWake: () => qm.wakeAgent(id),
      onTerminal: onTerminal ?? (builder ? undefined : () => showTerminal(id)),
    }),
    [id, builder, onTerminal],
  );

  const now: ChatViewProps = {
    ...ways,
    agentId: id,
    agentName: name,
    activity,
    detail,
    mode,
    asleep: activity === "asleep",
    need: needs[0],
    moreNeeds: Math.max(0, needs.length - 1),
    visible,
    tiled,
    isPicked,
    jump,
    limits,
    info,
    actions,
    own,
  };
  const shown = useRef(now);
  shown.current = visible ? now : { ...shown.current, visible };
  return <ChatView {...shown.current} />;
});
