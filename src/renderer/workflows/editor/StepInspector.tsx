/*
 * Shows the settings of one step and turns each input into a new workflow for `change`; it holds
 * no state of its own. The step's `kind` decides nearly everything: it is split into who does the
 * step and which part it plays, and changing either goes through helpers that return the workflow
 * with the step altered. The kind also picks which further controls appear, such as the command of
 * a check or the model of an audit. Plain fields are patched through one shared `set`, which the
 * rule switches use as well.
 */
import type { ReactNode } from "react";
import type { ListedItem } from "../../../shared/library/items";
import {
  asksYouButNever,
  BRIEF_MAX,
  isSkippable,
  OPTIONAL_KINDS,
  SKILL_KINDS,
  SKIPPABLE_KINDS,
  type StepKind,
  stepName,
  type WorkflowDef,
  type WorkflowStep,
} from "../../../shared/workflows/definition";
import type { SkillStates } from "../../../shared/workflows/entries";
import { PixelIcon, type PixelIconName } from "../../pixel/PixelIcon";
import { AddItemMenu } from "../../ui/AddItemMenu";
import { Field, Labelled, Segments, Select, SmallButton, TextField } from "../../ui/Controls";
import { OutlineIcon } from "../../ui/Icons";
import {
  DOERS,
  type Doer,
  ROLES,
  roleOf,
  type StepRole,
  setStep,
  whoCan,
  whoOf,
  withBy,
  withRole,
  withWho,
} from "../flow/stepEdit";
import { SKILL_WORDS } from "../flow/stepWords";

/**
 * Typed as a full Record, so a new step kind won't compile until it has a hint here.
 */
const BRIEF_HINT: Record<StepKind, string> = {
  plan: "What the agent should do here (optional)",
  work: "What the agent should do here (optional)",
  check: "What this check is for (optional)",
  audit: "What the reviewer should look at (optional)",
  approve: "What you are asked to approve (optional)",
  pr: "What the agent should put in the pull request (optional)",
  merge: "A note for whoever lands it (optional)",
};

/**
 * `label` and `does` are written out for the present doer, while `label` and `hint` make up the
 * tooltip of each button.
 */
const WHO: Record<Doer, { label: string; icon: PixelIconName; does: string; hint: string }> = {
  agent: {
    label: "Agent",
    icon: "agent",
    does: "Works on its own",
    hint: "The agent does it, and says when it is done.",
  },
  command: {
    label: "Command",
    icon: "command",
    does: "Runs a command",
    hint: "The app runs a command in the agent's worktree.",
  },
  reviewer: {
    label: "Reviewer",
    icon: "review",
    does: "A second agent reads it",
    hint: "A model reads the branch against the plan and reports what it finds.",
  },
  you: { label: "You", icon: "you", does: "You decide", hint: "It waits for you." },
};

/**
 * Gives the words for the part select and also limits it: a role without an entry under its doer
 * isn't offered. Command and reviewer have no entry, so they never get the select.
 */
const PARTS: Partial<Record<Doer, Partial<Record<StepRole, string>>>> = {
  agent: {
    none: "A step of work",
    plan: "The plan, approved before any edit",
    pr: "The pull request, held until the steps before it pass",
  },
  you: { none: "An approval", land: "Landing it into the base branch" },
};

const SKILL_WORDS_OF_MENU = {
  label: "Add skill…",
  title: "Add a skill",
  placeholder: "Search skills…",
  search: "Search skills",
  here: "already on this step",
  tag: "on this step",
};
/**
 * At this many skills the add menu goes away; it returns when one is removed.
 */
const SKILLS_MAX = 8;

interface StepInspectorProps {
  workflow: WorkflowDef;
  /**
   * Must be the index of an existing step, as the step is read without a check.
   */
  place: number;
  /** The library's. */
  skills: readonly ListedItem[];
  states: SkillStates;
  change(next: WorkflowDef): void;
}

