/*
 * Shows how many agents are stale and restarts them on a click. The list comes from the library
 * store and is loaded again after the restarts, which is what makes the chip shrink or vanish; it
 * never strikes agents off itself.
 */
import { useContext, useState } from "react";
import { counted } from "../../../shared/words";
import { renew } from "../../state/agentActions";
import { AskContext } from "../../ui/AskContext";
import { toast } from "../../ui/toasts";
import { loadHolders, useLibrary } from "../known";
import { restartRefusal, restartWhenIdle } from "./restart";

/** By then those that were restarted have begun anew. */
const SETTLED_MS = 1500;

/** Agents that began before the playbook changed, and the way to bring them up to date. */
export function RestartChip() {
  const holders = useLibrary((known) => known.holders);
  const ask = useContext(AskContext);
  const [restarting, setRestarting] = useState(false);
  const stale = holders.filter((holder) => holder.stale);
  // Must stay below the hooks: an early return above them would change their number between
  // renders.
  if (stale.length === 0) return null;
  const names = stale.map(({ name }) => name).join(", ");
  const one = stale.length === 1;

  const restart = async () => {
    // Disables the button for the whole run, so that a second click can't start another round over
    // the same agents.
    setRestarting(true);
    // Goes through the agents that were stale at the click. With the default five repeats a second
    // apart, a busy agent is asked six times and can hold up those after it for about five
    // seconds. Refusals come back as a list and not as an error, so the button is enabled again.
    const refused = await restartWhenIdle(stale, (id) => renew(id, ask));
    setRestarting(false);
    if (refused.length > 0) toast(restartRefusal(refused));
    setTimeout(loadHolders, SETTLED_MS);
  };
  return (
    <span
      className="inline text-s text-muted restart-chip"
      role="status"
      title={`${names} ${one ? "keeps" : "keep"} what they were told until they restart.`}
    >
      <i className="dot" />
      {counted(stale.length, "agent")} {one ? "needs" : "need"} a restart
      <button
        type="button"
        className="btn small primary soft"
        aria-label={`Restart ${names}`}
        disabled={restarting}
        onClick={restart}
      >
        {restarting ? "Restarting…" : "Restart"}
      </button>
    </span>
  );
}
