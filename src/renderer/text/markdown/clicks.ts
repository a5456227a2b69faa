// Where a click in a reply leads. The page itself never goes anywhere.
import type { MouseEvent } from "react";
import { followLink, handleFileClick, openFileEvent } from "../../ui/links";
import { pathOf } from "./decorate";

/** A file as agents write it: no host, and no scheme but "file". */
const FILE = /^(?:file:\/\/|(?![a-z][a-z0-9+.-]*:|\/\/|#))/i;

function showPicture(link: HTMLAnchorElement): void {
  const picture = new Image();
  picture.referrerPolicy = "no-referrer";
  picture.alt = link.textContent ?? "";
  // One that can't be shown here is a plain link again.
  picture.onerror = () => {
    link.classList.remove("web-picture");
    picture.replaceWith(link);
  };
  picture.src = link.href;
  link.replaceWith(picture);
}

export function onReplyClick(event: MouseEvent<HTMLElement>, agentId: string, folder?: string): void {
  if (handleFileClick(event, agentId)) return;
  const link = (event.target as Element).closest("a");
  const address = link?.getAttribute("href");
  if (!link) return;
  event.preventDefault();
  if (!address) return;

  const inOwnTab = event.metaKey || event.ctrlKey || event.button === 1;
  if (link.classList.contains("web-picture") && !inOwnTab) showPicture(link);
  else if (agentId && FILE.test(address)) {
    // The place in the file is no part of its name.
    openFileEvent(agentId, pathOf(address.replace(/#.*$|(?::\d+){1,2}$/, ""), folder));
  } else if (address.startsWith("#")) {
    const id = CSS.escape(pathOf(address.slice(1)));
    event.currentTarget.querySelector(`#${id}`)?.scrollIntoView({ block: "start", behavior: "smooth" });
  } else followLink(link.href, { metaKey: event.metaKey, ctrlKey: inOwnTab }, agentId);
}