/** Every setting that a step has. */
export function StepInspector({ workflow, place, skills, states, change }: StepInspectorProps) {
  // The callers keep to this: the chart drops an index past the end, and the list maps over the
  // steps themselves.
  const step = workflow.steps[place]!;
  // The empty strings keep the text fields controlled when a setting is missing. `retries` has no
  // default, because an empty field differs from 0: clearing it sends undefined and shows the
  // placeholder, while typing 0 sends 0, as the text "0" is truthy.
  const { kind, name = "", brief = "", run = "", retries, model = "", skills: own = [] } = step;
  const number = place + 1;
  // Starts from the workflow of this render, so whatever one event alters belongs in a single
  // patch; a second call in the same handler would start from the old workflow again.
  const set = (patch: Partial<WorkflowStep>) => change(setStep(workflow, place, patch));
  const doer = whoOf(kind);
  const role = roleOf(kind);
  // The present doer is kept even if `whoCan` would refuse it, so that the row has a pressed
  // button. The others appear only if they can take the role the step has now, which means that
  // changing the role can change this row.
  const doers = DOERS.filter((one) => one === doer || whoCan(one, role));
  // Works the other way round: the roles open to the present doer, plus the present one, cut down
  // to those with words in PARTS. The select is drawn only for two or more, since a single part
  // leaves no choice.
  const roles = ROLES.filter((one) => one === role || whoCan(doer, one)).filter((one) => PARTS[doer]?.[one]);
  return (
    <div className="gap-l grow stack step-inspector">
      <div className="across who-does" role="group" aria-label={`Who does step ${number}`}>
        {doers.map((one) => (
          <button
            key={one}
            type="button"
            className="icon-btn"
            aria-label={WHO[one].label}
            aria-pressed={one === doer}
            data-hint={`${WHO[one].label}: ${WHO[one].hint}`}
            onClick={() => one !== doer && change(withWho(workflow, place, one))}
          >
            <PixelIcon name={WHO[one].icon} />
          </button>
        ))}
        <b>{WHO[doer].label}</b> <span className="faint">{WHO[doer].does}</span>
      </div>
      <Field
        aria-label={`Name of step ${number}`}
        maxLength={40}
        placeholder={stepName({ kind })}
        value={name}
        onChange={(name) => set({ name })}
      />
      <TextField
        rows={3}
        aria-label={`Brief of step ${number}`}
        maxLength={BRIEF_MAX}
        placeholder={BRIEF_HINT[kind]}
        value={brief}
        onChange={(brief) => set({ brief })}
      />
      {asksYouButNever(step) && <NeverAsks {...{ workflow, place, change }} />}
      {kind === "work" && <Finisher {...{ workflow, place, change }} />}
      {roles.length > 1 && (
        <Labelled label="Part it plays">
          <Select
            label={`Part of step ${number}`}
            value={role}
            choices={roles.map((one) => ({ value: one, label: PARTS[doer]![one]! }))}
            onChange={(part) => change(withRole(workflow, place, part))}
          />
        </Labelled>
      )}
      {kind === "check" && (
        <>
          <Labelled label="Command">
            <Field
              className="code"
              maxLength={300}
              placeholder="The command to run, such as npm test"
              value={run}
              onChange={(run) => set({ run })}
            />
          </Labelled>
          <Labelled label="Retries">
            <Field
              type="number"
              min={0}
              max={5}
              placeholder="2"
              value={retries ?? ""}
              onChange={(text) => set({ retries: text ? Number(text) : undefined })}
            />
          </Labelled>
        </>
      )}
      {kind === "audit" && (
        <Labelled label="Reviewer model">
          <Field maxLength={40} placeholder="by the dial" value={model} onChange={(model) => set({ model })} />
        </Labelled>
      )}
      {SKILL_KINDS.includes(kind) && (
        <div className="labelled">
          <span className="name">Skills</span>
          <span className="skills">
            {own.map((id) => {
              // A skill that the states don't mention is drawn as ready, as it is in SkillChips.
              const { [id]: state = "ready" } = states;
              return (
                <span key={id} className={`tag ${state}`}>
                  {id} {SKILL_WORDS[state] && <small>{SKILL_WORDS[state]}</small>}
                  <button
                    type="button"
                    aria-label={`Remove skill ${id} from step ${number}`}
                    onClick={() => set({ skills: own.filter((other) => other !== id) })}
                  >
                    <OutlineIcon name="cross" size={9} />
                  </button>
                </span>
              );
            })}
            {own.length < SKILLS_MAX && (
              <AddItemMenu
                items={skills}
                added={new Set(own)}
                onAdd={(id) => set({ skills: [...own, id] })}
                words={SKILL_WORDS_OF_MENU}
              />
            )}
          </span>
        </div>
      )}
      {kind !== "merge" && <Rules step={step} number={number} set={set} />}
    </div>
  );
}

/**
 * What a control needs to build a new workflow for one step by itself, without the inspector's
 * `set`.
 */
type Edited = Pick<StepInspectorProps, "workflow" | "place" | "change">;

/** The agent would wait for an answer that nobody is asked for. */
const NeverAsks = ({ workflow, place, change }: Edited) => (
  <div className="stack box never-asks" role="note" aria-label={`Step ${place + 1} never asks you`}>
    <p>
      <b>This brief asks for your approval, but the step never asks you.</b> The agent would wait for an answer nobody
      asks you for.
    </p>
    <SmallButton
      data-hint="You finish the step: the agent does its part, then you answer on one card"
      onClick={() => change(withBy(workflow, place, "person"))}
    >
      Make it mine
    </SmallButton>
  </div>
);

/**
 * Drawn for work steps only. Choosing "Me" goes through `withBy`, the same helper as the "Make it
 * mine" button, and brings up the two fields for the answer buttons' words.
 */
