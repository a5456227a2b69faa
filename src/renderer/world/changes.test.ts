/*
 * Drives a `SceneWatch` through one small scene and a list of changes, checking which areas it
 * reports after each. The scene, its paint and the watch live through the whole test, so a step
 * starts from what the steps before it left behind and their order matters.
 */
import { Container, Sprite, Texture } from "pixi.js";
import { expect, test, vi } from "vitest";
import { type Box, SceneWatch } from "./changes";
import { LivePaint } from "./surface";

// The library looks at its browser when it is loaded.
vi.hoisted(() => Object.assign(globalThis, { navigator: globalThis.navigator ?? { userAgent: "", platform: "" } }));

test("only what looks different is drawn again, where it stood and where it stands", () => {
  const [root, sorted, paint] = [new Container(), new Container({ sortableChildren: true }), new LivePaint()];
  const sprite = (x: number, zIndex: number) => {
    const one = new Sprite({ texture: Texture.WHITE, x, zIndex });
    // The white texture is one pixel wide, so ten here and two on the root make 20 pixels on
    // screen: `behind`, at 5, covers 10 to 30.
    one.scale.set(10);
    return one;
  };
  const [front, behind] = [sprite(0, 2), sprite(5, 1)];
  root.scale.set(2);
  root.addChild(sorted, paint);
  sorted.addChild(front, behind);
  const watch = new SceneWatch();
  const areas = () =>
    watch.changes(root, 200, 100).map(({ left, top, right, bottom }: Box) => [left, top, right, bottom]);
  expect(areas()).toEqual([[0, 0, 30, 20]]);
  const draw = (x: number) =>
    paint.redraw(String(x), (g) => {
      g.rect(x, 40, 2, 3, 0xff0000);
      g.rect(x + 4, 40, 2, 3, 0xff0000);
    });
  // Drawn coordinates double as well: `draw(20)` fills 20 to 26 across, hence 40 to 52. `draw(99)`
  // would reach 210 and is cut at the view's 200.
  const steps: [change: () => unknown, ...areas: number[][]][] = [
    [() => {}],
    [() => Object.assign(front, { tint: 0xff0000 }), [0, 0, 20, 20]],
    [() => draw(20), [40, 80, 52, 86]],
    [() => draw(60), [120, 80, 132, 86], [40, 80, 52, 86]],
    // Nobody sees what moves outside the view; what lies near is drawn in one go.
    [() => draw(99), [120, 80, 200, 86]],
    [() => draw(120), [198, 80, 200, 86]],
    [() => draw(130)],
    [() => Object.assign(behind, { zIndex: 3 }), [10, 0, 30, 20]],
    [() => Object.assign(sorted, { visible: false }), [0, 0, 30, 20]],
    [() => front.position.set(50, 0)],
    [() => Object.assign(sorted, { visible: true }), [10, 0, 30, 20], [100, 0, 120, 20]],
  ];
  // Sets of strings leave the order of areas open.
  for (const [change, ...expected] of steps) {
    change();
    expect(new Set(areas().map(String)), String(change)).toEqual(new Set(expected.map(String)));
  }
});
