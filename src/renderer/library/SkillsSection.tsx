/*
 * Shows the shelf of library items at the side and the open item next to it. The side holds either
 * the bulk view or the bar, the install form and the shelf, as the showing store says. These parts
 * don't call each other: they write to that store and draw from it and from the library's lists.
 * The shelf splits the items by use and kind, then narrows them to the picked view and the search
 * words.
 */
import { Fragment, type ReactNode, useDeferredValue, useMemo } from "react";
import { useShallow } from "zustand/react/shallow";
import type { ItemKind } from "../../shared/library/items";
import { MainButton, SearchField } from "../ui/Controls";
import { IconButton } from "../ui/Icons";
import { Empty } from "../ui/Room";
import { OriginalCallout } from "./item/OriginalCallout";
import { Reader } from "./item/Reader";
import { loadAll, loadPlaces, useLibrary } from "./known";
import { findItems } from "./libraryShelf";
import { type ShelfView, show, useLeaveDraft, useOpenItem, useShowing } from "./showing";
import { SkillBulk } from "./skills/SkillBulk";
import { SkillInstall } from "./skills/SkillInstall";
import { SkillShelf, type SkillShelfProps } from "./skills/SkillShelf";
import { addMany, linkInto, openBulk, removeMany } from "./skills/skillActions";
import { keepGroups, shelfGroups } from "./skills/skillGroups";
import { skillView, splitUsage } from "./usage/libraryUsage";
import "./skills/shelf.css";

/** All that the library holds, and the one thing of it that is read or written. */
export const SkillsSection = () => (
  <>
    <Side />
    <Reader />
    <OriginalCallout />
  </>
);

/**
 * The bulk mode is also the key, so going from add to remove mounts a new view and no component
 * state carries over.
 */
function Side() {
  const bulk = useShowing((showing) => showing.bulk);
  const installing = useShowing((showing) => showing.installing);
  return (
    <div className="room-side shelf">
      {bulk ? (
        <Bulk key={bulk} mode={bulk} />
      ) : (
        <>
          <ShelfBar />
          {installing && <Install />}
          <Shelf />
        </>
      )}
    </div>
  );
}

function Bulk({ mode }: { mode: "add" | "remove" }) {
  const items = useLibrary((known) => known.items);
  const found = useLibrary((known) => known.found);
  const open = useShowing((showing) => showing.open);
  const openItem = useOpenItem();
  return (
    <SkillBulk
      mode={mode}
      items={items}
      found={found}
      open={open}
      onOpen={openItem}
      onBack={() => show({ bulk: undefined })}
      onAdd={(dirs) => {
        // Nobody has used them yet.
        show({ view: "all" });
        return addMany(dirs);
      }}
      onRemove={removeMany}
    />
  );
}

function Install() {
  const places = useLibrary((known) => known.places);
  return (
    <SkillInstall
      places={places}
      onClose={() => show({ installing: false })}
      onInstalled={async () => {
        // Fresh skills have no uses to show, so the view of used ones could leave them out; All
        // has them once the list is loaded.
        show({ view: "all" });
        // One after the other: should this load reject, the places aren't loaded either.
        await loadAll();
        await loadPlaces();
      }}
      onLinkClaude={(ids) => void linkInto(ids, "claude", true)}
    />
  );
}

/**
 * Gives a function that starts an empty draft of a kind. The draft has no id, and the editor takes
 * that as a new item.
 */
function useWrite() {
  const openItem = useOpenItem();
  return (kind: ItemKind) => void openItem(undefined, { draft: { kind, name: "", description: "", body: "" } });
}

function ShelfBar() {
  const find = useShowing((showing) => showing.find);
  const installing = useShowing((showing) => showing.installing);
  const leave = useLeaveDraft();
  const write = useWrite();
  // The bulk view takes the place of the shelf, so an open draft is settled first. When the person
  // keeps writing, leave gives false and the shelf stays.
  const inBulk = async (mode: "add" | "remove") => {
    if (await leave()) await openBulk(mode);
  };
  return (
    <div className="across shelf-bar" role="toolbar" aria-label="Library items">
      <SearchField label="Find an item" value={find} onChange={(text) => show({ find: text })} />
      <IconButton
        icon="plug"
        label="Install skills…"
        tip="Install skills from a GitHub repository"
        expanded={installing}
        onClick={() => show({ installing: !installing })}
      />
      <IconButton
        icon="desktop"
        label="Import skills from device…"
        tip="Add skills found on this computer to the library, as links"
        onClick={() => void inBulk("add")}
      />
      <IconButton icon="ticks" label="Select…" tip="Remove skills in bulk" onClick={() => void inBulk("remove")} />
      <IconButton
        icon="pencil"
        label="New instruction"
        tip="Write text agents are told as written"
        onClick={() => write("instruction")}
      />
      <IconButton
        icon="chat"
        label="New prompt"
        tip="Write text an agent reads when its work calls for it"
        onClick={() => write("prompt")}
      />
    </div>
  );
}

