import type { Character } from "../agent/character";
import type { Latest } from "../latest";
import { type Box, overlap, spread } from "./spread";

/** Moves name tags down and bubbles up until none covers another or a face; a caption under a name is left out. */
export function untangle(figures: ReadonlyMap<string, Character>, last: Latest): void {
  const all = [...figures.values()];
  if (!last.differs(...all.flatMap(({ standing }) => standing))) return;
  const here = all.filter(({ waiting }) => !waiting);
  const tags: Box[] = here
    .filter((figure) => figure.tagShownNow)
    .map((figure) => ({ id: figure.key, ...figure.tag.box }));
  const faces = here.flatMap(({ face }) => face ?? []);
  const down = spread(tags, 1, faces);
  const placed = tags.map((tag) => ({ ...tag, y: tag.y + down.get(tag.id)! }));
  const bubbles = here.flatMap((figure) => {
    const box = figure.bubbleBox;
    return box ? [{ id: figure.key, ...box }] : [];
  });
  const up = spread(bubbles, -1, placed);
  for (const figure of here) {
    figure.tagDy = down.get(figure.key) ?? 0;
    // In this frame: by the next one those who walk are elsewhere.
    figure.tag.view.y = figure.tag.box.y + figure.tagDy;
    figure.bubbleDy = up.get(figure.key) ?? 0;
    const caption = figure.captionBox;
    figure.captioned = !caption || !placed.some((tag) => overlap(tag, caption));
  }
}
