/*
 * Turns the project list into a menu whose button bears the active project's name. A project's
 * entry calls `onOpen` with its path; after a null entry come the two fixed ones, which are there
 * even while the list is undefined.
 */
import type { WorkspaceList } from "../../shared/projects";
import type { Mark, ProjectActivity } from "../shell/finished";
import { MenuButton } from "../ui/Popup";

interface WorkspaceMenuProps {
  workspaces: WorkspaceList | undefined;
  /** By project folder. */
  activity: Readonly<Record<string, ProjectActivity>>;
  /** The mark for the other projects. */
  dot?: Mark;
  /** Projects with an agent that finished unseen. */
  finished: ReadonlySet<string>;
  onOpen(path: string): void;
  onPick(): void;
  onForget(path: string): void;
  onNewWindow(): void;
}

/** The header's project switcher. */
export function WorkspaceMenu({ workspaces, onOpen, onPick, onNewWindow }: WorkspaceMenuProps) {
  // The fallback covers two cases: the list is still undefined, or none of its items has the path
  // in `active`.
  const name = workspaces?.items.find((item) => item.path === workspaces.active)?.name ?? "Choose a project";
  return (
    <MenuButton
      label="Projects"
      className="btn quiet"
      entries={[
        ...(workspaces?.items ?? []).map((item) => ({ label: item.name, onPick: () => onOpen(item.path) })),
        null,
        { label: "Open another folder…", onPick },
        { label: "New window", onPick: onNewWindow },
      ]}
    >
      {name}
    </MenuButton>
  );
}
