// Pictures in a conversation: they weigh more than everything else in it.
import type { ChatItem } from "../../shared/chat";

const KEEP_IMAGES = 12;

export function hasPicture(item: ChatItem): boolean {
  return item.kind === "image" ? item.src !== "" : item.kind === "tool-result" && !!item.images?.some(Boolean);
}

/** The item as it was, its pictures emptied. */
export function withoutPicture(item: ChatItem): ChatItem {
  if (item.kind === "image") return { ...item, src: "" };
  return item.kind === "tool-result" && item.images ? { ...item, images: item.images.map(() => "") } : item;
}

/** Only the newest items with pictures keep them. */
export function trimImages(items: readonly ChatItem[], keep = KEEP_IMAGES): ChatItem[] {
  let left = keep;
  return items
    .map((_, place) => {
      const item = items[items.length - 1 - place]!;
      return hasPicture(item) && left-- <= 0 ? withoutPicture(item) : item;
    })
    .reverse();
}
