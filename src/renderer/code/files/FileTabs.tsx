/*
 * Draws a session's open files as a row of tabs, with a dot on those that have unsaved changes. It
 * keeps no state of its own: clicks and keys go out through onChoose and onClose, and the selected
 * tab follows from the session that comes back in.
 */
import { useEffect, useRef } from "react";
import { baseName } from "../../../shared/paths";
import { showUnseen } from "../../../shared/unseen";
import { moveFocus } from "../../ui/arrowKeys";
import { OutlineIcon } from "../../ui/Icons";
import { onMiddleClick } from "../../ui/middleClick";
import { showKey } from "../../ui/shortcuts";
import { FileIcon } from "../tree/FileIcon";
import type { Session } from "./sessions";

interface FileTabsProps {
  session: Session;
  onChoose(path: string): void;
  onClose(path: string): void;
}

/** The open files. */
export function FileTabs({ session: { tabs, dirty }, onChoose, onClose }: FileTabsProps) {
  const row = useRef<HTMLDivElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another file is another selected tab
  useEffect(() => {
    // The selected tab is found by its attribute in the finished DOM, so this has to run after the
    // render. "nearest" scrolls no further than needed and leaves a visible tab where it is.
    row.current?.querySelector("[aria-selected=true]")?.scrollIntoView({ block: "nearest", inline: "nearest" });
  }, [tabs.active, tabs.open.length]);
  return (
    <div
      ref={row}
      className="file-tabs"
      role="tablist"
      aria-label="Open files"
      onKeyDown={(event) => moveFocus(event, "[role=tab]")}
    >
      {tabs.open.map((path) => (
        <div
          key={path}
          className="across gap-s text-s text-quiet brightens ring-in file-tab"
          role="tab"
          aria-selected={path === tabs.active}
          tabIndex={path === tabs.active ? 0 : -1}
          title={path}
          data-reveal={path}
          onClick={() => onChoose(path)}
          {...onMiddleClick(() => onClose(path))}
          onKeyDown={(event) => {
            // Keys pressed on the close button bubble up to here. Without the target check, Enter
            // on that button would choose the tab and have its own click cancelled.
            if ((event.key !== "Enter" && event.key !== " ") || event.target !== event.currentTarget) return;
            // Keeps Space from scrolling the page.
            event.preventDefault();
            onChoose(path);
          }}
        >
          <FileIcon path={path} />
          <span className="cut">{showUnseen(baseName(path))}</span>
          {dirty.has(path) && <span className="dot" title="Unsaved changes" />}
          <button
            type="button"
            className="take-off"
            title={`Close (${showKey("Mod+W")})`}
            aria-label={`Close ${baseName(path)}`}
            onClick={(event) => {
              // Otherwise the click would go on to the tab and choose the very file that is being
              // closed.
              event.stopPropagation();
              onClose(path);
            }}
          >
            <OutlineIcon name="cross" size={10} />
          </button>
        </div>
      ))}
    </div>
  );
}
