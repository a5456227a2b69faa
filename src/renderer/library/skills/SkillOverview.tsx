/*
 * Lays out the details of one library skill: where it works, which projects used it, the folder it
 * lies in, an offer to swap a copy for its original, and the ways to take its links out. A second,
 * smaller page does the same for a skill that was found but not added, and both draw origin,
 * project and accounts through PlaceFacts. Removal goes in two stages: a plan is fetched for the
 * chosen scope, then RemoveFrom gets it as lines of text with a `commit` that sends the same plan
 * back. Nothing here keeps state of its own; changes are reported through the callbacks.
 */
import type { ReactNode } from "react";
import { sizeText } from "../../../shared/amounts";
import type { ListedItem } from "../../../shared/library/items";
import type { RemovalScope, SkillCandidate, SkillPlaces } from "../../../shared/library/skills";
import type { ItemUsage } from "../../../shared/library/uses";
import { MainButton, SmallButton } from "../../ui/Controls";
import { qm } from "../../ui/qm";
import { FolderButtons } from "../item/ItemFiles";
import { Bars } from "../usage/UsageBits";
import { type RemovalAsk, RemoveFrom, type RemoveOption } from "./RemoveFrom";
import { shortPath } from "./skillGroups";
import "../item/item.css";
import "./overview.css";

interface SkillOverviewProps {
  item: ListedItem;
  /** Missing for one that was never used. */
  use?: ItemUsage;
  /**
   * WhereUsed needs it to turn the project keys in `use` into names.
   */
  places: SkillPlaces;
  /** The places that can use it. */
  where: ReactNode;
  /** The folder of a found skill of the same name, when this one is a copy. */
  original?: string;
  /**
   * Disables the button that swaps the copy for its original.
   */
  busy: boolean;
  /** The open project. */
  folder?: string;
  /** Links were made or taken away. */
  onChanged(): void;
  /**
   * Stands last under "Take it out of", and stays there when the link removal above it is left
   * out.
   */
  footer: ReactNode;
  /**
   * Gets the original's folder and the rectangle of the clicked button, read during the click.
   */
  onUseOriginal(folder: string, at: DOMRect): void;
}

/** Where a skill is, and the ways to take it out. */
export function SkillOverview(props: SkillOverviewProps) {
  const { item, use, places, where, original, busy, folder, onChanged, footer, onUseOriginal } = props;
  // Without a `place` the skill is kept in the library itself, and `item.dir` takes over as the
  // folder to show and open. `missing` hides what needs a folder that still exists: the sockets,
  // the folder buttons and the link removal. A place of kind "plugin" hides the link removal too.
  const { id, name, place, missing, size } = item;
  return (
    <>
      {!missing && (
        <section>
          <h4>Where it works</h4>
          {where}
        </section>
      )}
      {use && use.projects.length > 0 && <WhereUsed use={use} places={places} />}
      <section>
        <h4>Where it lives</h4>
        <dl className="facts">
          <dt>Folder</dt>
          <dd className="shrinks baseline with-buttons">
            {place ? (
              <code className="cut" title={place.real}>
                {place.real}
                {missing && " (gone)"}
              </code>
            ) : (
              <span className="cut" title={item.dir}>
                Kept in the library itself
              </span>
            )}
            {size && <span className="faint">{sizeText(size.bytes)}</span>}
            {!missing && <FolderButtons id={id} path={place?.real ?? item.dir} />}
          </dd>
          {place && <PlaceFacts place={place} />}
        </dl>
        {original && (
          <div className="stack box original">
            <p>
              The original is still there. A link to it costs nothing and frees{" "}
              {size ? sizeText(size.bytes) : "the copy"}. If this copy differs from it, you see how before anything is
              deleted.
            </p>
            <SmallButton
              disabled={busy}
              onClick={({ currentTarget }) => onUseOriginal(original, currentTarget.getBoundingClientRect())}
            >
              Use the original, delete the copy
            </SmallButton>
          </div>
        )}
      </section>
      <section>
        <h4>Take it out of</h4>
        {!missing && place?.kind !== "plugin" && (
          <SkillRemoveFrom id={id} name={name} folder={folder} onChanged={onChanged} />
        )}
        {footer}
      </section>
    </>
  );
}

/** What is noted of the place that a skill was found in. */
function PlaceFacts({ place }: { place: Omit<SkillCandidate, "name" | "description" | "source" | "dir"> }) {
  // Takes the place of a library item as well as a whole found candidate, which is why the type
  // leaves out the fields only a candidate has. A licence never shows by itself: "acme/skills"
  // with "MIT" reads "acme/skills · MIT", but without `from` the line is dropped. A project shows
  // only for the kind "project", and an empty account list counts as none.
  const { kind, from, license, project, accounts } = place;
  return (
    <>
      {from && (
        <>
          <dt>From</dt>
          <dd>
            <code>{license ? `${from} · ${license}` : from}</code>
          </dd>
        </>
      )}
      {kind === "project" && project && (
        <>
          <dt>Project</dt>
          <dd title={project}>{shortPath(project)}</dd>
        </>
      )}
      {accounts && accounts.length > 0 && (
        <>
          <dt>Accounts</dt>
          <dd>{accounts.join(" · ")}</dd>
        </>
      )}
    </>
  );
}

