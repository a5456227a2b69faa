/*
 * The form that hires the first agent, from a name, a permission mode and whether a starter crew
 * comes along. Mode and crew are kept here, while the name belongs to the parent. Submitting hands
 * all three to `onHire`, and a refusal comes back through `useAttempt` to be shown at the name.
 */
import { type FormEvent, useState } from "react";
import type { HireOptions } from "../../shared/agents";
import { isRisky } from "../../shared/modes";
import type { ProviderSummary } from "../../shared/providers";
import { Check, Field, Labelled } from "../ui/Controls";
import { withLatest } from "../ui/keyboard";
import { OptionCards } from "../ui/OptionCards";
import { useAttempt } from "../ui/useAttempt";

interface HireStepProps {
  program: ProviderSummary;
  name: string;
  onName(name: string): void;
  /** Fails with the refusal. */
  onHire(options: HireOptions, name: string, crew: boolean): Promise<void>;
}

/** The first agent: only what matters on the first day. */
export function HireStep({ program, name, onName, onHire }: HireStepProps) {
  // Changed only by the cards below, which leave out the risky modes, so this form can't ask for
  // one.
  const [mode, setMode] = useState("");
  const [crew, setCrew] = useState(false);
  const { busy, error, attempt } = useAttempt();

  const onSubmit = (event: FormEvent) => {
    event.preventDefault();
    // With an empty mode the spread adds nothing: `permissionMode` is then absent, not an empty
    // string.
    const options = { provider: program.id, ...(mode && { permissionMode: mode }) };
    // Keeps a second submit from hiring again while the first is under way.
    if (!busy) void attempt(() => onHire(options, name, crew));
  };

  return (
    <form className="gap-l stack first-hire" onSubmit={onSubmit}>
      <Labelled label="Name" wrong={error}>
        <Field
          ref={withLatest}
          placeholder="Leave it empty and it brings its own"
          maxLength={20}
          autoComplete="off"
          spellCheck={false}
          value={name}
          onChange={onName}
        />
      </Labelled>
      <OptionCards
        legend="How much may it do alone?"
        about="you can change it at any time"
        name="first-mode"
        value={mode}
        cards={program.hireModes.filter(({ value }) => !isRisky(value))}
        onChange={setMode}
      />
      <div className="across end">
        <Check label="Bring a starter crew too: Explorer, Test writer, Reviewer" checked={crew} onChange={setCrew} />
        <button type="submit" className="btn primary" disabled={busy}>
          {busy ? "Hiring…" : "Hire and begin"}
        </button>
      </div>
    </form>
  );
}