/**
 * Used until the places are fetched. It sits outside the component so that the memo in Shelf gets
 * the same object at each drawing; a literal written there would be new each time and make the
 * memo useless.
 */
const NOT_KNOWN = { claudeOff: [], claudeOwn: [] };
const NONE_USED = "No skill was used in the last 30 days.";
const ALL_USED = "Every skill was used in the last 30 days.";

function Shelf() {
  // A long shelf is drawn behind what the person does meanwhile: typing and pressing go on.
  const { items, found, usage30, places, live, listed } = useDeferredValue(useLibrary());
  // The selector builds a new object at each call. useShallow compares its three fields instead,
  // so changes elsewhere in the store don't draw the shelf again.
  const { find, chosen, open } = useShowing(useShallow(({ find, view, open }) => ({ find, chosen: view, open })));
  const openItem = useOpenItem();
  const write = useWrite();

  const { used, unused } = useMemo(() => splitUsage(items, usage30, places ?? NOT_KNOWN), [items, usage30, places]);
  const others = useMemo(() => items.filter(({ kind }) => kind !== "skill"), [items]);
  // The view that counts is worked out from the choice, the search words and the number of used
  // skills, so it may differ from what was chosen. The pressed button follows this one.
  const view = skillView<ShelfView>(chosen, find, used.length);
  // The search field and the view buttons follow the person at once, while the list is built from
  // these two later copies. That is why the code below tests drawn and not view.
  const query = useDeferredValue(find);
  const drawn = useDeferredValue(view);
  // Works out what SkillShelf draws. The view of others has no groups, and All has groups and
  // others, both narrowed by the search. The two views by use keep only the groups' skills from
  // their half: if used holds a and b, kept is those two ids. Only these two set uses, and the
  // hint further down needs that to tell an empty half from a search without hits.
  const shelf = useMemo((): Pick<SkillShelfProps, "groups" | "others" | "uses"> => {
    if (drawn === "others") return { groups: [], others };
    // Search words narrow the groups in the All view alone. A press on a view button clears them,
    // too.
    const groups = shelfGroups(items, found, drawn === "all" ? query : "");
    if (drawn === "all") return { groups, others: findItems(others, query) };
    const kept = new Set((drawn === "use" ? used : unused).map(({ item }) => item.id));
    const byId = new Map(items.map((item) => [item.id, item]));
    return { groups: keepGroups(groups, usage30, kept), others: [], uses: { of: usage30, items: byId } };
  }, [drawn, query, items, found, others, used, unused, usage30]);

  // Before the first listing is in, an empty shelf would claim that there is nothing yet. The
  // return stands below the hooks because React needs them to run in the same order at each
  // drawing.
  if (!listed) return null;
  // The counts overlap, as All takes in instructions and prompts: 10 skills and 3 others show 13
  // there and 3 under the last button. Skills that were only found on the computer are not
  // counted.
  const views: [ShelfView, ReactNode, number][] = [
    ["use", "In use", used.length],
    ["rest", "Resting", unused.length],
    ["all", "All", items.length],
    [
      "others",
      <Fragment key="others">
        Instructions<span className="spare"> and prompts</span>
      </Fragment>,
      others.length,
    ],
  ];
  // The view buttons wait for the places, since the split by use is made without them until then.
  // The shelf itself doesn't wait.
  return (
    <>
      {places && (
        <div className="ruled shelf-views" role="group" aria-label="Show">
          {views.map(([value, label, count]) => (
            <button
              key={value}
              type="button"
              className="filter"
              aria-pressed={value === view}
              onClick={() => show({ view: value, find: "" })}
            >
              {label} <b>{count}</b>
            </button>
          ))}
        </div>
      )}
      {items.length + found.length === 0 ? (
        <Empty
          icon="library"
          title="Nothing here yet"
          action={<MainButton onClick={() => write("instruction")}>New instruction</MainButton>}
        >
          Add skills from this computer, or write an instruction.
        </Empty>
      ) : shelf.uses && shelf.groups.length === 0 ? (
        <p className="shelf-hint">{drawn === "use" ? NONE_USED : ALL_USED}</p>
      ) : (
        <SkillShelf {...shelf} open={open} live={live} onOpen={openItem} />
      )}
    </>
  );
}
