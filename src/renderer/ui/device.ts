// Pixel art stands on whole device pixels, or the browser blurs it. The window's zoom makes one page pixel 1.2 of them.

/** The nearest length to `px` that is a whole number of device pixels. */
export function whole(px: number): number {
  return Math.max(1, Math.round(px * devicePixelRatio)) / devicePixelRatio;
}

/** Tells the style sheets how many device pixels a page pixel has. */
export function watchDevice(): () => void {
  const tell = () => document.documentElement.style.setProperty("--device", String(devicePixelRatio));
  tell();
  addEventListener("resize", tell);
  return () => removeEventListener("resize", tell);
}
