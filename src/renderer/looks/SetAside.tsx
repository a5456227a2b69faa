import { useState } from "react";
import { useChatModState } from "../state/looks";
import { NoticeLine } from "../ui/NoticeLine";
import { qm } from "../ui/qm";

/** Says why the look in force isn't on screen. */
export function SetAside() {
  const { aside, versions } = useChatModState();
  const [read, setRead] = useState(false);
  const inForce = versions.find(({ active }) => active);
  if (!aside.current || !inForce || read) return null;
  // What a refusal leaves is what the next push shows.
  const tell = (answer: Promise<unknown>) => void answer.catch(() => {});
  return (
    <NoticeLine onDismiss={() => setRead(true)}>
      <span>The window got stuck under the look "{inForce.name || `v${inForce.n}`}", so it isn't shown.</span>
      <button type="button" className="btn link" onClick={() => tell(qm.chatModShow("current"))}>
        Show it again
      </button>
      <button type="button" className="btn link" onClick={() => tell(qm.chatModSwitch("system"))}>
        Switch to the system look
      </button>
    </NoticeLine>
  );
}
