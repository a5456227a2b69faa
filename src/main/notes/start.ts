import type { Agents } from "../agents";
import type { Frame } from "../app/start";
import type { ChatFollower } from "../chat/follower";
import { slug } from "../git/worktrees";
import { notesRequests } from "./requests";

export function startNotes(app: Frame & { chats: ChatFollower; agents: Agents }): void {
  const { home, hidden, dispatch, chats, agents, desktop } = app;
  dispatch.handle(notesRequests({ home, hidden, chats, agents, projectKey: slug, showInFolder: desktop.showInFolder }));
}
