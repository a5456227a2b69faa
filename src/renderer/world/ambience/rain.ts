/*
 * Shows rain as a looping tile on four strips around the house. `fall` picks the frame by time,
 * paints it on first use and gives it to all strips at once. The frames are kept until `destroy`
 * frees them.
 */
import { Container, Texture, TilingSprite } from "pixi.js";
import { type Area, type Paint, rng } from "../paint";
import { crispTexture, paintedCanvas } from "../surface";

const SIZE = 256;
const DROPS = 110;
const FRAME_MS = 130;
/** A drop falls for five frames and splashes for three, then it falls elsewhere. */
const FALLS = 5;
const CYCLE = 8;
const PLACES = 3;
/**
 * Each drop visits three places for eight frames each, so the loop has 24 frames and lasts 3120
 * ms.
 */
const FRAMES = CYCLE * PLACES;
const STEP = { x: 7, y: 17 };

function drop(g: Paint, x: number, y: number, step: number): void {
  if (step < FALLS) {
    g.rect(x + step * STEP.x, y + step * STEP.y, 2, 7, 0xb4d4f8, 0.75);
    return;
  }
  // The splash sits where the drop's lower end would be one step later, 92 below its start. It
  // widens from 2 to 4 while its alpha falls from 0.85 to 0.35.
  const age = step - FALLS;
  const [cx, cy, r, alpha] = [x + FALLS * STEP.x, y + FALLS * STEP.y + 7, 2 + age, 0.85 - 0.25 * age];
  for (const dx of [-r, r]) g.rect(cx + dx, cy, 1, 1, 0xdcecfc, alpha);
  g.rect(cx - r + 1, cy + 1, 2 * r - 1, 1, 0xdcecfc, alpha * 0.7);
  if (!age) g.rect(cx, cy - 2, 1, 1, 0xdcecfc, alpha);
}

/** One frame of a piece that repeats: what leaves it at one side comes in at the other. */
function paintFrame(g: Paint, frame: number): void {
  // The fixed seed gives each drop the same places in every frame; without it the drops would jump
  // about instead of falling.
  const rand = rng(61);
  for (let i = 0; i < DROPS; i++) {
    const places = Array.from(
      { length: PLACES },
      () => [Math.floor(rand() * SIZE), Math.floor(rand() * SIZE)] as const,
    );
    // The index staggers the drops: number 5 in frame 10 is at 15, its second place and last
    // splash step.
    const at = (frame + i) % FRAMES;
    const [x, y] = places[Math.floor(at / CYCLE)]!;
    // Drops move right and down, so copies shifted back by one tile are enough to bring in what
    // crosses those edges.
    for (const dx of [0, -SIZE]) for (const dy of [0, -SIZE]) drop(g, x + dx, y + dy, at % CYCLE);
  }
}

/** Rain over everything around the house: a few pictures, painted when it first rains. */
export class Rain extends Container {
  private frames: Texture[] = [];
  private readonly strips: readonly TilingSprite[];

  /**
   * Strips above, below, left and right of the house, without overlap. `all` must enclose `house`,
   * or a strip gets a negative size.
   */
  constructor(all: Area, house: Area) {
    super({ visible: false, eventMode: "none", interactiveChildren: false });
    const [right, bottom] = [house.x + house.w, house.y + house.h];
    const beside = { y: house.y, h: house.h };
    this.strips = [
      { ...all, h: house.y - all.y },
      { ...all, y: bottom, h: all.y + all.h - bottom },
      { ...beside, x: all.x, w: house.x - all.x },
      { ...beside, x: right, w: all.x + all.w - right },
    ].map(({ x, y, w, h }) => {
      // The pieces continue one another.
      const tilePosition = { x: -x % SIZE, y: -y % SIZE };
      // The shift ties the pattern to multiples of 256 in the scene: a strip at -2400 is shifted
      // by 96, so a tile begins at -2304.
      return new TilingSprite({ texture: Texture.EMPTY, x, y, width: w, height: h, tilePosition });
    });
    this.addChild(...this.strips);
  }

  fall(on: boolean, now: number): void {
    this.visible = on;
    if (!on) return;
    const frame = Math.floor(now / FRAME_MS) % FRAMES;
    this.frames[frame] ??= crispTexture(paintedCanvas({ x: 0, y: 0, w: SIZE, h: SIZE }, (g) => paintFrame(g, frame)));
    for (const strip of this.strips) strip.texture = this.frames[frame];
  }

  /**
   * Frames not yet painted leave gaps in the array, hence the optional call.
   */
  override destroy(): void {
    for (const texture of this.frames) texture?.destroy(true);
    super.destroy({ children: true });
  }
}