function Finisher({ workflow, place, change }: Edited) {
  // A step without `by` counts as finished by the agent. Missing button words become empty
  // strings, so the fields show "Approve" and "Send back" as placeholders and nothing is written
  // until someone types.
  const { by = "agent", confirm = "", reject = "" } = workflow.steps[place]!;
  const number = place + 1;
  return (
    <div className="labelled">
      <span className="name">Who finishes it</span>
      <Segments<"agent" | "person">
        label={`Who finishes step ${number}`}
        className="small"
        value={by}
        choices={[
          { value: "agent", label: "The agent", hint: "reports it done" },
          { value: "person", label: "Me", hint: "I say how it went" },
        ]}
        onChange={(next) => change(withBy(workflow, place, next))}
      />
      {by === "person" && (
        <>
          <span className="note">
            The agent does what the brief says, then reports the step. You answer once, on one card.
          </span>
          <span className="beside">
            <Field
              className="shrinks"
              aria-label={`Done button of step ${number}`}
              maxLength={40}
              placeholder="Approve"
              value={confirm}
              onChange={(confirm) => change(setStep(workflow, place, { confirm }))}
            />
            <Field
              className="shrinks"
              aria-label={`Send-back button of step ${number}`}
              maxLength={40}
              placeholder="Send back"
              value={reject}
              onChange={(reject) => change(setStep(workflow, place, { reject }))}
            />
          </span>
        </>
      )}
    </div>
  );
}

/**
 * Kinds that can be held back before they start. Plan, approve and merge are not among them, so
 * they get no such switch.
 */
const ASKS_FIRST: readonly StepKind[] = ["work", "check", "audit", "pr"];

/**
 * Each switch appears only for the kinds it applies to, so a step may show several or none. The
 * "Asks me first" switch also needs a step that isn't finished by the person: a work step set to
 * "Me" loses it.
 */
function Rules({ step, number, set }: { step: WorkflowStep; number: number; set(patch: Partial<WorkflowStep>): void }) {
  // The settings differ in what a missing value means. Without `start` or `optional` the switch is
  // off, so turning it off stores undefined. Without `gate` a plan still needs approval, so
  // turning that off has to write "auto". `skippable` is written as true or false, and its present
  // state is read through `isSkippable` instead of from the field.
  const { kind, by, start, gate, optional = false } = step;
  // True when the step can show at least one of the two switches for passing over it; the note
  // that tells them apart is drawn only then.
  const mayPass = OPTIONAL_KINDS.includes(kind) || SKIPPABLE_KINDS.includes(kind);
  return (
    <div className="labelled" role="group" aria-label={`Settings of step ${number}`}>
      <span className="name">Rules</span>
      <span className="rules">
        {ASKS_FIRST.includes(kind) && by !== "person" && (
          <Rule
            icon="play"
            on={start === "run"}
            hint="It does not start until you say yes: the agent does nothing for it before. Off, it goes ahead as soon as its turn comes."
            onChange={(on) => set({ start: on ? "run" : undefined })}
          >
            Asks me first
          </Rule>
        )}
        {kind === "plan" && (
          <Rule
            icon="check"
            on={gate !== "auto"}
            hint="Once the plan is written, the run waits for you to approve it or send it back before anything is edited."
            onChange={(on) => set({ gate: on ? "approve" : "auto" })}
          >
            Needs my approval
          </Rule>
        )}
        {OPTIONAL_KINDS.includes(kind) && (
          <Rule
            icon="optional"
            on={optional}
            hint="The agent may skip it itself and say why. You can skip it too."
            onChange={(on) => set({ optional: on || undefined })}
          >
            Optional
          </Rule>
        )}
        {SKIPPABLE_KINDS.includes(kind) && (
          <Rule
            icon="skip"
            on={isSkippable(step)}
            hint="Only you can skip it, and the agent has to ask. Off, the step is required: Not now refuses it."
            onChange={(on) => set({ skippable: on })}
          >
            Skippable
          </Rule>
        )}
      </span>
      {mayPass && (
        <span className="note">
          <b>Skippable:</b> only you can skip it; the agent has to ask. <b>Optional:</b> the agent may skip it and say
          why.
        </span>
      )}
    </div>
  );
}

interface RuleProps {
  icon: PixelIconName;
  /**
   * The state to show, worked out by Rules from the step.
   */
  on: boolean;
  hint: string;
  /**
   * Receives the state to go to, not the one being left.
   */
  onChange(on: boolean): void;
  children: ReactNode;
}

/**
 * Keeps no state: a press reports the opposite of `on`, and the switch looks different only once
 * the changed step comes back down as a new `on`. If the change isn't taken up, it stays as it
 * was.
 */
const Rule = ({ icon, on, hint, onChange, children }: RuleProps) => (
  <button
    type="button"
    role="switch"
    className="inline text-s text-quiet sinks rule-chip"
    aria-checked={on}
    data-hint={hint}
    onClick={() => onChange(!on)}
  >
    <PixelIcon name={icon} scale={1} /> {children}
  </button>
);
