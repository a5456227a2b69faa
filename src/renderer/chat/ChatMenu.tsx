import { useEffect, useState } from "react";
import { OutlineIcon } from "../ui/Icons";
import { DropMenu } from "../ui/Popup";
import { keysOf } from "../ui/shortcuts";

const FLASH_MS = 2500;

interface ChatMenuProps {
  /** The whole conversation. */
  markdown(): string;
  onSearch(): void;
}

/** The tools of a conversation that are used now and then. */
export function ChatMenu({ markdown, onSearch }: ChatMenuProps) {
  const [flash, setFlash] = useState("");
  useEffect(() => {
    if (!flash) return;
    const timer = setTimeout(() => setFlash(""), FLASH_MS);
    return () => clearTimeout(timer);
  }, [flash]);

  return (
    <div className="chat-menu">
      {flash && (
        <span className="flash" role="status">
          {flash}
        </span>
      )}
      <DropMenu
        label="Conversation tools"
        hint="Search, copy"
        className="icon-btn"
        place="drop end"
        button={<span aria-hidden="true">⋯</span>}
      >
        {(close) => (
          <>
            <button
              type="button"
              role="menuitem"
              className="menu-item"
              title="Find in the conversation"
              onClick={() => {
                close();
                onSearch();
              }}
            >
              <OutlineIcon name="search" size={14} />
              Search
              <span className="end">{keysOf("chat-find")}</span>
            </button>
            <button
              type="button"
              role="menuitem"
              className="menu-item"
              onClick={() =>
                navigator.clipboard.writeText(markdown()).then(
                  () => {
                    close();
                    setFlash("Copied");
                  },
                  () => {},
                )
              }
            >
              <OutlineIcon name="copy" size={14} />
              Copy as Markdown
            </button>
          </>
        )}
      </DropMenu>
    </div>
  );
}
