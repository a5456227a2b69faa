import {
  type Container,
  EventSystem,
  loadEnvironmentExtensions,
  type Renderer,
  type RenderGroup,
  Ticker,
  updateRenderGroupTransforms,
} from "pixi.js";
import { GRASS } from "./outside/grounds";
import { SceneWatch } from "./sceneChanges";
import { SoftPaint } from "./softPaint";

/** Every so many frames what has left is forgotten, also while no pointer comes. */
const TIDY = 2000;

/** Works out where everything stands, for taps; what a renderer would draw anew needs no list. */
function settle(group: RenderGroup): void {
  updateRenderGroupTransforms(group);
  const { childrenRenderablesToUpdate: unread } = group;
  unread.list.length = 0;
  unread.index = 0;
  for (const part of group.renderGroupChildren) settle(part);
}

/** Without a graphics processor each pixel costs: only where the office looks different it is painted again. */
export async function softDrawer() {
  // What a renderer would load: here only the figures' taps are needed.
  await loadEnvironmentExtensions(false);
  const element = document.createElement("canvas");
  const context = element.getContext("2d", { alpha: false })!;
  const watch = new SceneWatch();
  const brush = new SoftPaint(context);
  let shown: Container | null = null;
  let isEmpty = true;
  let frames = 0;

  const settled = () => {
    if (!shown) return null;
    shown.enableRenderGroup();
    shown.updateLocalTransform();
    settle(shown.renderGroup);
    return shown;
  };
  const stage = {
    canvas: element,
    resolution: 1,
    get lastObjectRendered() {
      return settled();
    },
  };
  const events = new EventSystem(stage as unknown as Renderer);
  events.init({});

  return {
    element,
    resize(w: number, h: number) {
      Object.assign(element, { width: w, height: h });
      isEmpty = true;
    },
    render(root: Container, now: number) {
      shown = root;
      if (frames++ % TIDY === 0) settled();
      Ticker.system.update(now);
      const { width, height } = element;
      const changed = watch.changes(root, width, height);
      const areas = isEmpty ? [{ left: 0, top: 0, right: width, bottom: height }] : changed;
      isEmpty = false;
      brush.paint(areas, watch.drawn, GRASS);
    },
    destroy() {
      events.destroy();
      element.remove();
    },
  };
}
