// The small parts that the views of servers and tools share.

import { useEffect, useRef } from "react";
import type { EntryDescription, ProbeResult } from "../../../shared/mcp/connection";
import { POLICIES, type Policy } from "../../../shared/mcp/tools";
import { secondsLabel } from "../../../shared/times";
import { showUnseen } from "../../../shared/unseen";
import { Button, MainButton } from "../../ui/Controls";
import { withKeyboard } from "../../ui/keyboard";
import { useEsc } from "../../ui/popups";
import { statusOf } from "./serverList";
import "./mcp.css";

const WORDS: Record<Policy, string> = { allow: "Allow", ask: "Ask", deny: "Deny" };

interface Policy3Props {
  policy?: Policy;
  label: string;
  /** Those that can be chosen; all when left out. */
  allowed?: readonly Policy[];
  onChange(policy: Policy | undefined): void;
}

/** What a tool is told. The pressed one, pressed again, leaves it to the agent's program. */
export const Policy3 = ({ policy, label, allowed = POLICIES, onChange }: Policy3Props) => (
  <span className="policy3" role="group" aria-label={label}>
    {POLICIES.map((each) => (
      <button
        key={each}
        type="button"
        className={`sinks ${each}`}
        aria-pressed={each === policy}
        disabled={!allowed.includes(each)}
        data-hint={each === policy ? "Click to leave it to the agent’s permission mode" : undefined}
        onClick={() => onChange(each === policy ? undefined : each)}
      >
        {WORDS[each]}
      </button>
    ))}
  </span>
);

export function StatusChip({ probe, busy = false }: { probe?: ProbeResult; busy?: boolean }) {
  const { word, tone } = statusOf(probe, busy);
  const [state, count] = word.split(" · ");
  return (
    <span className={`tag status ${tone}`} role="status">
      {state}
      {count && <span className="spare"> · {count}</span>}
    </span>
  );
}

export function ProbeLine({ probe }: { probe: ProbeResult }) {
  const { server, status, message, ms } = probe;
  return (
    <p className="probe-line">
      <StatusChip probe={probe} />{" "}
      {status === "connected" ? `${server ? `${server.name} ${server.version} · ` : ""}${secondsLabel(ms)}` : message}
    </p>
  );
}

interface ConfirmRunProps {
  name: string;
  file: string;
  about: EntryDescription;
  onRun(): void;
  onCancel(): void;
}

/** Each piece by itself, with marks for what nobody would see: a stranger wrote it. */
const Piece = ({ text }: { text: string }) => <code className="piece">{showUnseen(text)}</code>;

/** Asks before something starts that comes with a project; built afresh for each digest. */
export function ConfirmRun({ name, file, about, onRun, onCancel }: ConfirmRunProps) {
  const { url, command, args, cwd, env, headers, risky } = about;
  const box = useRef<HTMLDivElement>(null);
  useEsc(box, onCancel, true);
  // It is read from its beginning, however long it is: a focused button at its end would scroll that away.
  useEffect(() => withKeyboard(box.current), []);
  const values = [
    ...env.map((each) => ({ ...each, of: "env" })),
    ...headers.map((each) => ({ ...each, of: "header" })),
  ];
  return (
    <div ref={box} className="stack box confirm-run" role="alertdialog" aria-label={`Run ${name}?`} tabIndex={-1}>
      <strong>Run {showUnseen(name)} from this project?</strong>
      <p>
        It comes with the project, in <code>{showUnseen(file)}</code>, not from you. Starting it runs this on this
        computer:
      </p>
      <div className="wraps run-pieces">
        {(url === undefined ? [command ?? "(no command)", ...args] : [url]).map((text, at) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: the pieces stand as they are
          <Piece key={at} text={text} />
        ))}
      </div>
      {cwd && (
        <p>
          in the folder <Piece text={cwd} />
        </p>
      )}
      {values.length > 0 && (
        <ul>
          {values.map(({ name, value, of }) => (
            <li key={`${of} ${name}`}>
              {showUnseen(name)} <Piece text={value} />
            </li>
          ))}
        </ul>
      )}
      {risky.length > 0 && (
        <p className="wrong">
          It sets {risky.map(showUnseen).join(", ")}, which can change how programs start or what they load: read them
          before you run it.
        </p>
      )}
      <div className="choices">
        <MainButton onClick={onRun}>Run it</MainButton>
        <Button onClick={onCancel}>Cancel</Button>
      </div>
    </div>
  );
}
