import type { Area } from "../paint";

export interface Box extends Area {
  id: string;
}

export function overlap(a: Area, b: Area): boolean {
  return a.x < b.x + b.w && b.x < a.x + a.w && a.y < b.y + b.h && b.y < a.y + a.h;
}

/** How far each box has to move down (1) or up (-1) so that none covers another. */
export function spread(boxes: readonly Box[], dir: 1 | -1, fixed: readonly Area[] = []): Map<string, number> {
  const placed: Area[] = [...fixed];
  const offsets = new Map<string, number>();
  for (const box of [...boxes].sort((a, b) => (a.y - b.y) * dir || a.x - b.x)) {
    let moved = box;
    // Each of the others is in its way once at most.
    for (let step = 0; step < placed.length; step++) {
      const blocker = placed.find((other) => overlap(other, moved));
      if (!blocker) break;
      moved = { ...moved, y: dir > 0 ? blocker.y + blocker.h : blocker.y - moved.h };
    }
    placed.push(moved);
    offsets.set(box.id, moved.y - box.y);
  }
  return offsets;
}
