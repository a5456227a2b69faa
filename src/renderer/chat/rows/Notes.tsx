/*
 * Draws two kinds of small notes that unfold: a strip above a reply for a hook's report, and a
 * line of text with a detail behind it. Each keeps its own open state, starts closed and puts the
 * details into the page only while open. The strip's headline is made of the agent's name, the
 * hook's source and event, and a verdict drawn from the report.
 */
import { useState } from "react";
import type { HookReport } from "../../../shared/chat";
import { counted } from "../../../shared/words";
import { LinkButton } from "../../ui/Controls";
import { OutlineIcon } from "../../ui/Icons";

/** What a hook found, in a word or two; empty when it doesn't say. */
function verdictOf({ issues: stated, findings, title }: HookReport): string {
  // A stated count wins even when it is 0, since ?? passes over only null and undefined. An empty
  // list turns into undefined instead of 0, so that the title gets to decide: no list is not yet a
  // finding of "no issues".
  const count = stated ?? (findings.length || undefined);
  if (count !== undefined) return counted(count, "issue");
  // Both words must stand in one sentence: "No blocking issues found" matches, while "No. 2
  // issues" doesn't, because a full stop may not come between them.
  return /\bno\b[^.]*\bissues?\b/i.test(title) ? "No issues" : "";
}

/** Above a reply: what a hook told the agent just before it. */
export function HookStrip({ hook, agentName }: { hook: HookReport; agentName: string }) {
  const [open, setOpen] = useState(false);
  const { source, event, findings, title } = hook;
  const verdict = verdictOf(hook);
  const name = open ? "Hide details" : "Show details";
  return (
    <div className="text-s text-quiet hook-strip">
      <div className="across gap-s hook-line">
        <OutlineIcon name="flag" size={12} />
        <span className="cut">
          {agentName.charAt(0).toUpperCase() + agentName.slice(1)} replied after{" "}
          {source ? (
            <>
              <b>{source}</b> ·{" "}
            </>
          ) : (
            "a "
          )}
          {event} hook{verdict && ` · ${verdict}`}
        </span>
        <button type="button" aria-label={name} title={name} aria-expanded={open} onClick={() => setOpen(!open)}>
          <OutlineIcon name="chevron" size={12} />
        </button>
      </div>
      {open &&
        (findings.length ? (
          <ul className="findings">
            {findings.map(({ ref, rule, text }) => (
              <li key={`${ref} ${rule} ${text}`}>
                <code>{ref}</code> <span className="tag">{rule}</span> {text}
              </li>
            ))}
          </ul>
        ) : (
          <p className="findings">{title}</p>
        ))}
    </div>
  );
}

/** A note with more to read. */
export function SummaryNote({ text, detail, label = "summary" }: { text: string; detail: string; label?: string }) {
  const [open, setOpen] = useState(false);
  return (
    <div className="msg note summary">
      <span>{text}</span>{" "}
      <LinkButton aria-expanded={open} onClick={() => setOpen(!open)}>
        {open ? "Hide" : "Show"} {label}
      </LinkButton>
      {open && <div className="detail">{detail}</div>}
    </div>
  );
}
