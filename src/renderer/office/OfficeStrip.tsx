/*
 * Warns above the chat that an agent's program can't reach the office's tools, and leads through
 * the repair. The phase goes from warn to confirm to running, then to done or error, and error
 * leads back to warn. The check that warn fetches decides whether there is a strip, and supplies
 * the commands that confirm shows before they run. Which strips are put away is kept outside the
 * component, so that outlasts its unmounting.
 */
import { type ReactNode, useContext, useEffect, useState } from "react";
import { create } from "zustand";
import { errText } from "../../bridge/errors";
import type { OfficeCheck } from "../../shared/providers";
import { showUnseen } from "../../shared/unseen";
import type { Here } from "../chat/parts";
import { renew } from "../state/agentActions";
import { AskContext } from "../ui/AskContext";
import { lookUp } from "../ui/lookUp";
import { qm } from "../ui/qm";
import "./office-strip.css";

/** The agents whose strip the person has put away; it doesn't come back before the app is started again. */
const usePutAway = create<{ agents: readonly string[] }>(() => ({ agents: [] }));
/**
 * A new array replaces the old one, so the store's state isn't changed in place. An id that came
 * in twice would do no harm, as the list is asked with includes.
 */
const putAway = (agentId: string) => usePutAway.setState(({ agents }) => ({ agents: [...agents, agentId] }));

/**
 * The keys are the problems that a check can report. The text serves twice: in the warning, and as
 * the refusal when a repair leaves the problem in place.
 */
const PROBLEM = {
  missing: { text: "agy is not connected to the office.", mend: "Connect" },
  "left-behind": { text: "agy’s list names a program that is not installed.", mend: "Repair" },
};

type Phase = "warn" | "confirm" | "running" | "done" | "error";

/** Says that an agent's program has no way to the office's tools, and mends that once the person has seen how. */
export function OfficeStrip({ agentId, agentName }: Here) {
  const ask = useContext(AskContext);
  const [phase, go] = useState<Phase>("warn");
  const [check, setCheck] = useState<OfficeCheck>();
  const [refusal, setRefusal] = useState("");
  const isAway = usePutAway(({ agents }) => agents.includes(agentId));

  // A chat out of sight has no effects: being shown asks again.
  useEffect(() => {
    // The later phases work with the check that the person has seen. As phase is a dependency,
    // coming back to warn looks again.
    if (phase !== "warn") return;
    // A look-up that fails clears the last check, so the strip hides instead of warning of
    // something that isn't known.
    return lookUp(() => qm.officeCheck(agentId), setCheck, { fail: () => setCheck(undefined) });
  }, [agentId, phase]);

  const fail = (sentence: string) => {
    setRefusal(sentence);
    go("error");
  };
  // The repair answers with a check of its own, so it counts as done only if that names no
  // problem; otherwise the problem's text becomes the refusal. Entering running first takes the
  // Run button away, so a second click can't start it again.
  const mend = async () => {
    go("running");
    try {
      const answer = await qm.officeRepair(agentId);
      setCheck(answer);
      if (answer.problem) fail(PROBLEM[answer.problem].text);
      else go("done");
    } catch (error) {
      fail(errText(error));
    }
  };
  // A refusal here leaves the phase at done, since the repair itself worked and the restart button
  // should stay. If renew() resolves to a falsy value, the strip stays without a message.
  const restart = async () => {
    setRefusal("");
    try {
      if (await renew(agentId, ask)) putAway(agentId);
    } catch (error) {
      setRefusal(errText(error));
    }
  };

  const problem = check?.problem;
  // A missing problem hides the strip in warn alone: after a repair there is none, yet done still
  // has to offer the restart. It also backs the "problem!" in warn below.
  if (isAway || (phase === "warn" && !problem)) return null;

  const button = (label: string, onClick: () => void, look = "") => (
    <button type="button" className={`btn small ${look}`} onClick={onClick}>
      {label}
    </button>
  );
  // These are functions so that just the current phase is built. Built eagerly, warn would look up
  // PROBLEM with undefined in the done phase and throw.
  const phases: Record<Phase, () => ReactNode> = {
    warn: () => (
      <>
        <p>
          <b>{agentName} cannot reach the office’s tools.</b> {PROBLEM[problem!].text}
        </p>
        {button(PROBLEM[problem!].mend, () => go("confirm"), "primary")}
      </>
    ),
    confirm: () => (
      <>
        <p>
          <b>Change agy’s list?</b> Only the office’s entry and plugin: its other servers stay as they are.
        </p>
        {button("Not now", () => go("warn"))}
        {button("Run", mend, "primary")}
      </>
    ),
    running: () => (
      <p>
        <b>Changing agy’s list…</b>
      </p>
    ),
    done: () => (
      <>
        <p>
          <b>Done.</b> agy loads its tools when it starts: restart {agentName} to use them.
          {refusal && (
            <span className="wrong" role="alert">
              {refusal}
            </span>
          )}
        </p>
        {button(`Restart ${agentName}`, restart, "primary")}
        {button("Later", () => putAway(agentId), "quiet")}
      </>
    ),
    error: () => (
      <>
        <p>
          <b>It did not work.</b> {refusal}
        </p>
        {button("Close", () => {
          // The done phase shows the refusal as well, so an old sentence left here would turn up
          // after a later repair that worked.
          setRefusal("");
          go("warn");
        })}
      </>
    ),
  };

  return (
    <div className={`office-strip ${phase}`}>
      <div className="across office-strip-line" role={phase === "error" ? "alert" : "status"}>
        <span className="office-strip-mark" aria-hidden="true">
          {phase === "done" ? "✓" : "!"}
        </span>
        {phases[phase]()}
      </div>
      {phase === "confirm" && check && (
        <pre className="printed" aria-label="The commands that will run" role="group">
          {check.commands.map(showUnseen).join("\n")}
        </pre>
      )}
    </div>
  );
}
