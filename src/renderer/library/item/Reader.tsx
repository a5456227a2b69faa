/*
 * Chooses what fills the main pane: a draft being written, an item of the library, a skill found
 * on this computer, or a hint, tried in that order. The showing store says what is open and the
 * library store supplies the data. A skill of the library also gets its use and its places, with
 * callbacks that start the actions on it.
 */
import { useMemo } from "react";
import type { ListedItem } from "../../../shared/library/items";
import type { SkillPlaces } from "../../../shared/library/skills";
import type { ItemUsage } from "../../../shared/library/uses";
import { useFolder } from "../../state/projects";
import { loadAll, loadPlaces, useLibrary } from "../known";
import { spineColour } from "../libraryShelf";
import { closeItem, draftOf, show, useShowing } from "../showing";
import { SkillFooter } from "../skills/SkillFooter";
import { FoundReader, SkillOverview } from "../skills/SkillOverview";
import { SkillUseBox } from "../skills/SkillUseBox";
import { SkillWhere } from "../skills/SkillWhere";
import { addFound, linkInto, switchClaude, takeOriginal } from "../skills/skillActions";
import { shelfGroups } from "../skills/skillGroups";
import { ItemEditor } from "./ItemEditor";
import { LibraryItemPane } from "./LibraryItemPane";
import { askToRemove } from "./RemoveCallout";

/** The one thing that is read or written. */
export function Reader() {
  // Holds either an item's id or a found skill's directory, so both lists are searched for it; an
  // item wins if both match.
  const open = useShowing((showing) => showing.open);
  const draft = useShowing((showing) => showing.draft);
  const item = useLibrary(({ items }) => items.find(({ id }) => id === open));
  const skill = useLibrary(({ found }) => found.find(({ dir }) => dir === open));
  // The hint needs something to pick from; with no items and no found skills the pane stays empty.
  const hasAny = useLibrary(({ items, found }) => items.length > 0 || found.length > 0);
  const busy = useLibrary((known) => known.busy);
  return (
    <div className="stack room-main reader">
      {draft ? (
        <ItemEditor draft={draft} />
      ) : item ? (
        <Item key={item.id} item={item} />
      ) : skill ? (
        <FoundReader skill={skill} busy={busy} onAdd={() => void addFound(skill.dir)} />
      ) : (
        hasAny && <p className="reader-hint">Pick an item to read it here, or write a new instruction.</p>
      )}
    </div>
  );
}

/**
 * The caller keys this by id, so opening another item mounts it afresh and no local state carries
 * over.
 */
function Item({ item }: { item: ListedItem }) {
  const { id, kind, missing, place } = item;
  const usage = useLibrary((known) => known.usage.get(id));
  const use = useLibrary((known) => known.usage30.get(id));
  // Undefined until the places have been loaded; a skill is shown without its Where section until
  // then.
  const places = useLibrary((known) => known.places);
  const isSkill = kind === "skill";
  // An item that is missing or comes from a plugin gets no onEdit. For the others a draft is made
  // from the item, and Reader then puts the editor in its place.
  return (
    <LibraryItemPane
      item={item}
      usage={usage}
      stats={isSkill && <SkillUseBox item={item} use={use} />}
      where={isSkill && places ? <Where item={item} use={use} places={places} /> : undefined}
      colour={spineColour(item.name)}
      onEdit={missing || place?.kind === "plugin" ? undefined : () => show({ draft: draftOf(item) })}
      onRemove={() => askToRemove(id)}
    />
  );
}

/** Where a skill works and lives, and the ways to take it out. */
function Where({ item, use, places }: { item: ListedItem; use?: ItemUsage; places: SkillPlaces }) {
  const { id, dir, place } = item;
  const busy = useLibrary((known) => known.busy);
  const found = useLibrary((known) => known.found);
  const folder = useFolder() ?? undefined;
  // Only this item goes into the grouping, so the first row of the library group is the one to
  // read the original from. Without such a group or row the result is undefined. The memo spares a
  // regrouping when only busy or the places change.
  const original = useMemo(
    () => shelfGroups([item], found, "").find(({ kind }) => kind === "library")?.rows[0]?.original,
    [item, found],
  );
  return (
    <SkillOverview
      item={item}
      use={use}
      places={places}
      where={
        <SkillWhere
          id={id}
          colour={spineColour(item.name)}
          dir={place?.real ?? dir}
          places={places}
          busy={busy}
          onClaude={(on) => void switchClaude(id, on)}
          onLink={(target, on) => void linkInto([id], target, on)}
        />
      }
      original={original}
      busy={busy}
      folder={folder}
      onChanged={() => void loadPlaces()}
      footer={
        <SkillFooter
          item={item}
          busy={busy}
          onRemove={(at) => askToRemove(id, at)}
          onDeleted={() => {
            // Closes first, so that the pane doesn't go on pointing at an item that the reload is
            // about to drop.
            closeItem();
            void loadAll();
          }}
        />
      }
      onUseOriginal={(original, at) => void takeOriginal(id, original, at)}
    />
  );
}
