/*
 * Lets the person choose who takes over an agent's branch, what they are to do with it and what to
 * add, and shows the resulting message while they choose. The rows come from `receiversOf` and the
 * words from `handoffText`; both are worked out on each render, so the preview follows the
 * choices. State holds just the key of the chosen row, and the row itself is looked up anew. After
 * sending, the dialog closes only if `onSend` answers true.
 */
import { useState } from "react";
import type { HandoffKind, HandoffReceiver, ListedAgent } from "../../shared/agents";
import { handoffText } from "../../shared/handoff";
import type { ProviderSummary } from "../../shared/providers";
import { Button, Labelled, MainButton, TextField } from "../ui/Controls";
import { DialogHead, Modal } from "../ui/Modal";
import { OptionCards } from "../ui/OptionCards";
import { Swatch } from "../ui/Swatch";
import { useAttempt } from "../ui/useAttempt";
import { receiversOf } from "./receivers";
import "./handoff.css";

/**
 * `OptionCards` gets these as they stand and hands back a plain string. The cast to `HandoffKind`
 * in its `onChange` rests on each value here being a real kind.
 */
const KINDS: { value: HandoffKind; label: string; hint: string }[] = [
  { value: "review", label: "Review", hint: "Reads the changes, reports findings. Edits nothing." },
  { value: "continue", label: "Continue", hint: "Starts from my branch on a branch of their own and carries on." },
  { value: "answer", label: "Answer", hint: "Takes one question and the files it is about." },
];

interface HandoffDialogProps {
  author: ListedAgent;
  others: readonly ListedAgent[];
  asleep(id: string): boolean;
  providers: readonly ProviderSummary[];
  /** Whether it was sent; why not is told by then. */
  onSend(to: HandoffReceiver, kind: HandoffKind, note: string): Promise<boolean>;
  onClose(): void;
}

/** Gives an agent's branch to another one, with the very words that it will get. */
export function HandoffDialog({ author, others, asleep, providers, onSend, onClose }: HandoffDialogProps) {
  const receivers = receiversOf(others, providers, asleep);
  // The first free row is chosen once, on the first render. If all are blocked the key is empty,
  // no row matches it and nothing can be sent.
  const [key, pick] = useState(() => receivers.find(({ blocked }) => !blocked)?.key ?? "");
  const [kind, setKind] = useState<HandoffKind>("review");
  const [note, setNote] = useState("");
  const { busy, attempt } = useAttempt();

  // A row may become blocked while the dialog is open, as when its agent falls asleep. It then no
  // longer counts as picked and the send button goes off, but the key stays, so it counts again
  // once the block is gone.
  const picked = receivers.find((one) => one.key === key && !one.blocked);
  const { name, branch, base, cwd } = author;
  // True with `new:claude` picked and Continue chosen; false for an agent that exists already,
  // whose `to` has `agent` in place of `hire`, and for the other two kinds.
  const fresh = kind === "continue" && picked !== undefined && "hire" in picked.to;
  const text = handoffText({ kind, from: name, branch: branch ?? "", base: base ?? "", worktree: cwd, note, fresh });
  const title = `Hand off ${name}'s work`;

  const send = (to: HandoffReceiver) =>
    attempt(async () => {
      // On false the dialog stays open with its note and choices, so the person can try again or
      // pick someone else.
      if (await onSend(to, kind, note)) onClose();
    });

  return (
    <Modal label={title} className="handoff" onClose={onClose}>
      <DialogHead title={title} onClose={onClose}>
        <code>{branch}</code>
      </DialogHead>
      <div className="handoff-body">
        <OptionCards
          legend="Who gets it"
          name="handoff-to"
          value={picked?.key ?? ""}
          cards={receivers.map((one) => ({
            value: one.key,
            label: (
              <>
                <span>{one.name}</span>
                <Swatch program={one.program.id} label={one.program.label} />
              </>
            ),
            hint: one.blocked ?? one.note,
            off: one.blocked !== undefined,
          }))}
          onChange={pick}
        />
        <OptionCards
          legend="What you want from them"
          name="handoff-kind"
          value={kind}
          cards={KINDS}
          onChange={(value) => setKind(value as HandoffKind)}
        />
        <Labelled label="Anything to add (optional)">
          <TextField
            rows={2}
            maxLength={400}
            placeholder="e.g. the auth change is the risky part"
            value={note}
            onChange={setNote}
          />
        </Labelled>
        <div className="labelled">
          <span className="name">What they will be told</span>
          <pre className="printed" aria-live="polite">
            {text}
          </pre>
        </div>
      </div>
      <div className="dialog-foot">
        <Button onClick={onClose}>Cancel</Button>
        <MainButton disabled={!picked || busy} onClick={() => picked && void send(picked.to)}>
          Send hand-off
        </MainButton>
      </div>
    </Modal>
  );
}
