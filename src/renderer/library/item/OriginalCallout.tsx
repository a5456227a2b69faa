/*
 * Asks whether a skill's copy may be deleted in favour of an original it differs from. The
 * `differs` entry of the showing store both opens the question and carries what it prints, so
 * clearing that entry closes it. Confirming hands the id and directory to takeOriginalAnyway.
 */
import { Button, DangerButton } from "../../ui/Controls";
import { Callout } from "../Callout";
import { useLibrary } from "../known";
import { show, useShowing } from "../showing";
import { takeOriginalAnyway } from "../skills/skillActions";

const close = () => show({ differs: undefined });

/** "a, b, c, and 2 more" */
function named(files: readonly string[]): string {
  // Five files a to e give 2 here and "a, b, c, and 2 more"; three or fewer give zero or less, and
  // the tail is left out.
  const more = files.length - 3;
  return `${files.slice(0, 3).join(", ")}${more > 0 ? `, and ${more} more` : ""}`;
}

/** Asks before a copy goes that has something its original lacks. */
export function OriginalCallout() {
  const differs = useShowing((showing) => showing.differs);
  const busy = useLibrary((known) => known.busy);
  if (!differs) return null;
  const { id, dir, files, at } = differs;
  return (
    <Callout at={at} tone="ask" label={`Use the original of ${id}`} onClose={close}>
      <strong>Use the original of {id}?</strong>
      <p>
        The copy differs from it in {files.length} {files.length === 1 ? "file" : "files"}: {named(files)}.{" "}
        <b className="bad">It is deleted</b> and the library links to the original; changes made only in the copy are
        lost.
      </p>
      <div className="choices">
        <DangerButton disabled={busy} onClick={() => void takeOriginalAnyway(id, dir)}>
          Link and delete the copy
        </DangerButton>
        <Button onClick={close}>Cancel</Button>
      </div>
    </Callout>
  );
}
