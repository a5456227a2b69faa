import { Container, Sprite, Texture } from "pixi.js";
import { expect, test, vi } from "vitest";
import { sceneWatch } from "./changes";

// The library looks at its browser when it is loaded.
vi.hoisted(() => Object.assign(globalThis, { navigator: globalThis.navigator ?? { userAgent: "", platform: "" } }));

test("a scene is another one when anything in it that is seen is", () => {
  const [root, group, sprite] = [new Container(), new Container(), new Sprite(Texture.WHITE)];
  root.addChild(group);
  group.addChild(sprite);
  const changed = sceneWatch();
  expect([changed(root), changed(root)]).toEqual([true, false]);
  const steps: [change: () => unknown, seen: boolean][] = [
    [() => sprite.position.set(3, 0), true],
    [() => sprite.position.set(3.2, 0), false],
    [() => Object.assign(sprite, { tint: 0xff0000 }), true],
    [() => Object.assign(sprite, { texture: Texture.EMPTY }), true],
    [() => Object.assign(group, { visible: false }), true],
    [() => sprite.position.set(9, 9), false],
    [() => group.addChild(new Sprite()), false],
    [() => Object.assign(group, { visible: true }), true],
  ];
  expect(steps.map(([change]) => [change(), changed(root)][1])).toEqual(steps.map(([, seen]) => seen));
});
