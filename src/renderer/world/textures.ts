import { type Container, Sprite, Texture } from "pixi.js";
import { withArms } from "../pixel/arms";
import { pixelsIn } from "../pixel/canvas";
import { type Colors, paletteFor } from "../pixel/palette";
import { characterPixels, type PixelRows, type Pose, type Role, type View } from "../pixel/sprites";
import { armsIn, type Gesture } from "./agent/gestures";
import type { Area, Paint } from "./paint";
import { freeTexture, type Painted, sheetTexture } from "./sheets";
import { painted } from "./surface";

// Captions hold commands and file names, and every subagent has a look of its own: without a bound the cache would
// grow all day. A texture that a sprite wears is never freed.
const KEEP_UNUSED = 400;

interface Entry {
  key: string;
  texture: Texture;
  worn: number;
}

const cache = new Map<string, Entry>();
const entries = new WeakMap<Texture, Entry>();

function freeUnused(): void {
  let spare = cache.size - KEEP_UNUSED;
  for (const entry of cache.values()) {
    if (spare <= 0) return;
    if (entry.worn) continue;
    cache.delete(entry.key);
    freeTexture(entry.texture);
    spare--;
  }
}

/** The texture of a picture; under a known key the rows and colours are not looked at. */
export function pixelTexture(rows: PixelRows, colors: Colors, cacheKey: string): Texture {
  return cached(cacheKey, () => pixelsIn(rows, colors));
}

export function cached(cacheKey: string, paint: () => Painted): Texture {
  const known = cache.get(cacheKey);
  if (known) {
    // The least recently asked for goes first.
    if (!known.worn) {
      cache.delete(cacheKey);
      cache.set(cacheKey, known);
    }
    return known.texture;
  }
  if (cache.size > KEEP_UNUSED * 2) freeUnused();
  const entry = { key: cacheKey, texture: sheetTexture(paint()), worn: 0 };
  cache.set(cacheKey, entry);
  entries.set(entry.texture, entry);
  return entry.texture;
}

/** A sprite that wears textures of the cache, and keeps the one it wears alive. */
export class Picture extends Sprite {
  constructor() {
    super(Texture.EMPTY);
    this.eventMode = "none";
  }

  wear(texture: Texture): void {
    if (texture === this.texture) return;
    this.count(1, texture);
    this.count(-1, this.texture);
    this.texture = texture;
  }

  private count(by: number, texture: Texture): void {
    const entry = entries.get(texture);
    if (entry) entry.worn += by;
  }

  override destroy(options?: Parameters<Container["destroy"]>[0]): void {
    this.count(-1, this.texture);
    super.destroy(typeof options === "object" ? { ...options, texture: false, textureSource: false } : false);
  }
}

/** How far the rectangles of a drawing reach. */
function reachOf(draw: (g: Paint) => void): Area {
  const reach = { left: Infinity, top: Infinity, right: -Infinity, bottom: -Infinity };
  draw({
    rect(x, y, w, h) {
      reach.left = Math.min(reach.left, x);
      reach.top = Math.min(reach.top, y);
      reach.right = Math.max(reach.right, x + w);
      reach.bottom = Math.max(reach.bottom, y + h);
    },
  });
  const { left, top, right, bottom } = reach;
  return right > left ? { x: left, y: top, w: right - left, h: bottom - top } : { x: 0, y: 0, w: 1, h: 1 };
}

const places = new WeakMap<Texture, Area>();

/** A few rectangles that come back again and again: painted once for each key, then they are one picture. */
export class Sketch extends Picture {
  private key = "";
  private place: { x: number; y: number } = { x: 0, y: 0 };

  /** An empty key shows nothing. It stands so far below where it was drawn. */
  show(key: string, down: number, draw: (g: Paint) => void): void {
    if (key !== this.key) {
      this.key = key;
      this.visible = key !== "";
      if (key) this.place = this.drawn(key, draw);
    }
    this.position.set(this.place.x, this.place.y + down);
  }

  private drawn(key: string, draw: (g: Paint) => void): Area {
    let reach: Area | null = null;
    const texture = cached(`sketch/${key}`, () => {
      reach = reachOf(draw);
      return painted(reach, draw);
    });
    if (reach) places.set(texture, reach);
    this.wear(texture);
    return places.get(texture)!;
  }
}

/** What stands still among the people: on the same sheets as they are. */
export function standing(cacheKey: string, area: Area, draw: (g: Paint) => void): Picture {
  const picture = new Picture();
  picture.wear(cached(cacheKey, () => painted(area, draw)));
  picture.position.set(area.x, area.y);
  return picture;
}

interface Look {
  key: string;
  role: Role;
  view: View;
  pose: Pose;
  eyesClosed: boolean;
  gesture: Gesture | "";
}

export function characterTexture({ key, role, view, pose, eyesClosed, gesture }: Look): Texture {
  return cached([key, role, view, pose, eyesClosed, gesture].join("/"), () => {
    const colors = paletteFor(key, role);
    const body = characterPixels(key, role, view, pose);
    const rows = gesture ? withArms(body, armsIn(gesture, view), view === "side") : body;
    return pixelsIn(rows, eyesClosed ? { ...colors, e: colors.S! } : colors);
  });
}
