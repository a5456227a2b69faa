/*
 * Turns the moment handed to `update` into what the office looks like: the hour picks the tints
 * and lamp strength, the spells pick the weather, and an event brings the banner, the red alarm or
 * the dark. Cheap changes go through the alpha of `Sheet` sprites each frame, while the painted
 * lights and the window panes are redone only when their inputs differ from the last ones.
 * `seldom` publishes the resulting state, and `order` starts the pigeon on demand.
 */
import { Container, Sprite, Texture } from "pixi.js";
import { frontLights } from "../furniture/front";
import { Latest } from "../latest";
import { OFFICE, TILE } from "../layout";
import type { Moment, Office, Part } from "../life/part";
import { ritualAt } from "../life/rituals";
import { drawLampGlows, groundsArea, lampArea, NEAR_LAMPS } from "../outside/grounds";
import { type Area, ellipse, type Paint } from "../paint";
import { still } from "../surface";
import { weatherNow } from "../switches";
import { Picture } from "../textures";
import { Banner } from "./banner";
import { type Light, lightStrength, outsideLight, phaseOf, tintFor } from "./light";
import { paneTexture } from "./pane";
import { Ledge, Pigeon } from "./pigeon";
import { Rain } from "./rain";
import { Spells, type Weather } from "./weather";

const FAR = 2400;
const GROUNDS = groundsArea(OFFICE.map);
const WARM = 0xf6d27a;
/**
 * A pool is this many ellipses laid over one another, each with an eighth of the 0.32 strength, so
 * it is brightest in the middle where all of them overlap and fades toward the rim.
 */
const RINGS = 8;

/** The pools of light that lie over the desks, the table, the lounge and the kitchen. */
function drawPools(g: Paint, strength: number): void {
  const pool = (x: number, y: number, rx: number, ry: number) => {
    for (let k = RINGS; k > 0; k--)
      ellipse(g, x, y, (rx * k) / RINGS, (ry * k) / RINGS, WARM, (0.32 / RINGS) * strength);
  };
  for (const { kind, x, y, w, h } of OFFICE.furniture) {
    if (kind === "desk") pool(x * TILE + 16, y * TILE + 8, 40, 26);
    if (kind === "meeting") pool((x + w / 2) * TILE, (y + h / 2) * TILE, 56, 30);
  }
  pool(376, 144, 70, 50);
  pool(384, 232, 60, 28);
  // What shines by itself: the desk lamps' shades, the windows and lamps of the front.
  for (const { kind, x, y } of OFFICE.furniture)
    if (kind === "desk") ellipse(g, x * TILE + 28, y * TILE - 3, 6, 5, 0xffe9a0, 0.3 * strength);
  for (const { x, y, w, h } of frontLights(OFFICE.map)) g.rect(x, y, w, h, 0xffb840, 0.75 * strength);
  for (const x of NEAR_LAMPS) g.rect(x - 2, 262, 6, 3, 0xffb840, 0.7 * strength);
  // The television and the arcades colour what is before them.
  g.rect(20 * TILE + 3, 4, 74, 22, 0x38202c, strength);
  // The radii shrink with `k`: the wide glow at 360 starts at 48 by 16, the two narrow ones past
  // 400 at 12 by 16.
  for (const [x, color] of [
    [360, 0xc85a70],
    [436, 0x5a70d0],
    [456, 0x5a70d0],
  ] as const)
    for (let k = 4; k > 0; k--) ellipse(g, x, 50, (x > 400 ? 3 : 12) * k, 4 * k, color, 0.06 * strength);
}

/** By day the sun falls through the windows onto the floor. */
function drawSunbeams(g: Paint): void {
  for (const { kind, x } of OFFICE.decor)
    if (kind === "window")
      for (let row = 0; row < 34; row++) {
        // The beam slants one pixel to the left every two rows and fades on its way, from 0.13 in
        // row 0 to about 0.03 in row 33.
        const left = x * TILE + 4 - Math.floor(row / 2);
        const alpha = 0.13 * (1 - row / 44);
        g.rect(left, 2 * TILE + row, 5, 1, 0xffe8b0, alpha);
        g.rect(left + 6, 2 * TILE + row, 5, 1, 0xffe8b0, alpha);
      }
}

/** A sheet of one colour whose strength drifts toward what the hour asks. */
class Sheet extends Sprite {
  /**
   * The unrounded strength without flicker. Reading it back from `alpha` instead would lose small
   * steps to the rounding and let a flicker disturb the drift.
   */
  private shown = 0;

