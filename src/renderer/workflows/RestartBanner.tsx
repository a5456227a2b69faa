/*
 * Asks every few seconds which agents of the folder lack the workflow tools, and shows a banner
 * that restarts them while there are some. The effect stores its query in the `look` ref, through
 * which the clock and the end of a restart both run it.
 */
import { useContext, useEffect, useRef, useState } from "react";
import { renew } from "../state/agentActions";
import { AskContext } from "../ui/AskContext";
import { MainButton } from "../ui/Controls";
import { startClock, whileShown } from "../ui/clock";
import { qm } from "../ui/qm";
import "./restart.css";

const LOOK_MS = 5000;
/** By then those that were restarted are listed as such. */
const SETTLED_MS = 1500;

type Stale = { id: string; name: string };

/** Agents get the workflow tools as they start: those that run since before need a restart. */
export function RestartBanner({ folder }: { folder: string | null }) {
  const ask = useContext(AskContext);
  const [stale, setStale] = useState<readonly Stale[]>([]);
  const [restarting, setRestarting] = useState(false);
  // Names of those whose restart was refused at the last try; the next try replaces them.
  const [failed, setFailed] = useState<readonly string[]>([]);
  // A ref, so that the delayed look after a restart asks for the folder shown by then, not for the
  // one at the click.
  const look = useRef(() => {});

  useEffect(() => {
    // Belongs to one run of the effect: an answer for a former folder, or after the banner is
    // gone, is dropped.
    let current = true;
    look.current = () => {
      // A failed query counts as no stale agents, which hides the banner until a later look
      // succeeds.
      const found: Promise<Stale[]> = folder ? qm.workflows.stale(folder).catch(() => []) : Promise.resolve([]);
      void found.then((agents) => current && setStale(agents));
    };
    look.current();
    const stop = startClock(() => look.current(), whileShown, LOOK_MS);
    return () => {
      current = false;
      stop();
    };
  }, [folder]);

  const restart = async () => {
    setRestarting(true);
    const busy: string[] = [];
    // One after the other, with a catch for each: if the second of three is refused, the third is
    // still restarted and just the second is named.
    for (const { id, name } of stale) await renew(id, ask).catch(() => busy.push(name));
    setFailed(busy);
    setRestarting(false);
    setTimeout(() => look.current(), SETTLED_MS);
  };

  // Has to stay below the hooks, which React needs in the same order at each render.
  if (stale.length === 0) return null;
  const one = stale.length === 1;
  const agents = `${stale.length} agent${one ? "" : "s"}`;
  const oneFailed = failed.length === 1;
  return (
    <div className="across restart-banner" role="status">
      <div className="grow">
        <strong>{agents} started before this workflow was set.</strong>
        <p>
          {stale.map(({ name }) => name).join(", ")} {one ? "does" : "do"} not have the workflow tools until{" "}
          {one ? "it restarts" : "they restart"}, so no task is recorded.
        </p>
        {failed.length > 0 && (
          <p>
            {failed.join(", ")} {oneFailed ? "is" : "are"} in the middle of a turn. Try again when{" "}
            {oneFailed ? "it finishes" : "they finish"}.
          </p>
        )}
      </div>
      <MainButton disabled={restarting} onClick={restart}>
        {restarting ? "Restarting…" : `Restart ${agents}`}
      </MainButton>
    </div>
  );
}
