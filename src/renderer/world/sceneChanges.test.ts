/*
 * Runs one `SceneWatch` through a chain of changes to a small scene and compares the areas it
 * reports after each. The scene has two overlapping sprites and a live paint, seen at double size
 * on a canvas of 2000 by 1000.
 */
import { Container, Sprite, Texture } from "pixi.js";
import { expect, test, vi } from "vitest";
import { type Box, SceneWatch } from "./sceneChanges";
import { LivePaint } from "./surface";

// The library looks at its browser when it is loaded.
vi.hoisted(() => vi.stubGlobal("navigator", globalThis.navigator ?? { userAgent: "", platform: "" }));

test("only what looks different is drawn again, where it stood and where it stands", () => {
  const [root, sorted, paint] = [new Container(), new Container({ sortableChildren: true }), new LivePaint()];
  const sprite = (x: number, zIndex: number) => {
    const one = new Sprite({ texture: Texture.WHITE, x, zIndex });
    one.scale.set(10);
    return one;
  };
  // With both scales a sprite is 20 wide on the canvas: the front one covers 0 to 20, the one
  // behind 10 to 30.
  const [front, behind] = [sprite(0, 2), sprite(5, 1)];
  root.scale.set(2);
  root.addChild(sorted, paint);
  sorted.addChild(front, behind);
  const watch = new SceneWatch();
  const areas = () =>
    watch.changes(root, 2000, 1000).map(({ left, top, right, bottom }: Box) => [left, top, right, bottom]);
  // At the first call everything is new, and the two overlapping boxes come back as one.
  expect(areas()).toEqual([[0, 0, 30, 20]]);
  const draw = (x: number) =>
    paint.redraw(String(x), (g) => {
      g.rect(x, 400, 2, 3, 0xff0000);
      g.rect(x + 4, 400, 2, 3, 0xff0000);
    });
  // The steps build on one another, so their order can't be changed. A step without areas expects
  // that nothing is drawn.
  const steps: [change: () => unknown, ...areas: number[][]][] = [
    [() => {}],
    [() => Object.assign(front, { tint: 0xff0000 }), [0, 0, 20, 20]],
    [() => draw(20), [40, 800, 52, 806]],
    [() => draw(600), [1200, 800, 1212, 806], [40, 800, 52, 806]],
    // What lies near is drawn in one go, and nobody sees what moves outside the view.
    [() => draw(610), [1200, 800, 1232, 806]],
    [() => draw(999), [1220, 800, 1232, 806], [1998, 800, 2000, 806]],
    [() => draw(1200), [1998, 800, 2000, 806]],
    [() => draw(1300)],
    [() => Object.assign(behind, { zIndex: 3 }), [10, 0, 30, 20]],
    [() => Object.assign(sorted, { visible: false }), [0, 0, 30, 20]],
    [() => front.position.set(500, 0)],
    [() => Object.assign(sorted, { visible: true }), [10, 0, 30, 20], [1000, 0, 1020, 20]],
  ];
  // Compared as sets, since the order of the areas doesn't matter.
  for (const [change, ...expected] of steps) {
    change();
    expect(new Set(areas().map(String)), String(change)).toEqual(new Set(expected.map(String)));
  }
});
