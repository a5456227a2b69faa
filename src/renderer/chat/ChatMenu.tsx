/*
 * Draws the menu of a conversation's tools and a short message beside it. The entries come from
 * two sources: search and copy are built in, the others are supplied by chatParts, as plain menu
 * items or as a whole Menu component. The message is kept outside the dropdown, so an outcome can
 * still be read after the menu has closed. The Markdown is made only when copy is clicked, not on
 * each drawing.
 */
import { useEffect, useState } from "react";
import { errText } from "../../bridge/errors";
import { MenuItem } from "../ui/Controls";
import { OutlineIcon } from "../ui/Icons";
import { DropMenu } from "../ui/Popup";
import { keysOf } from "../ui/shortcuts";
import { toast } from "../ui/toasts";
import { chatParts } from "./parts";

const FLASH_MS = 2500;

interface ChatMenuProps {
  agentId: string;
  /** The whole conversation. */
  markdown(): string;
  onSearch(): void;
}

/** The tools of a conversation that are used now and then. */
export function ChatMenu({ agentId, markdown, onSearch }: ChatMenuProps) {
  // An empty string means that no message is shown, and then no timer runs either.
  const [flash, setFlash] = useState("");
  useEffect(() => {
    if (!flash) return;
    const timer = setTimeout(() => setFlash(""), FLASH_MS);
    // A different message that arrives early drops the old timer and gets its full 2.5 seconds,
    // instead of being cut short by the one before.
    return () => clearTimeout(timer);
  }, [flash]);

  return (
    <div className="across chat-menu">
      {flash && (
        <span className="text-muted text-s flash" role="status">
          {flash}
        </span>
      )}
      <DropMenu
        label="Conversation tools"
        hint="Search, save notes, copy"
        className="icon-btn"
        place="drop end"
        button={<span aria-hidden="true">⋯</span>}
      >
        {(close) => (
          <>
            <MenuItem
              title="Find in the conversation"
              onClick={() => {
                close();
                onSearch();
              }}
            >
              <OutlineIcon name="search" size={14} />
              Search
              <span className="end">{keysOf("chat-find")}</span>
            </MenuItem>
            {chatParts()
              .flatMap(({ menu = [] }) => menu)
              .map(({ label, about, icon, run }) => (
                <MenuItem
                  key={label}
                  onClick={() => {
                    // The menu closes before the work is done; the outcome follows in the message
                    // beside it.
                    close();
                    // What run resolves with is itself the text to show. A failure takes the same
                    // way, turned into words by errText.
                    run(agentId).then(setFlash, (error) => setFlash(errText(error)));
                  }}
                >
                  <OutlineIcon name={icon} size={14} />
                  <span>
                    {label}
                    {about && <small className="own-line">{about}</small>}
                  </span>
                </MenuItem>
              ))}
            <MenuItem
              onClick={() =>
                navigator.clipboard.writeText(markdown()).then(() => {
                  // Here the menu closes only once the clipboard has taken the text. If the write
                  // is refused it stays open, and the error goes to a toast.
                  close();
                  setFlash("Copied");
                }, toast)
              }
            >
              <OutlineIcon name="copy" size={14} />
              Copy as Markdown
            </MenuItem>
            {chatParts().map(({ Menu }, i) => {
              // biome-ignore lint/suspicious/noArrayIndexKey: the table never changes
              return Menu && <Menu key={i} agentId={agentId} close={close} />;
            })}
          </>
        )}
      </DropMenu>
    </div>
  );
}
