// What an agent of the project would be told if it began now.
import { useEffect, useState } from "react";
import type { ListedItem } from "../../../shared/library/items";
import { OPENING_BUDGET, type OpeningPreview, type PlaybookRule } from "../../../shared/library/playbook";
import { brandOf, DEFAULT_PROVIDER } from "../../../shared/providers";
import { useProviders } from "../../state/providers";
import { Select } from "../../ui/Controls";
import { qm } from "../../ui/qm";
import { ProviderTag } from "../../ui/Swatch";
import { useLibrary } from "../known";
import { show, useShowing } from "../showing";
import { highlightOpening } from "./highlightOpening";
import { describeReminder } from "./libraryReminder";
import { usePlaybookVersion } from "./playbooks";

/** Each letter of a rule is saved, and changes the text. */
const TYPING_MS = 150;

/**
 * One shared array, so the selector gives the same value each time while there is no list of
 * programs.
 */
const NO_PROGRAMS: never[] = [];
/**
 * The filter stands outside the selector, because it makes a new array at every call and would
 * look like a change each time.
 */
const useReadyPrograms = () =>
  useProviders((providers) => providers ?? NO_PROGRAMS).filter(({ detection }) => detection.state === "ready");

/**
 * The picked program, else the first that is ready, else the default, so there is an id to ask
 * with even before the programs are known.
 */
function useProgram(): string {
  const chosen = useShowing((showing) => showing.program);
  const [first] = useReadyPrograms();
  return chosen ?? first?.id ?? DEFAULT_PROVIDER;
}

/**
 * Gives the last text until the next one arrives, so the preview doesn't blink while someone
 * types. It is undefined before the first answer, without a folder, and after a request that
 * failed.
 */
export function useOpeningPreview(folder: string | null): OpeningPreview | undefined {
  const program = useProgram();
  const items = useLibrary((known) => known.items);
  const version = usePlaybookVersion();
  const [preview, setPreview] = useState<OpeningPreview>();
  // biome-ignore lint/correctness/useExhaustiveDependencies: other items and rules make another text
  useEffect(() => {
    // Each run of the effect has its own flag. Stopping the timer can't call back a request
    // already sent, so this drops an answer that comes after the folder, program or rules have
    // changed.
    let current = true;
    // Called with nothing, it clears the preview.
    const take = (told?: OpeningPreview) => current && setPreview(told);
    if (!folder) {
      take();
      return;
    }
    // Each change starts the wait again: five letters typed 100 ms apart send one request, 150 ms
    // after the last. A failure clears the text, so none is shown that may no longer hold.
    const timer = setTimeout(() => qm.library.preview(folder, program).then(take, () => take()), TYPING_MS);
    return () => {
      current = false;
      clearTimeout(timer);
    };
  }, [folder, program, items, version]);
  return preview;
}

interface PreviewProps {
  preview?: OpeningPreview;
}

/**
 * The app's own items are taken off, as the budget is for what the person put in: 1200 tokens with
 * 300 of the app's count as 900.
 */
const countedOf = ({ coreTokens, appTokens }: OpeningPreview) => coreTokens - appTokens;
/**
 * Exactly the budget still fits.
 */
const isOver = (preview: OpeningPreview) => countedOf(preview) > OPENING_BUDGET;

/**
 * Draws nothing until there is a preview, and nothing while it fits. `SizeLine` shows the same
 * number in either case.
 */
export const OverBudget = ({ preview }: PreviewProps) =>
  preview &&
  isOver(preview) && (
    <p className="over-budget" role="alert">
      <strong className="text-bad">
        The opening text is over budget: {countedOf(preview)} of {OPENING_BUDGET} tokens.
      </strong>{" "}
      Every agent pays this on every message. Move something to "Pointed at", or shorten it.
    </p>
  );

export const SizeLine = ({ preview }: PreviewProps) =>
  preview && (
    <span
      className={`text-quiet text-s nums size-line ${isOver(preview) ? "over" : ""}`}
      role="status"
      aria-label="Opening text size"
      data-hint={preview.appTokens > 0 ? `The app’s own items take ${preview.appTokens} more` : undefined}
    >
      opening text ≈ {countedOf(preview)} / {OPENING_BUDGET} tokens{isOver(preview) && " (over budget)"}
    </span>
  );

/**
 * The preview comes from the caller, so this text and the size lines can be drawn from one
 * request.
 */
interface OpeningTextProps extends PreviewProps {
  folder: string | null;
  /** Those that hold in the project. */
  rules: readonly PlaybookRule[];
  byId: ReadonlyMap<string, ListedItem>;
}

/** The text itself, what the agent may read and is reminded of, and who has it. */
export function OpeningText({ folder, rules, byId, preview }: OpeningTextProps) {
  // Only programs that are ready can be picked.
  const programs = useReadyPrograms();
  const program = useProgram();
  // Stands after the hooks, since React needs the same ones to run on every render, with a folder
  // or without.
  if (!folder) return <p className="faint">Open a project to see what its agents would be told.</p>;
  // Without a preview the parts are empty, and the placeholders further down stand in for them.
  const { core = "", indexIds = [], reminder = "" } = preview ?? {};
  // Besides the text it gets the names of rules told every time and the conditions of those
  // pointed at, to tell their pieces apart. The empty arrays make `flatMap` leave out rules of
  // other modes.
  const runs = highlightOpening(
    core,
    rules.flatMap(({ id, mode }) => (mode === "always" ? (byId.get(id)?.name ?? "") : [])),
    rules.flatMap(({ when, mode }) => (mode === "on-demand" ? when : [])),
  );
  // An id that isn't in `byId` is shown as it is, so an item the agent can ask for doesn't vanish
  // from the list. For an empty reminder the program decides the wording: only "claude" is told
  // that its rules are soft.
  return (
    <section className="stack opening" aria-label="What an agent is told">
      <h4>What every agent starts with</h4>
      {/* biome-ignore lint/a11y/noLabelWithoutControl: the field is its child */}
      <label className="text-quiet text-s across program-choice">
        Agent of
        <Select
          label="Program"
          value={program}
          choices={programs.map(({ id, label }) => ({ value: id as string, label }))}
          onChange={(program) => show({ program })}
        />
      </label>
      <pre className="printed" role="group" aria-label="Opening text">
        {core
          ? runs.map(({ text, kind }, at) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: a piece has nothing but its place
              <span key={at} className={kind}>
                {text}
              </span>
            ))
          : "(nothing: no rules apply here)"}
      </pre>
      <h4>It can ask for</h4>
      <p>{indexIds.map((id) => byId.get(id)?.name ?? id).join(", ") || "nothing"}</p>
      <h4>Reminder</h4>
      <p>
        {describeReminder(reminder) ||
          (program === "claude" ? "(none: every rule is soft)" : `(${brandOf(program)} has no per-turn reminder)`)}
      </p>
      <Holders />
    </section>
  );
}

/**
 * Reads the holders from the library store, apart from the preview, and leaves out the heading as
 * well when there are none. `stale` marks an agent that began with an older text.
 */
function Holders() {
  const holders = useLibrary((known) => known.holders);
  if (holders.length === 0) return null;
  return (
    <>
      <h4>Who gets this</h4>
      <ul className="holders" aria-label="Who has this text">
        {holders.map(({ id, name, provider, stale }) => (
          <li key={id} className={stale ? "old" : undefined}>
            <i className="text-ok dot" />
            <strong className="text-plain medium cut">{name}</strong>
            <ProviderTag id={provider} />
            <span>{stale ? "started on an older text" : "up to date"}</span>
          </li>
        ))}
      </ul>
    </>
  );
}
