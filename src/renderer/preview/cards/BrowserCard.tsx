/*
 * Draws a run of browser commands in the chat as one card with a heading, a list of steps and, on
 * demand, the commands themselves. `BrowserCard` has `stepsOf` turn the calls, together with the
 * control names in `refs`, into steps, and takes the site and the counts in the heading from them.
 * A `Step` tells one action with its state and time, and passes a saved file to `Shot`, which
 * looks the picture up and shows it once it is known to lie inside the agent's folder. One call
 * can hold several steps, so the two are counted apart.
 */
import { memo, useEffect, useMemo, useState } from "react";
import { baseName } from "../../../shared/paths";
import { spanLabel } from "../../../shared/times";
import { showUnseen } from "../../../shared/unseen";
import { counted } from "../../../shared/words";
import { ToolCard } from "../../chat/cards";
import { toldAs, unmade } from "../../chat/cards/tools/verbs";
import type { CardProps } from "../../chat/row";
import { useAgent } from "../../state/agents";
import type { ShowPicture } from "../../text/pictures/pictures";
import { Caret, OutlineIcon } from "../../ui/Icons";
import { lookUp } from "../../ui/lookUp";
import { qm } from "../../ui/qm";
import { showPreview } from "../page";
import { type BrowserStep, hostOf, stepsOf } from "./runs";
import "./browser-card.css";

interface ShotProps {
  agentId: string;
  /** As the agent wrote it. */
  file: string;
  onImage: ShowPicture;
}

/** A picture that the agent saved in its folder; of any other there is only the name. */
function Shot({ agentId, file, onImage }: ShotProps) {
  // Stays undefined while the picture is looked up and also when it isn't inside the folder; in
  // both cases the name is shown.
  const [src, setSrc] = useState<string>();
  useEffect(() => {
    // Otherwise the former picture would stand under the new name until the lookup ends.
    setSrc(undefined);
    return lookUp(
      () => qm.fileImage(agentId, file),
      (picture) => picture.inside && setSrc(picture.src),
    );
  }, [agentId, file]);
  const name = baseName(file);
  if (!src) return <code>{showUnseen(name)}</code>;
  return (
    <button
      type="button"
      className="browse-shot"
      aria-label={`Open the screenshot ${name}`}
      onClick={() => onImage(src)}
    >
      <img src={src} alt="" decoding="async" />
    </button>
  );
}

function Step({ step, agentId, onImage }: { step: BrowserStep } & Omit<ShotProps, "file">) {
  // `sec` may be missing, and then no time is shown, whereas 0 shows as "0s". A step that is still
  // going on shows "…" instead.
  const { line, state, note, sec, over } = step;
  const { verb, target, detail, file } = line;
  // A detail that begins with "in " or "to " carries the sentence on, as in "Typed “kim” in
  // Email". Any other is set off by a dot, as in "Read the page · 5 controls".
  return (
    <li className={state}>
      <span className="dot" />
      <span className="breaks grow browse-what">
        <b className="text-plain medium">{showUnseen(verb)}</b>
        {target && (
          <>
            {" "}
            <code>{showUnseen(target)}</code>
          </>
        )}
        {detail && (
          <span className="browse-about"> {/^(?:in|to) /.test(detail) ? showUnseen(detail) : `· ${detail}`}</span>
        )}
        {note && <span className="text-bad own-line browse-note">{showUnseen(note)}</span>}
        {/* Until its command is over, the file may be missing, or an older one. */}
        {file && over && (
          <>
            {" "}
            <Shot agentId={agentId} file={file} onImage={onImage} />
          </>
        )}
      </span>
      <span className="act-fact">{state === "now" ? "…" : sec !== undefined && `${sec}s`}</span>
    </li>
  );
}

/** A run of calls of the browser tool: which site the agent looked at, and what it did there. */
export const BrowserCard = memo(function BrowserCard(props: CardProps) {
  const { calls, refs, agentId, agentName, live, onImage } = props;
  const [open, setOpen] = useState(false);
  // No window shows the Preview of a subagent, whose conversation stands with its agent.
  const isHere = useAgent(agentId)?.name === agentName;
  // `live` belongs to the dependencies, since the same calls give other states once the agent
  // stops: an unanswered last step is no longer "now".
  const steps = useMemo(() => stepsOf({ calls, refs }, live), [calls, refs, live]);
  const host = hostOf(steps);
  // One entry for each call, undefined for a call that got to run. A denied and an asking call
  // together give "asks"; with one that ran among them, the card says that the agent browsed.
  const hows = calls.map(({ run }) => unmade(run));
  // It browsed as soon as one of its commands ran.
  const unbegun = hows.includes(undefined) ? undefined : hows.includes("asks") ? "asks" : "denied";
  // Steps of a refused call are "bad" as well, so a single denied call turns the wording for the
  // whole count into "not allowed".
  const failed = steps.filter(({ state }) => state === "bad").length;
  const unfinished = steps.filter(({ state }) => state === "unfinished").length;
  // Summed over the calls, not the steps; a call without a time adds 0.
  const sec = calls.reduce((sum, { run }) => sum + (run.sec ?? 0), 0);
  // Conditions that don't hold leave `false` here, which is filtered out before joining. A live
  // run of 3 steps with 1 failure reads: name, "working", "3 steps", "1 failed".
  const about = [
    agentName,
    live && "working",
    counted(steps.length, "step"),
    failed > 0 && `${failed} ${hows.includes("denied") ? "not allowed" : "failed"}`,
    unfinished > 0 && `${unfinished} unfinished`,
    !live && sec > 0 && spanLabel(sec),
  ];
  // The card goes by the id of its first call, so `calls` must never be empty.
  return (
    <article className={`act-card browse ${live ? "working" : ""} ${failed ? "failed" : ""}`} data-row={calls[0]!.id}>
      <header>
        <OutlineIcon name="globe" size={18} />
        <div className="grow">
          <b className="cut browse-title">
            {live && !unbegun ? "Browsing" : toldAs("Browsed", unbegun)} {host}
          </b>
          <small className="act-fact">{about.filter(Boolean).join(" · ")}</small>
        </div>
        {isHere && (
          <button
            type="button"
            className={`btn small ${live ? "primary soft" : "quiet"}`}
            onClick={() => showPreview(agentId)}
          >
            Open Preview
          </button>
        )}
      </header>
      <ol>
        {steps.map((step, at) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: steps never move
          <Step key={at} step={step} agentId={agentId} onImage={onImage} />
        ))}
      </ol>
      {live && <span className="act-bar" aria-hidden="true" />}
      <button type="button" className="note brightens browse-more" aria-expanded={open} onClick={() => setOpen(!open)}>
        <Caret open={open} /> {open ? "Hide" : "Show"} the {counted(calls.length, "command")}
      </button>
      {open && calls.map(({ id, run }) => <ToolCard key={id} run={run} working={false} onImage={onImage} />)}
    </article>
  );
});
