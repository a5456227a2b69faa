import { Container, Sprite, Texture } from "pixi.js";
import type { PixelRows } from "../../pixel/sprites";
import { StaffBody } from "../staff/body";
import { STAFF_COLORS } from "../staff/colors";
import { staffPixels } from "../staff/figures";
import { Picture, pixelTexture } from "../textures";
import type { Point } from "./gitRamp";
import { BOX, RACK, type RiderKind, SCOOTER, scooterColors } from "./scooter";

/** Where a scooter and its rider are, and what they are at. */
export interface Ride {
  mode: "ride" | "park" | "walk" | "inside" | "return" | "mount" | "leave" | "gone";
  onScooter: boolean;
  /** Its left end, and the road under its wheels. */
  scooter: Point;
  /** The feet of who walks between the scooter and the door. */
  rider: Point;
}

const LOADS: Partial<Record<RiderKind, { rows: PixelRows; x: number; y: number }>> = {
  git: { rows: RACK, x: -11, y: 6 },
  pizza: { rows: BOX, x: -2, y: 0 },
};
/** What they have in their hands on the way in. */
export const BRINGS = { courier: "parcel", pizza: "pizza", git: "" } as const;
const HIPS = 18;
const STEP_MS = 150;

/** Somebody from the street: on a scooter, or on foot on the way to the door and back. */
export class RiderView extends Container {
  private readonly scooter = new Container();
  private readonly seated = new Picture();
  private readonly walker: StaffBody;

  constructor(private readonly kind: RiderKind) {
    super({ eventMode: "none", interactiveChildren: false });
    const colors = scooterColors(kind);
    const shadow = new Sprite({ texture: Texture.WHITE, tint: 0x000000, alpha: 0.35, x: 1, y: 13 });
    shadow.scale.set(22, 2);
    const body = new Picture();
    body.wear(pixelTexture(SCOOTER, colors, `scooter/${kind}`));
    const rows = staffPixels(kind, "side", "stand").slice(0, HIPS);
    this.seated.wear(pixelTexture(rows, STAFF_COLORS[kind], `rider/${kind}/seated`));
    this.seated.position.set(3, -9);
    this.scooter.addChild(shadow, this.seated, body);
    const load = LOADS[kind];
    if (load) {
      const picture = new Picture();
      picture.wear(pixelTexture(load.rows, colors, `scooter/${kind}/load`));
      picture.position.set(load.x, load.y);
      this.scooter.addChild(picture);
    }
    this.walker = new StaffBody(kind);
    this.addChild(this.scooter, this.walker);
  }

  update({ mode, onScooter, scooter, rider }: Ride, now: number): void {
    this.scooter.visible = mode !== "gone";
    this.scooter.position.set(Math.round(scooter.x), Math.round(scooter.y) - 14);
    this.seated.visible = onScooter;
    const walks = mode === "walk" || mode === "return";
    this.walker.visible = walks;
    if (!walks) return;
    const step = Math.floor(now / STEP_MS) % 2 ? "walk1" : "walk2";
    const comes = mode === "walk";
    const posture = { view: comes ? "back" : "front", step, carrying: comes ? BRINGS[this.kind] : "" } as const;
    this.walker.show(posture, Math.round(rider.x) - 8, Math.round(rider.y) - 24, now);
  }
}
