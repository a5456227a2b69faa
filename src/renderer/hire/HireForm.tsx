/*
 * Gathers all that a new agent is hired with and hands it to `onHire`. One `fields` object holds
 * what was chosen; each render works out from it the program, model, mode and account in force,
 * and from those the `options` for hiring or saving a role. Plain fields change through `set`,
 * those that go through the rules through `choose`, and a role through `applyRole`. A leftover
 * found under the name holds back the Hire button until the person decides about it in the notice.
 * What was written is kept as a draft until the hire succeeds or Cancel is pressed.
 */
import { type FormEvent, useCallback, useEffect, useRef, useState } from "react";
import { errText } from "../../bridge/errors";
import { accountColor, accountName } from "../../shared/accounts";
import type { HireOptions, LeftoverChoice } from "../../shared/agents";
import type { RepoBranches } from "../../shared/code";
import { effortsFor } from "../../shared/models";
import { isRisky } from "../../shared/modes";
import type { Preferences } from "../../shared/preferences";
import type { Account, Role } from "../../shared/projects";
import { DEFAULT_PROVIDER, type ProviderSummary } from "../../shared/providers";
import { FigureSpot } from "../pixel/FigureSpot";
import { BasePicker } from "../ui/BasePicker";
import { Button, Check, Field, Labelled, SmallButton, TextField, Wrong } from "../ui/Controls";
import { withKeyboard } from "../ui/keyboard";
import { lookUp } from "../ui/lookUp";
import { OptionCards } from "../ui/OptionCards";
import { qm } from "../ui/qm";
import { programColor } from "../ui/Swatch";
import { toast } from "../ui/toasts";
import { useAttempt } from "../ui/useAttempt";
import { keepWriting, recallWriting } from "../ui/writing";
import { LeftoverNotice } from "./LeftoverNotice";
import { PlaybookNote } from "./PlaybookNote";
import { applyRole, chosen, chosenAccount, EFFORTS, type Fields, listed, modelsOf, optionsOf } from "./rules";
import { SaveRole } from "./SaveRole";
import { useLeftover } from "./useLeftover";
import "./hire.css";

interface HireFormProps {
  /** The project's folder; empty when there is none. */
  folder: string;
  /** The programs that are ready, and the others. */
  providers: ProviderSummary[];
  /**
   * Shown as cards that can't be picked, each with a button that leads to `onSetUp`.
   */
  unready: ProviderSummary[];
  onSetUp(provider: string): void;
  /**
   * Read on the first render only; a later change doesn't move the person's choice.
   */
  defaultProvider: string;
  roles: Role[];
  defaults: Preferences["defaults"];
  roleModels: Record<string, string>;
  /**
   * Those of every program. The form filters them for the cards, but names and colours are looked
   * up in the whole list.
   */
  accounts: Account[];
  /** The names of the programs' own logins. */
  own: Record<string, string>;
  /** Fails with the refusal, which the form shows. */
  onHire(options: HireOptions, name: string, base?: string, leftover?: LeftoverChoice): Promise<void>;
  onCancel(): void;
  onSaveRole(title: string, options: HireOptions): Promise<void>;
}

/**
 * The order of the groups in the role list.
 */
const GROUPS: [Role["source"], string][] = [
  ["built-in", "Ready-made"],
  ["project", "This project's agents"],
  ["your", "Your Claude agents"],
  ["saved", "Saved by you"],
];

/**
 * Stands in until the branches are known and after a failed lookup. Its empty list makes
 * `ownBranch` false, so the form offers no base and sends none.
 */
const NO_BRANCHES: RepoBranches = { current: "", branches: [] };

/**
 * Asks again whenever the folder changes. What `lookUp` returns becomes the effect's cleanup, and
 * a failure puts the empty facts back, so branches of a former folder don't stay.
 */
function useBranches(folder: string): RepoBranches {
  const [facts, setFacts] = useState(NO_BRANCHES);
  useEffect(() => lookUp(() => qm.repoBranches(folder), setFacts, { fail: () => setFacts(NO_BRANCHES) }), [folder]);
  return facts;
}