  constructor({ x, y, w, h }: Area) {
    super(Texture.WHITE);
    this.position.set(x, y);
    this.scale.set(w, h);
    this.eventMode = "none";
    this.alpha = 0;
    this.visible = false;
  }

  /**
   * Covers a share of the remaining way on each call: with `ms` 600, a frame of 60 ms goes a tenth
   * of it. The share is capped at 1 so that a long frame can't overshoot. A null light fades out
   * in the colour it had.
   */
  drift(light: Light | null, dtMs: number, ms: number, flicker = 1): void {
    const target = light?.alpha ?? 0;
    this.shown += (target - this.shown) * Math.min(1, dtMs / ms);
    this.show(light?.color ?? this.tint, this.shown * flicker);
  }

  show(color: number, strength: number): void {
    this.tint = color;
    // Steps of 1/250 let a slow drift end in the early return instead of touching the sprite each
    // frame; the colour is set before that, so it changes even at equal alpha.
    const alpha = strength <= 0.004 ? 0 : Math.round(strength * 250) / 250;
    if (alpha === this.alpha) return;
    this.alpha = alpha;
    // A sheet that shows nothing would still be painted over everything.
    this.visible = alpha > 0;
  }
}

const OUTDOORS = { x: GROUNDS.x - FAR, y: GROUNDS.y - FAR, w: GROUNDS.w + 2 * FAR, h: GROUNDS.h + 2 * FAR };
const INDOORS = { x: 0, y: 0, w: OFFICE.map.w * TILE, h: OFFICE.map.h * TILE };

/** The light of the hour, the weather, and what befalls the whole office. */
export class Ambience implements Part {
  /** Over the grounds and the street, under the office. */
  readonly outside = new Container({ eventMode: "none", interactiveChildren: false });
  /**
   * Not a child of `outside`, so it has to be placed in the scene separately.
   */
  readonly rain = new Rain(OUTDOORS, INDOORS);
  /** Over all that stands in the office. */
  readonly inside = new Container({ eventMode: "none", interactiveChildren: false });
  private readonly tint = new Sheet(INDOORS);
  private readonly alarm = new Sheet(INDOORS);
  private readonly lights = new Container();
  private readonly add = new Sheet(OUTDOORS);
  private readonly dim = new Sheet(OUTDOORS);
  private readonly glow = still(lampArea(OFFICE.map), drawLampGlows);
  private readonly panes: Picture[];
  private readonly sky = new Latest();
  private readonly banner = new Banner();
  private readonly pigeon: Pigeon;
  private readonly ledge: Ledge;
  private readonly spells: Spells;
  /**
   * Strength and sun of the lights last painted, as in "0.6/false"; `light` repaints when this
   * changes.
   */
  private lit = "";
  /** A drill or a power cut goes on. */
  private befalls = false;

  /**
   * The order of the children matters: the lamp glows lie over the grey of `dim`, and the lights
   * over the tint, with the alarm above both. The panes must exist before the ledge, which picks
   * among them by index.
   */
  constructor(private readonly office: Office) {
    this.spells = new Spells(office.random);
    this.pigeon = new Pigeon(office);
    this.add.blendMode = "add";
    this.outside.addChild(this.add, this.dim, this.glow);
    this.inside.addChild(this.tint, this.lights, this.alarm);
    this.panes = OFFICE.decor.flatMap(({ kind, x }) => (kind === "window" ? [pane(x * TILE + 1)] : []));
    this.ledge = new Ledge(office, this.panes.length);
    office.layers.sorted.addChild(...this.panes);
    office.layers.air.addChild(this.banner);
  }

  get moves(): boolean {
    return this.pigeon.flying || this.befalls;
  }

  /**
   * The ledge moves on before the panes are compared, so a bird that lands shows in the same
   * frame. While `live` is false, weather and ledge stand still, the sky counts as clear and the
   * inside lights are off.
   */
  update(moment: Moment): void {
    const { dt, wall, pulse, live, hour, event, dark } = moment;
    this.befalls = event !== "";
    if (live) this.spells.tick(wall * this.office.speed());
    const weather = this.weather(live);
    const phase = phaseOf(hour);
    this.lightInside(moment);
    this.lightOutside(moment, weather);
    this.light(live ? lightStrength(hour) : 0, live && phase === "day" && weather === "clear");
    // A power cut fades the painted lights by alpha alone, which spares a repaint for each step of
    // `dark`.
    this.lights.alpha = 1 - dark;
    this.banner.show(event, pulse);
    this.pigeon.update(moment);
    if (live) this.ledge.update(dt);
    // One of four rain frames, 130 ms each: a pulse of 400 gives 3. In dry weather it stays 0, so
    // the panes aren't dressed anew for nothing.
    const drops = weather === "rain" ? Math.floor(pulse / 130) % 4 : 0;
    if (this.sky.differs(phase, weather, this.ledge.pane, drops))
      for (const [i, picture] of this.panes.entries())
        picture.wear(paneTexture(phase, weather, this.ledge.pane === i, drops));
  }