function WhereUsed({ use, places }: { use: ItemUsage; places: SkillPlaces }) {
  // A project that isn't in `places` falls back to its key, so its bar still has a name.
  const nameOf = (key: string) => places.projects.find((project) => project.key === key)?.name ?? key;
  // Sorts a copy, because sort works in place and would reorder the array inside the `use` prop.
  // Counts of 2, 9 and 5 come out as 9, 5, 2.
  const projects = [...use.projects].sort((a, b) => b.used - a.used);
  return (
    <section>
      <h4>Where it is used</h4>
      <Bars rows={projects.map(({ key, used }) => ({ name: nameOf(key), n: used, hint: key }))} />
    </section>
  );
}

/**
 * The choices that need no open project. Their keys are more than React keys: `plan` sends the
 * chosen one as the scope of the request, so renaming a key changes what is asked for.
 */
const EVERYWHERE: readonly RemoveOption[] = [
  { key: "projects", label: "Every project", hint: "The links in every project the app knows", icon: "layers" },
  { key: "global", label: "Global", hint: "The links in Claude’s and Antigravity’s own folders", icon: "globe" },
  { key: "all", label: "Everywhere", hint: "Every link, global and project", icon: "unlink", tone: "danger" },
  {
    key: "keep-global",
    label: "Keep one global, remove the project ones",
    hint: "Links it into the programs installed here first, then takes the project links away",
    icon: "pin",
    tone: "keep",
  },
];
/**
 * Kept apart from the others because its scope carries a folder, so it is offered only while a
 * project is open.
 */
const HERE: RemoveOption = {
  key: "project",
  label: "This project",
  hint: "The links in the open project’s folders",
  icon: "folder",
};

interface SkillRemoveFromProps {
  id: string;
  name: string;
  folder?: string;
  onChanged(): void;
}

/** Takes the skill's links out of other programs' folders. */
function SkillRemoveFrom({ id, name, folder, onChanged }: SkillRemoveFromProps) {
  // Turns the key of an option into something to confirm: the steps as text, what is left, and the
  // function that carries them out. The removal itself is requested only by `commit`.
  const plan = async (key: string): Promise<RemovalAsk> => {
    // The key "project" gives { scope: "project", folder }, while "global" gives just { scope:
    // "global" }. The cast is there because `key` is a plain string, so the compiler won't notice
    // an option whose key is no valid scope.
    const scope = (key === "project" ? { scope: key, folder } : { scope: key }) as RemovalScope;
    const shown = await qm.library.skillRemovalPlan(id, scope);
    // An empty plan rejects with this text, so nobody is asked to confirm a list without lines.
    if (shown.steps.length === 0) throw new Error("It is not linked into any of those folders.");
    return {
      lines: shown.steps.map(({ action, dir, label }) => {
        // Only the action "link" adds something; whatever else comes back is worded as taking a
        // link away.
        const what = action === "link" ? "links it here first, so one global stays" : "takes the link away";
        return { text: dir, note: `${what} · ${label}` };
      }),
      left: shown.left,
      // Hands back the plan that was shown rather than a fresh one, which ties the request to the
      // steps the person has read.
      commit: () => qm.library.skillRemoval(id, scope, shown),
    };
  };
  return (
    <RemoveFrom name={name} options={folder ? [HERE, ...EVERYWHERE] : EVERYWHERE} plan={plan} onDone={onChanged} />
  );
}

/** A skill of this computer that the library doesn't hold. */
export const FoundReader = ({ skill, busy, onAdd }: { skill: SkillCandidate; busy: boolean; onAdd(): void }) => (
  <div className="stack item-page" role="group" aria-label={`${skill.name} found on this computer`}>
    <header>
      <h3>{skill.name}</h3>
      <span className="tag">found</span>
      <p>{skill.description}</p>
    </header>
    <div className="stack details">
      <section>
        <h4>Where it lives</h4>
        <dl className="facts">
          <dt>Folder</dt>
          <dd>
            <code title={skill.real}>{skill.real}</code>
          </dd>
          <PlaceFacts place={skill} />
        </dl>
      </section>
      <p className="across add-found">
        <MainButton disabled={busy} onClick={onAdd}>
          Add to library
        </MainButton>
        <span className="note">Adds a link. Nothing is copied, and nothing is written into the folder.</span>
      </p>
    </div>
  </div>
);
