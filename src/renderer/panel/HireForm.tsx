/*
 * Asks for a name and passes it to `onHire` together with the default provider. The name and the
 * last refusal are the only state here; a rejected `onHire` puts its text on the name's field. On
 * success the form does nothing by itself, so whoever renders it has to take it away.
 */
import { useState } from "react";
import { errText } from "../../bridge/errors";
import type { HireOptions, LeftoverChoice } from "../../shared/agents";
import type { Account, Preferences, Role } from "../../shared/projects";
import type { ProviderSummary } from "../../shared/providers";
import { Labelled } from "../ui/Controls";

export interface HireFormProps {
  /** The project's folder; empty when there is none. */
  folder: string;
  /** The programs that are ready, and the others. */
  providers: ProviderSummary[];
  unready: ProviderSummary[];
  onSetUp(provider: string): void;
  defaultProvider: string;
  roles: Role[];
  defaults: Preferences["defaults"];
  roleModels: Record<string, string>;
  accounts: Account[];
  /** The names of the programs' own logins. */
  own: Record<string, string>;
  /** Fails with the refusal, which the form shows. */
  onHire(options: HireOptions, name: string, base?: string, leftover?: LeftoverChoice): Promise<void>;
  onCancel(): void;
  onSaveRole(title: string, options: HireOptions): Promise<void>;
}

export function HireForm({ defaultProvider, onHire, onCancel }: HireFormProps) {
  const [name, setName] = useState("");
  const [error, setError] = useState("");
  return (
    <form
      onSubmit={(event) => {
        // Otherwise the browser would submit the form itself and load the page anew, and the state
        // would be lost.
        event.preventDefault();
        // An empty `defaultProvider` goes out as undefined and not as an empty string. The name is
        // passed as typed, not trimmed and possibly empty, so any check of it has to come from
        // `onHire`.
        onHire({ provider: defaultProvider || undefined }, name).catch((failure) => setError(errText(failure)));
      }}
    >
      <div className="dialog-body">
        <Labelled label="Name" wrong={error}>
          <input className="field" value={name} autoFocus onChange={(event) => setName(event.target.value)} />
        </Labelled>
      </div>
      <div className="dialog-foot">
        <button type="button" className="btn" onClick={onCancel}>
          Cancel
        </button>
        <button type="submit" className="btn primary">
          Hire
        </button>
      </div>
    </form>
  );
}
