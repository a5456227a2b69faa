/*
 * Offers a button for each known project and one for another folder. A project whose `exists` is
 * false stays in the list but can't be clicked, so `onOpen` gets only paths marked as existing.
 * With an empty list just the folder button is left.
 */
import type { WorkspaceList } from "../../shared/projects";

interface WorkspacePickerProps {
  workspaces: WorkspaceList;
  onOpen(path: string): void;
  onPick(): void;
  onForget(path: string): void;
}

/** The lobby of a window without a project. */
export function WorkspacePicker({ workspaces, onOpen, onPick }: WorkspacePickerProps) {
  return (
    <section className="lobby" aria-label="Choose a project" style={{ display: "grid", gap: 8, padding: 24 }}>
      {workspaces.items.map((item) => (
        <button key={item.path} type="button" className="btn" disabled={!item.exists} onClick={() => onOpen(item.path)}>
          {item.name}
        </button>
      ))}
      <button type="button" className="btn primary" onClick={onPick}>
        Open another folder…
      </button>
    </section>
  );
}