/** Everything that an agent can be hired with. */
export function HireForm(props: HireFormProps) {
  const { folder, providers, unready, onSetUp, roles, defaults, roleModels, own, onHire, onCancel, onSaveRole } = props;
  /** Names what the person wrote into a form that went by Esc, or by a click beside it. */
  const unfinished = `qm.hire.${folder}`;
  // Runs on the first render only. The recalled draft is spread last so that its fields win over
  // the defaults.
  const [fields, setFields] = useState<Fields>(() => {
    // Hides the prop `own` within this function. The five values go in twice: flat, as the current
    // choice, and together under `own`.
    const own = { model: defaults.model, effort: "", mode: defaults.permissionMode, chrome: false, remote: false };
    return {
      ...own,
      own,
      role: "",
      provider: props.defaultProvider,
      name: "",
      hint: "",
      budget: "",
      instructions: "",
      brought: "",
      inPlace: defaults.inPlace,
      base: "",
      ...recallWriting<Fields>(unfinished),
    };
  });
  // Builds on the latest fields, not on those of this render, so several changes in one event add
  // up instead of undoing each other.
  const set = (change: Partial<Fields>) => setFields((before) => ({ ...before, ...change }));
  // Model, effort, mode, Chrome and remote control go this way, so that `chosen` decides what else
  // changes with them.
  const choose = (choice: Parameters<typeof chosen>[1]) => setFields((before) => chosen(before, choice));
  // React empties this when the form leaves the page, which tells `hire` that nobody will see the
  // error in it.
  const form = useRef<HTMLFormElement>(null);
  const { busy, error, setError, attempt } = useAttempt();
  const [sure, setSure] = useState(false);
  const facts = useBranches(folder);
  // The picker wants a function that loads, but the branches are here already, so it gets them
  // without a second lookup. It is a new function only when the facts change.
  const loadBranches = useCallback(async () => facts, [facts]);

  const { name, inPlace } = fields;
  // While `left` isn't null a plain submit is refused. Until `current` is true the notice is told
  // that it is busy.
  const { left, current, lookAgain } = useLeftover(folder, name, inPlace);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another name or place is another question
  useEffect(() => {
    // A confirmation given for one name must not count for another, and a refusal of the old name
    // says nothing about the new one.
    setSure(false);
    setError("");
  }, [folder, name, inPlace]);

  // The programs may still be looked for when the form opens.
  const program = providers.find(({ id }) => id === fields.provider) ?? providers[0];
  // With no program yet, this and what follows fall back to empty or default values, so the form
  // can be drawn before any is found.
  const label = program?.label ?? "";
  // Chrome and the budget are offered unless the program says false, so also while nothing is
  // known. Remote control needs a clear yes.
  const can = program?.capabilities;
  const models = modelsOf(program);
  // The select, the effort levels, the summary and the options all use this value and not the raw
  // `fields.model`, so they agree on one model.
  const model = listed(program, fields.model);
  const modelLabel = models.find(({ value }) => value === model)?.label ?? "Default model";
  // If there are none, a note takes the place of the effort select. An effort that this model
  // lacks is shown as the empty choice.
  const levels = effortsFor(models, model);
  // A program without modes of its own gets a single default one. The list is thus never empty,
  // which the `modes[0]!` below relies on.
  const modes = program?.hireModes.length ? program.hireModes : [{ value: "", label: "Default", hint: "" }];
  const mode = modes.find(({ value }) => value === fields.mode) ?? modes[0]!;
  const role = roles.find(({ id }) => id === fields.role);
  // Without a login for this program the account cards are left out, and `optionsOf` gets
  // undefined for the account.
  const accounts = props.accounts.filter(({ provider }) => provider === program?.id);
  const account = chosenAccount(fields.account, accounts, defaults.accounts[program?.id ?? ""]);
  // Made anew on each render and used both for hiring and for saving a role, so a saved role
  // matches what the form would hire.
  const options = optionsOf({ ...fields, model }, program, accounts.length ? account : undefined, role);
  useEffect(() => {
    const { instructions, brought } = fields;
    // Only instructions that the person wrote are worth a draft. Blank ones, or ones still equal
    // to `brought`, clear it; with one word changed the whole form is kept, not just the text.
    keepWriting(unfinished, instructions.trim() && instructions !== brought ? fields : undefined);
  }, [unfinished, fields]);
  // An empty field means the folder's current branch, so the base fills itself in once the lookup
  // answers.
  const base = fields.base || facts.current;
  // A base makes sense only where the agent gets a branch: not in the folder itself, not before
  // the first commit, and not while no branches are known.
  const ownBranch = !inPlace && !facts.unborn && facts.branches.length > 0;

  // The submit calls this without a choice, the leftover notice with one.
  const hire = (choice?: LeftoverChoice) =>
    attempt(async () => {
      try {
        // The base goes along only if it differs from the folder's branch: with `main` checked
        // out, picking `main` sends undefined and picking `dev` sends `dev`.
        await onHire(options, name, ownBranch && base !== facts.current ? base : undefined, choice);
        // Cleared only after the hire went through, so a refusal doesn't cost the person their
        // text.
        keepWriting(unfinished, undefined);
      } catch (failure) {
        // Closed meanwhile, the form can't tell.
        if (!form.current) toast(errText(failure));
        // What is left under this name may be different after a failed try. Nothing waits for the
        // answer.
        void lookAgain();
        // Thrown on so that `attempt` learns of the failure too.
        throw failure;
      }
    });
  const onSubmit = (event: FormEvent) => {
    // Otherwise the browser would send the form itself and load the page anew.
    event.preventDefault();
    // The same conditions turn off the Hire button. The notice calls `hire` directly, so its
    // choice gets through although `left` is still set.
    if (!busy && !left) void hire();
  };

  return (
    <form ref={form} className="stack hire-form" aria-label="Hire an agent" onSubmit={onSubmit}>
      <div className="hire-body fade-below">
        <div className="hire-who">
          <FigureSpot name={name.trim() || "New hire"} scale={4} />
          <Labelled label="Name" note={[label, modelLabel, mode.label].filter(Boolean).join(" · ")}>
            <Field
              ref={withKeyboard}
              placeholder="auto"
              maxLength={20}
              autoComplete="off"
              spellCheck={false}
              value={name}
              onChange={(name) => set({ name })}
            />
          </Labelled>
          {left && <LeftoverNotice left={left} busy={busy || !current} sure={sure} onAsk={setSure} onChoose={hire} />}
          {providers.length + unready.length > 1 && (
            <OptionCards
              legend="Provider"
              about="what runs the agent"
              name="provider"
              value={program?.id ?? ""}
              cards={providers.map(({ id, label, detection: { version } }) => ({
                value: id,
                label: <span style={{ color: programColor(id) }}>{label}</span>,
                hint: version ? `ready · ${version}` : "ready",
              }))}
              onChange={(provider) => {
                // The provider has to be set first: the updates run in order, so `chosen` already
                // sees the new one. The empty model and mode then drop what was picked for the
                // former program.
                set({ provider });
                choose({ model: "", mode: "" });
              }}
            >
              {unready.map(({ id, label, detection: { state } }) => (
                <div key={id} className="option-card off">
                  <strong>{label}</strong>
                  <span>{state === "needs-sign-in" ? "not signed in" : "not installed"}</span>
                  <SmallButton onClick={() => onSetUp(id)}>Set up {label.split(" ")[0]} →</SmallButton>
                </div>
              ))}
            </OptionCards>
          )}
          {accounts.length > 0 && (
            <OptionCards
              legend="Account"
              about="which login it runs on"
              name="account"
              value={account}
              cards={["", ...accounts.map(({ id }) => id)].map((id) => ({
                value: id,
                label: (
                  <>
                    <span className="dot" style={{ color: accountColor(props.accounts, id) }} />
                    {accountName(props.accounts, id, program!.id, own)}
                  </>
                ),
              }))}
              onChange={(id) => set({ account: id })}
            />
          )}
          <Labelled label="Role" note={role ? role.blurb : "Start from a ready-made job, or set everything yourself"}>
            <select
              className="field"
              value={fields.role}
              onChange={({ target }) =>
                setFields((before) =>
                  applyRole(
                    before,
                    roles.find(({ id }) => id === target.value),
                    providers,
                    roleModels,
                  ),
                )
              }
            >
              <option value="">Blank agent</option>
              {GROUPS.map(([source, title]) => {
                const group = roles.filter((one) => one.source === source);
                // An empty group gives false, which React draws as nothing, so no heading stands
                // without roles.
                return (
                  group.length > 0 && (
                    <optgroup key={source} label={title}>
                      {group.map(({ id, title }) => (
                        <option key={id} value={id}>
                          {title}
                        </option>
                      ))}
                    </optgroup>
                  )
                );
              })}
            </select>
          </Labelled>
        </div>
        <div className="hire-how">
          <div className="hire-model">
            <Labelled label="Model">
              <select className="field" value={model} onChange={({ target }) => choose({ model: target.value })}>
                {models.map(({ value, label }) => (
                  <option key={value} value={value}>
                    {label}
                  </option>
                ))}
              </select>
            </Labelled>
            {levels.length > 0 ? (
              <Labelled label="Effort">
                <select
                  className="field"
                  value={levels.includes(fields.effort) ? fields.effort : ""}
                  onChange={({ target }) => choose({ effort: target.value })}
                >
                  {EFFORTS.filter(({ value }) => !value || levels.includes(value)).map(({ value, label }) => (
                    <option key={value} value={value}>
                      {label}
                    </option>
                  ))}
                </select>
              </Labelled>
            ) : (
              <p className="note">{label} sets thinking inside the model's name, so there is no separate effort.</p>
            )}
            {can?.budget !== false && (
              <Labelled label="Budget (USD)" note="Warns at 80% and 100%">
                <Field
                  inputMode="decimal"
                  placeholder="none"
                  value={fields.budget}
                  onChange={(budget) => set({ budget })}
                />
              </Labelled>
            )}
          </div>
          <OptionCards
            legend="Permissions"
            about="what it may do without asking"
            name="mode"
            value={mode.value}
            cards={modes.map((one) => ({ ...one, risky: isRisky(one.value) }))}
            onChange={(mode) => choose({ mode })}
          />
          <Labelled label="Extra instructions">
            <TextField
              rows={2}
              placeholder="Added to the agent's instructions, e.g. prefer small commits"
              value={fields.instructions}
              onChange={(instructions) => set({ instructions })}
            />
          </Labelled>
          <div className="wraps hire-checks">
            {can?.chrome !== false && (
              <Check label="Let it use Chrome" checked={fields.chrome} onChange={(chrome) => choose({ chrome })} />
            )}
            <Check
              label="Work in my folder directly (no branch)"
              title="No worktree and no qm/ branch: the agent edits your folder directly, so other agents on it can overwrite each other"
              checked={inPlace || facts.unborn === true}
              disabled={facts.unborn}
              onChange={(on) => set({ inPlace: on })}
            />
            {can?.remote && (
              <Check
                role="switch"
                label="Remote control"
                note={["Continue this agent from your phone.", program?.remoteNote].filter(Boolean).join(" ")}
                checked={fields.remote}
                onChange={(remote) => choose({ remote })}
              />
            )}
          </div>
          {facts.unborn && (
            <p className="note">
              This repository has no commits yet, so the agent works in the folder itself. Once it has a first commit,
              new agents get a branch of their own.
            </p>
          )}
          {ownBranch && (
            <div className="across hire-base">
              <span>Branch from</span>
              <BasePicker
                label="Branch from"
                value={base}
                load={loadBranches}
                onPick={(picked) => set({ base: picked })}
                note="The agent works on its own branch, started from this one, and lands back on it."
              />
              {base === facts.current && <span className="note">this folder's branch</span>}
            </div>
          )}
          <PlaybookNote folder={folder} program={program?.id ?? DEFAULT_PROVIDER} />
        </div>
      </div>
      <Wrong className="hire-error">{error}</Wrong>
      <div className="dialog-foot">
        <p className="grow note">
          Hiring <strong>{name.trim() || "a new hire"}</strong> {label && `on ${label}`} with {modelLabel}
        </p>
        <SaveRole onSave={(title) => onSaveRole(title, options)} />
        <Button
          onClick={() => {
            // Cancel gives the text up, so the draft goes before the form closes, and the next
            // form for this folder starts from the defaults.
            keepWriting(unfinished, undefined);
            onCancel();
          }}
        >
          Cancel
        </Button>
        <button
          type="submit"
          className="btn primary"
          disabled={busy || left !== null}
          title={left ? `Choose what to do with ${left.branch} above first` : undefined}
        >
          {busy ? "Hiring…" : "Hire"}
        </button>
      </div>
    </form>
  );
}
