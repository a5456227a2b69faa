/*
 * Splits a removal into asking and doing. askToRemove puts an id and a screen position into the
 * showing store; the callout draws itself from that entry and removes the item once confirmed.
 */
import { Button, DangerButton } from "../../ui/Controls";
import { qm } from "../../ui/qm";
import { run } from "../../ui/toasts";
import { Callout } from "../Callout";
import { loadAll, useLibrary } from "../known";
import { closeItem, show, useShowing } from "../showing";

/** Asks before an item leaves the library, at the button or else at what has the keyboard. */
export function askToRemove(id: string, at = document.activeElement?.getBoundingClientRect()): void {
  // The default position is worked out at each call, from what has the focus then. With no focused
  // element it falls back to an empty rectangle at 300, 300.
  show({ removing: { id, at: at ?? new DOMRect(300, 300) } });
}

const close = () => show({ removing: undefined });

/** The question, over whichever section asks it. */
export function RemoveCallout() {
  const removing = useShowing((showing) => showing.removing);
  const place = useLibrary(({ items }) => items.find(({ id }) => id === removing?.id)?.place);
  if (!removing) return null;
  const { id, at } = removing;
  const remove = async () => {
    // The question goes before the request starts, so it can't be confirmed twice. If the removal
    // fails, the lines after it are skipped and the item stays open.
    close();
    await qm.library.remove(id);
    closeItem();
    await loadAll();
  };
  return (
    <Callout at={at} tone="ask" label={`Remove ${id}`} onClose={close}>
      <strong>Remove {id} from the library?</strong>
      <p>
        Playbooks that use it stop using it.{" "}
        {place ? "Its folder stays where it is." : "It has no other copy: its files are deleted."}
      </p>
      <div className="choices">
        <DangerButton onClick={() => run(remove)}>Remove</DangerButton>
        <Button onClick={close}>Cancel</Button>
      </div>
    </Callout>
  );
}
