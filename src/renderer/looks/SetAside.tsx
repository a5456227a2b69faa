/*
 * Tells the person that the look in force was put aside because the window got stuck, and offers
 * to show it again or to go to the system look.
 */
import { useState } from "react";
import { useChatModState } from "../state/looks";
import { LinkButton } from "../ui/Controls";
import { NoticeLine } from "../ui/NoticeLine";
import { qm } from "../ui/qm";
import { run } from "../ui/toasts";

/** Says why the look in force isn't on screen. */
export function SetAside() {
  const { aside, versions } = useChatModState();
  // Kept only in this mounted notice: dismissing it changes nothing about the look, and a new
  // mount starts unread.
  const [read, setRead] = useState(false);
  const inForce = versions.find(({ active }) => active);
  if (!aside.current || !inForce || read) return null;
  return (
    <NoticeLine onDismiss={() => setRead(true)}>
      <span>The window got stuck under the look "{inForce.name || `v${inForce.n}`}", so it isn't shown.</span>
      <LinkButton onClick={() => run(() => qm.chatModShow("current"))}>Show it again</LinkButton>
      <LinkButton onClick={() => run(() => qm.chatModSwitch("system"))}>Switch to the system look</LinkButton>
    </NoticeLine>
  );
}
