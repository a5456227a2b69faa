/*
 * Plugs the past conversations into the window as a view, with a header button and the component
 * it opens. The key `history` ties the button, the `Openable` declaration and the `windows` map
 * together, so it has to change in all three. Without a folder the button is disabled.
 */
import { OpenButton } from "../state/OpenButton";
import { useFolder } from "../state/projects";
import type { View } from "../state/views";
import { late } from "../ui/late";

declare module "../state/open" {
  interface Openable {
    /** The project's past conversations. */
    history: object;
  }
}

/**
 * The import is dynamic, so the list and its styles aren't pulled in just by importing this
 * module.
 */
const PastConversations = late(() => import("./PastConversations").then((file) => file.PastConversations));

function HistoryButton() {
  const folder = useFolder();
  const tip = "Bring back an earlier conversation from this folder";
  return <OpenButton opens="history" icon="history" label="History" tip={tip} disabled={!folder} />;
}

export const past: View = { Header: HistoryButton, windows: { history: PastConversations } };
