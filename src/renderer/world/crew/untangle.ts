import type { Character } from "../agent/character";
import { type Box, overlap, spread } from "./spread";

/** A name further below its figure than this, as high as one, would be taken for somebody else's. */
const REACH = 24;

/**
 * Moves name tags down and bubbles up until none covers another or a face; a caption under a name is left out.
 * So is a name without a place near its figure, until somebody looks for that one.
 */
export function untangle(figures: Iterable<Character>): void {
  const here = [...figures].filter(({ waiting }) => !waiting);
  const tags: Box[] = here
    .filter((figure) => figure.tagShownNow)
    .map((figure) => ({ id: figure.key, ...figure.tag.box }));
  const faces = here.flatMap(({ face }) => face ?? []);
  const down = spread(tags, 1, faces, REACH);
  for (const { key, sought, tagShownNow } of here) if (sought && tagShownNow && !down.has(key)) down.set(key, 0);
  const placed = tags.flatMap((tag) => (down.has(tag.id) ? { ...tag, y: tag.y + down.get(tag.id)! } : []));
  const bubbles = here.flatMap((figure) => {
    const box = figure.bubbleBox;
    return box ? [{ id: figure.key, ...box }] : [];
  });
  const up = spread(bubbles, -1, placed);
  for (const figure of here) {
    // In this frame: by the next one those who walk are elsewhere.
    figure.placeTag(down.get(figure.key) ?? null);
    figure.bubbleDy = up.get(figure.key) ?? 0;
    const caption = figure.captionBox;
    figure.captioned = !caption || !placed.some((tag) => overlap(tag, caption));
  }
}
