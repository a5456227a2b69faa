/*
 * Offers a button for picking a project folder and, beside it, a few known ones as shortcuts. It
 * keeps no state; the choice goes out through the callbacks.
 */
import type { WorkspaceList } from "../../shared/projects";
import { gitTag, parentOf } from "../state/projectWords";
import { Button, MainButton } from "../ui/Controls";
import { OutlineIcon } from "../ui/Icons";
import { withKeyboard } from "../ui/keyboard";

interface FolderStepProps {
  projects: WorkspaceList | undefined;
  onPick(): Promise<void>;
  onOpen(path: string): Promise<void>;
}

const MOST = 4;

export function FolderStep({ projects, onPick, onOpen }: FolderStepProps) {
  // Folders that no longer exist go before the cut, so they take up no place: of six with the
  // first two gone, the other four are shown. Until the list has come there are no shortcuts.
  const known = (projects?.items ?? []).filter((item) => item.exists).slice(0, MOST);
  return (
    <>
      <p className="about">Your agents work in it, each on a git branch of its own.</p>
      <div className="wraps">
        <MainButton ref={withKeyboard} onClick={() => void onPick()}>
          Open folder…
        </MainButton>
        {known.map((item) => (
          <Button key={item.path} title={item.path} onClick={() => void onOpen(item.path)}>
            <OutlineIcon name="folder" size={14} />
            {item.name}
            <span className="note">
              {parentOf(item.path)} · {gitTag(item)}
            </span>
          </Button>
        ))}
      </div>
    </>
  );
}
