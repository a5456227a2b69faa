/*
 * Fills the main side of the library with one thing: the editor while there is a draft, else the
 * page of the open item, else a hint. The draft and the open id come from the showing store, the
 * item from the library's list, so an id that the list doesn't hold ends at the hint. Edit puts a
 * draft into the store, and that swaps the page for the editor.
 */
import { useEffect, useRef } from "react";
import { ItemEditor } from "./ItemEditor";
import { useLibrary } from "./known";
import { LibraryItemPane } from "./LibraryItemPane";
import { spineLook } from "./libraryShelf";
import { askToRemove } from "./RemoveCallout";
import { SkillUseBox } from "./SkillUseBox";
import { draftOf, show, useShowing } from "./showing";

/** The one thing that is read or written. */
export function Reader() {
  const open = useShowing((showing) => showing.open);
  const draft = useShowing((showing) => showing.draft);
  const item = useLibrary(({ items }) => items.find(({ id }) => id === open));
  const usage = useLibrary((known) => known.usage.get(open ?? ""));
  const use = useLibrary((known) => known.usage30.get(open ?? ""));
  const region = useRef<HTMLDivElement>(null);

  // The editor goes from under the keyboard: what it wrote takes it.
  const writes = draft !== undefined;
  // Holds whether the last drawing had an editor, so the focus moves only when one has just gone
  // and not when the reader first appears.
  const wrote = useRef(writes);
  useEffect(() => {
    if (wrote.current && !writes) region.current!.focus({ preventScroll: true });
    wrote.current = writes;
  }, [writes]);

  return (
    <div ref={region} className="room-main reader" tabIndex={-1}>
      {draft ? (
        <ItemEditor draft={draft} />
      ) : item ? (
        <LibraryItemPane
          key={item.id}
          item={item}
          usage={usage}
          stats={item.kind === "skill" && <SkillUseBox item={item} use={use} />}
          colour={spineLook(item).colour}
          onEdit={item.missing || item.place?.kind === "plugin" ? undefined : () => show({ draft: draftOf(item) })}
          onRemove={() => askToRemove(item.id)}
        />
      ) : (
        <p className="reader-hint">Pick an item to read it here, or write a new instruction.</p>
      )}
    </div>
  );
}
