import { textPixels, textWidth } from "../../pixel/font";
import { INK } from "../../pixel/palette";
import { Picture, pixelTexture } from "../textures";
import type { Lens } from "../zoom";

function plate(text: string): string[] {
  const width = textWidth(text) + 6;
  const blank = "p".repeat(width);
  const letters = textPixels(text).map((row) => `ppp${row.replaceAll(".", "p")}ppp`);
  return ["g".repeat(width), blank, ...letters, blank, blank];
}

/** Says who somebody is that isn't an agent, while the pointer is on them; its foot stands at its position. */
export class RoleLabel extends Picture {
  constructor(text: string) {
    super();
    this.wear(pixelTexture(plate(text), { p: INK, g: 0xf2c230, "#": 0xf4f4f8 }, `role/${text}`));
    this.anchor.set(0.5, 1);
    this.visible = false;
  }

  /** As large as the agents' names. */
  show(on: boolean, { scale, tag }: Lens): void {
    this.visible = on;
    if (on) this.scale.set(tag / scale);
  }
}
