import type { WorkspaceItem } from "../../shared/projects";
import { OutlineIcon } from "../ui/Icons";

/** Takes a project off the list. Forgetting deletes nothing; a missing folder's agents go along. */
export function ForgetButton({ item: { name, exists, saved }, onForget }: { item: WorkspaceItem; onForget(): void }) {
  if (exists && !saved) return null;
  return (
    <button
      type="button"
      className="icon-btn small forget"
      aria-label={`${exists ? "Forget" : "Remove"} ${name}`}
      title={
        exists
          ? "Forget this project (nothing on disk is deleted)"
          : "Remove this project and the agents that worked in it (its folder is gone)"
      }
      onClick={onForget}
    >
      <OutlineIcon name="cross" size={11} />
    </button>
  );
}
