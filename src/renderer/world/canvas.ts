import "pixi.js/unsafe-eval";
import { autoDetectRenderer, type Container, type Renderer, Ticker } from "pixi.js";
import { isDrawnInSoftware } from "../ui/device";
import type { Stage } from "./camera";
import { GRASS } from "./outside/grounds";
import { uploadSheets } from "./sheets";
import { softDrawer } from "./softCanvas";

/**
 * The office's canvas, one of its pixels for each of the display's, however the page is zoomed. Without a graphics
 * processor one stands for a square of them, as large as the art allows, and only what changed is drawn again.
 */
export interface OfficeCanvas {
  element: HTMLCanvasElement;
  /** In the display's pixels. */
  stage: () => Stage;
  /** How many of the display's pixels one of the canvas's is wide when the art stands at that scale. */
  grainFor: (scale: number) => number;
  render: (root: Container, now: number) => void;
  destroy: () => void;
}

/** Draws scenes onto a canvas of its own. */
interface Drawer {
  element: HTMLCanvasElement;
  /** The canvas is empty then. */
  resize: (w: number, h: number) => void;
  render: (root: Container, now: number) => void;
  destroy: () => void;
}

async function cardDrawer(): Promise<Drawer> {
  const renderer: Renderer = await autoDetectRenderer({
    preference: "webgl",
    width: 1,
    height: 1,
    background: GRASS,
    antialias: false,
    resolution: 1,
    autoDensity: false,
  });
  // A shader that picks every pixel's texture among sixteen takes longer than a few batches more.
  if ("limits" in renderer) renderer.limits.maxBatchableTextures = 4;
  return {
    element: renderer.canvas as HTMLCanvasElement,
    resize: (w, h) => renderer.resize(w, h),
    render(root, now) {
      uploadSheets();
      Ticker.system.update(now);
      renderer.render(root);
    },
    destroy: () => renderer.destroy({ removeView: true }),
  };
}

export async function officeCanvas(host: HTMLElement, resized: () => void): Promise<OfficeCanvas> {
  // The renderer's own tickers would ask for every display frame; ours decides when one is drawn.
  for (const ticker of [Ticker.system, Ticker.shared]) {
    ticker.autoStart = false;
    ticker.stop();
  }
  const coarse = isDrawnInSoftware();
  const drawer: Drawer = await (coarse ? softDrawer() : cardDrawer());
  const { element, render, destroy } = drawer;
  Object.assign(element.style, {
    position: "absolute",
    left: "0",
    top: "0",
    display: "block",
    imageRendering: "pixelated",
  });
  element.setAttribute("role", "img");
  element.setAttribute("aria-label", "The office");
  host.append(element);

  let stage: Stage = { w: 1, h: 1, ratio: devicePixelRatio };
  let grain = 1;
  function resize(): void {
    const [w, h] = [Math.ceil(stage.w / grain), Math.ceil(stage.h / grain)];
    const page = grain / stage.ratio;
    Object.assign(element.style, { width: `${w * page}px`, height: `${h * page}px` });
    drawer.resize(w, h);
  }

  // Only the box in device pixels tells the stage's true size: the page's own are fractions of them. A page that
  // merely plays another display's density reports a box that doesn't fit it.
  const watch = new ResizeObserver(([entry]) => {
    const ratio = devicePixelRatio;
    const page = host.getBoundingClientRect();
    const box = entry?.devicePixelContentBoxSize?.[0];
    const whole = (known: number | undefined, length: number) =>
      known && Math.abs(known - length * ratio) < 2 ? known : Math.round(length * ratio);
    const [w, h] = [whole(box?.inlineSize, page.width), whole(box?.blockSize, page.height)];
    if (!w || !h) return;
    stage = { w, h, ratio };
    resize();
    resized();
  });
  watch.observe(host, { box: "device-pixel-content-box" });

  return {
    element,
    stage: () => ({ ...stage, ratio: devicePixelRatio }),
    grainFor(scale) {
      const next = coarse ? Math.max(1, Math.floor(scale)) : 1;
      if (next !== grain) {
        grain = next;
        resize();
      }
      return grain;
    },
    render,
    destroy() {
      watch.disconnect();
      destroy();
    },
  };
}
