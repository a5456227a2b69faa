/*
 * Puts a question about a run's check to the person, with the answers they can give. A panel of
 * kind "failed" offers another run or a skip; any other kind shows the commands that want
 * approval. Those are looked up when the card appears, together with the hash of their file, and
 * approving sends that same hash back. Both cards hand their answers to `GateCard` as functions,
 * so nothing is sent until one of them is called.
 */
import { useEffect, useState } from "react";
import { errText } from "../../../bridge/errors";
import { showUnseen } from "../../../shared/unseen";
import { counted } from "../../../shared/words";
import type { CheckApproval } from "../../../shared/workflows/commands";
import type { RunStep } from "../../../shared/workflows/definition";
import type { Run } from "../../../shared/workflows/run";
import type { CheckPanel } from "../../../shared/workflows/waits";
import { CommandText } from "../../ui/CommandText";
import { lookUp } from "../../ui/lookUp";
import { PathText } from "../../ui/PathText";
import { qm } from "../../ui/qm";
import { type GateAnswer, GateCard, type GateProps } from "./GateCard";

interface CheckGateProps extends GateProps {
  panel: CheckPanel;
}

/**
 * For display only; approval sends the whole hash. An empty hash stays empty, which lets the note
 * show "…" instead.
 */
const shortHash = (hash: string) => hash.slice(0, 8);
/**
 * All are two characters wide, so that the lines of a diff stay aligned.
 */
const SIGNS = { added: "+ ", removed: "- ", same: "  " };

/**
 * Shared by the failed check and by declined commands, so that both skip in the same way.
 */
export const skipCheck = (run: Run, step: RunStep): GateAnswer => ({
  words: "Skip this check",
  send: () => qm.workflows.skipCheck(run.id, step.id),
});

/**
 * Two components rather than one with a branch, so that a failed check never runs the look-up that
 * `Commands` does in its effect.
 */
export const CheckGate = (props: CheckGateProps) =>
  props.panel.kind === "failed" ? <FailedCheck {...props} /> : <Commands {...props} />;

/** A check that failed as often as it may. */
function FailedCheck({ id, about, agentName, panel: { run, step, tries, tail } }: CheckGateProps) {
  // Undefined for a step with no command or an empty one; the texts then say "The check".
  const command = step.run ? showUnseen(step.run) : undefined;
  // For the gist, which is a plain string. The body says the same again with markup, so a change
  // of wording belongs in both.
  const sent = `did not pass; ${agentName} was sent the output each time.`;
  return (
    <GateCard
      id={id}
      about={about}
      label={`Check from ${agentName}`}
      tag="Check failed"
      warning
      title={`${step.name} failed ${counted(tries, "time")}`}
      gist={`${command ?? "The check"} ${sent}`}
      answers={() => [
        { words: "Run again", send: () => qm.workflows.rerunCheck(run.id, step.id) },
        skipCheck(run, step),
      ]}
    >
      <p>
        <span className="whole">{run.title}</span> · {command ? <code>{command}</code> : "The check"} did not pass.{" "}
        {agentName} was sent the output each time.
      </p>
      {tail && (
        <pre className="printed output" role="group" aria-label="What it printed last">
          {tail}
        </pre>
      )}
      <p className="note">Landing waits for this check to pass or be skipped.</p>
    </GateCard>
  );
}

/** The commands of a workflow's file run on the person's computer: they read them before. */
function Commands({ id, about, agentName, panel: { kind, run, step } }: CheckGateProps) {
  // Undefined until the look-up answers. Until then the approving answer is off, so the empty hash
  // set below is never sent.
  const [read, setRead] = useState<CheckApproval>();
  // A failed look-up leaves `read` as it was: if nothing had been read yet, the error shows and
  // approving stays off.
  const [failure, setFailure] = useState<string>();
  // biome-ignore lint/correctness/useExhaustiveDependencies: each run and kind of question asks anew
  useEffect(
    () => lookUp(() => qm.workflows.checkApproval(run.id), setRead, { fail: (error) => setFailure(errText(error)) }),
    [run.id, kind],
  );

  // The defaults let the card show before the answer is there. `before` is set when an earlier
  // version was approved, and turns the list of commands into a diff with a warning.
  const { commands = [], before, hash = "" } = read ?? {};
  // After a refusal the commands can still be approved, but the second answer becomes skipping the
  // check, as there is nothing left to decline.
  const declined = kind === "declined";
  // `||` and not `??`, so that an empty file name gets the general words too.
  const file = read?.file || "the project's workflow file";
  const wants = `${read?.workflow ?? run.workflow?.name} wants to run`;
  // No commands may just mean that they haven't been read yet, so the title says "some commands"
  // and not a count of 0.
  const count = commands.length ? counted(commands.length, "command") : "some commands";
  // The gist has room for the first three commands only; with five, the last two appear just in
  // the body's list.
  return (
    <GateCard
      id={id}
      about={about}
      label={`Commands from ${run.workflow?.name ?? "a workflow"}`}
      tag={before ? "File changed" : "Run commands?"}
      warning={!!before}
      title={declined ? "You did not approve these commands" : `${wants} ${count}`}
      gist={commands.length ? showUnseen(commands.slice(0, 3).join(" · ")) : `Commands from ${file}`}
      failure={failure}
      late={commands.join("\n")}
      answers={() => [
        {
          words: before ? "Approve this version" : "Approve and run",
          off: !read,
          // The hash comes from the same answer as the commands on the card, which ties the
          // approval to the version the person was shown.
          send: () => qm.workflows.approveChecks(run.id, hash),
        },
        declined ? skipCheck(run, step) : { words: "Don't run", send: () => qm.workflows.declineChecks(run.id) },
      ]}
    >
      <p>
        <span className="whole">{run.title}</span> · step "{step.name}"
      </p>
      {before ? (
        <pre className="printed output" role="group" aria-label="What changed since the version you approved">
          <span className="known">
            approved {shortHash(before.hash)}, now {shortHash(hash)}
          </span>
          {before.diff.map(({ change, text }) => `\n${SIGNS[change]}${showUnseen(text)}`)}
        </pre>
      ) : (
        <dl className="commands">
          {commands.map((command) => (
            <div key={command}>
              <dt>Command</dt>
              <dd>
                <code>
                  <CommandText text={showUnseen(command)} />
                </code>
              </dd>
            </div>
          ))}
        </dl>
      )}
      {before?.diff.some(({ change }) => change === "added") && (
        <p className="wrong">The added commands are new. Read them (and what they run) before you approve.</p>
      )}
      <p className="note">
        They come from{" "}
        <code>
          <PathText path={file} />
        </code>{" "}
        and run on your computer, in {agentName}'s worktree, with a 5 minute limit. Approving covers this exact version
        of the file ({shortHash(hash) || "…"}); any edit asks again.
      </p>
    </GateCard>
  );
}
