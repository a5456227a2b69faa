// Pixel art stands on whole device pixels, or the browser blurs it. The window's zoom makes one page pixel 1.2 of them.

import { listen } from "./together";

/** The nearest length to `px` that is a whole number of device pixels. */
export function whole(px: number): number {
  return Math.max(1, Math.round(px * devicePixelRatio)) / devicePixelRatio;
}

/** Tells the style sheets how many device pixels a page pixel has. */
export function watchDevice(): () => void {
  const tell = () => document.documentElement.style.setProperty("--device", String(devicePixelRatio));
  tell();
  return listen(window, "resize", tell);
}

const SOFTWARE = /swiftshader|llvmpipe|softpipe|software|basic render/i;
let drawnInSoftware: boolean | undefined;

/** Whether there is no graphics processor, as on a remote desktop: whatever is drawn with WebGL then costs whole cores. */
export function isDrawnInSoftware(): boolean {
  if (drawnInSoftware !== undefined) return drawnInSoftware;
  const context = document.createElement("canvas").getContext("webgl2");
  const names = context?.getExtension("WEBGL_debug_renderer_info");
  drawnInSoftware = !context || (names != null && SOFTWARE.test(context.getParameter(names.UNMASKED_RENDERER_WEBGL)));
  context?.getExtension("WEBGL_lose_context")?.loseContext();
  return drawnInSoftware;
}
