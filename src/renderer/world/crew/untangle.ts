import type { Character } from "../agent/character";
import type { Latest } from "../latest";
import type { Area } from "../paint";
import { type Box, overlap, spread } from "./spread";

/**
 * Moves name tags down until none covers another or a face, and bubbles up until none covers a name or another; a caption
 * under a name is left out.
 */
export function untangle(figures: ReadonlyMap<string, Character>, last: Latest): void {
  const all = [...figures.values()];
  if (!last.differs(...all.flatMap(({ standing }) => standing))) return;
  const here = all.filter(({ waiting }) => !waiting);
  const boxes = (boxOf: (figure: Character) => Area | null): Box[] =>
    here.flatMap((figure) => {
      const box = boxOf(figure);
      return box ? [{ id: figure.key, ...box }] : [];
    });
  const tags = boxes(({ tagShownNow, tag }) => (tagShownNow ? tag.box : null));
  const faces = here.flatMap(({ face }) => face ?? []);
  const down = spread(tags, 1, faces);
  const names = moved(tags, down);
  const requests = boxes(({ requestBox }) => requestBox);
  // None of them covers the head of another who asks.
  const heads = here.flatMap(({ requestBox, head }) => (requestBox ? head : []));
  const apart = spread(requests, -1, heads);
  const bubbles = boxes(({ bubbleBox }) => bubbleBox);
  const up = spread(bubbles, -1, [...names, ...moved(requests, apart)]);
  for (const figure of here) {
    figure.tagDy = down.get(figure.key) ?? 0;
    // In this frame: by the next one those who walk are elsewhere.
    figure.tag.view.y = figure.tag.box.y + figure.tagDy;
    figure.bubbleDy = up.get(figure.key) ?? apart.get(figure.key) ?? 0;
    const caption = figure.captionBox;
    figure.captioned = !caption || !names.some((name) => overlap(name, caption));
  }
}

function moved(boxes: readonly Box[], by: ReadonlyMap<string, number>): Area[] {
  return boxes.map((box) => ({ ...box, y: box.y + by.get(box.id)! }));
}