  rest(): void {
    this.pigeon.leave();
  }

  /**
   * Answers whether the word was meant for this part. The start time must come from the same clock
   * as the moment's `now`, since the pigeon subtracts one from the other.
   */
  order(word: string): boolean {
    if (word !== "pigeon") return false;
    this.pigeon.fly(performance.now());
    return true;
  }

  /**
   * A flying pigeon counts as the event only while no other goes on. The lights are rounded to
   * twentieths, so a fading power cut publishes few distinct values: 0.6 at a `dark` of 0.33 gives
   * 0.4.
   */
  seldom({ hour, minute, event, dark, live }: Moment): void {
    const { flying } = this.pigeon;
    const weather = this.weather(live);
    const seen = {
      hour,
      ritual: ritualAt(hour, minute) ?? "",
      event: event || (flying ? "pigeon" : ""),
      phase: phaseOf(hour),
      weather,
      ledge: this.ledge.pane !== null,
      flying,
      tint: this.tint.alpha,
      lights: live ? Math.round(lightStrength(hour) * (1 - dark) * 20) / 20 : 0,
      banner: this.banner.text,
      outside: { add: this.add.alpha, dim: this.dim.alpha, lamps: this.glow.visible, rain: weather === "rain" },
    };
    for (const [part, value] of Object.entries(seen)) this.office.publish(`ambience.${part}`, value);
  }

  private weather(live: boolean): Weather {
    return live ? weatherNow(this.spells.now) : "clear";
  }

  /**
   * Slides from the hour's alpha toward 0.64 as `dark` goes from 0 to 1: at night, 0.38 becomes
   * 0.51 halfway. While the dark is partial, the tint is halved during one of every three 110 ms
   * steps.
   */
  private lightInside({ dt, pulse, hour, event, dark }: Moment): void {
    const { color, alpha } = tintFor(hour);
    const flickers = dark > 0 && dark < 1 && Math.floor(pulse / 110) % 3 === 0;
    const light = { color: dark > 0 ? 0x000010 : color, alpha: alpha + (0.64 - alpha) * dark };
    this.tint.drift(light, dt, 600, flickers ? 0.5 : 1);
    // Swings between 0.02 and 0.18 about once a second, and is shown directly because a drift
    // would smooth the pulse away.
    this.alarm.show(0xe02020, event === "drill" ? 0.1 + 0.08 * Math.sin(pulse / 160) : 0);
  }

  private lightOutside({ dt, pulse, hour }: Moment, weather: Weather): void {
    const { add, dim, lamps } = outsideLight(hour, weather);
    this.add.drift(add, dt, 800);
    this.dim.drift(dim, dt, 800);
    this.glow.visible = lamps;
    this.rain.fall(weather === "rain", pulse);
  }

  /**
   * Dawn, dusk and night give pools, a clear day gives sunbeams, and a cloudy or rainy day gives
   * neither.
   */
  private light(strength: number, sun: boolean): void {
    const key = `${strength}/${sun}`;
    if (key === this.lit) return;
    this.lit = key;
    // Each repaint makes new textures, so the old ones are freed with their sources; sprites added
    // here mustn't share a texture with anything else.
    for (const old of this.lights.removeChildren()) old.destroy({ texture: true, textureSource: true });
    const floor = { x: TILE, y: 0, w: (OFFICE.map.w - 2) * TILE, h: OFFICE.map.h * TILE };
    const shone: Sprite[] = [];
    if (strength) shone.push(still(floor, (g) => drawPools(g, strength)));
    // The height equals the 34 rows that `drawSunbeams` paints.
    if (sun) shone.push(still({ x: 60, y: 2 * TILE, w: 80, h: 34 }, drawSunbeams));
    for (const sprite of shone) {
      sprite.blendMode = "add";
      this.lights.addChild(sprite);
    }
  }
}

function pane(x: number): Picture {
  const picture = new Picture();
  picture.position.set(x, 5);
  picture.zIndex = 1;
  return picture;
}
