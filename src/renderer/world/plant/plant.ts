/*
 * Shows the allowances left to the agent programs as tanks with a control box beside them.
 * `setBanks` only stores the readings; `update` looks at them about once a second, places the
 * tanks and paints a still picture anew when something visible in it has changed. Bubbles, drips
 * and lamps go on a second surface above it, which is redrawn far more often. Hovering reports the
 * tightest allowances, reckoned from the stored readings at that moment.
 */
import { Container, Rectangle, type Sprite } from "pixi.js";
import type { LimitReading } from "../../../shared/events";
import { DEFAULT_PROVIDER, isProviderId, type ProviderId } from "../../../shared/providers";
import { textWidth } from "../../pixel/font";
import { INK } from "../../pixel/palette";
import { type LimitView, limitView } from "../../ui/allowance";
import type { Moment, Office, Part } from "../life/part";
import { type Area, box, type Paint, writeCentred } from "../paint";
import { LivePaint, still } from "../surface";
import { drawMoons, type PlantLogin } from "./moons";
import { BUBBLE_MS, drawMotion, drawTank, stateOf, type Tank } from "./tank";

/** What is left for one agent program; the logins are listed when there are several. */
interface PlantBank {
  provider: string;
  five: LimitReading | null;
  week: LimitReading | null;
  logins: readonly PlantLogin[];
}

/** The tightest allowances of all programs. */
export interface PlantViews {
  five: LimitView;
  week: LimitView;
}

/** On the lawn behind the house. */
export const PLANT = { x: 310, y: -68, w: 156, h: 67 };
/** Over the tanks is room for the moons. */
const MOONS = 13;
/**
 * Zero is where the tanks' own coordinates begin, so the picture runs from -13 to 54, the lower
 * edge of the slab.
 */
const PICTURE: Area = { x: 0, y: -MOONS, w: PLANT.w, h: PLANT.h };
const BRAND: Readonly<Record<ProviderId, number>> = { claude: 0xe08a5a, agy: 0x6ad0e0 };
/**
 * A program that isn't known gets the color of the default one.
 */
const colourOf = (program: string): number => BRAND[isProviderId(program) ? program : DEFAULT_PROVIDER];
const BLINK_MS = 350;
/** Where the tanks stand on the slab, which has their figures. */
const BASE = 42;
/**
 * Stands in for an empty list: the tanks are still there, without a reading, and code that needs
 * at least one bank finds it.
 */
const NOTHING: PlantBank[] = [{ provider: DEFAULT_PROVIDER, five: null, week: null, logins: [] }];

interface Placed extends PlantBank {
  /** Where its moons may stand. */
  over: { x: number; w: number; span: number };
  /**
   * The week comes first, then the five hours; `move` takes them apart in this order.
   */
  tanks: [Tank, Tank];
}

function placed(banks: readonly PlantBank[], now: number): Placed[] {
  return banks.map((bank, i) => {
    const plate = colourOf(bank.provider);
    // The height follows from `y`, so that tanks of different heights all end on the slab: from 12
    // down to 42 makes 30.
    const tank = (label: string, reading: LimitReading | null, x: number, y: number, w: number): Tank => ({
      ...{ label, plate, x, y, w, h: BASE - y },
      state: stateOf(reading, now),
    });
    if (banks.length === 1)
      return {
        ...bank,
        over: { x: 4, w: 96, span: 96 },
        tanks: [tank("week", bank.week, 6, 12, 44), tank("5h", bank.five, 58, 18, 38)],
      };
    // The banks share 100 pixels with gaps of 4. Two of them get 48 each, at 4 and 56, and their
    // tanks are 23 wide with 2 between.
    const w = Math.floor((100 - 4 * (banks.length - 1)) / banks.length);
    const x = 4 + i * (w + 4);
    const half = Math.floor((w - 2) / 2);
    return {
      ...bank,
      over: { x, w, span: w + 4 },
      tanks: [tank("week", bank.week, x, 16, half), tank("5h", bank.five, x + half + 2, 22, half)],
    };
  });
}

/** The least that is left in any tank; null without a reading. */
function lowest(banks: readonly Placed[]): number | null {
  // A tank without a reading adds nothing to the list, while one with 0 left does count.
  const lefts = banks.flatMap(({ tanks }) => tanks.flatMap(({ state }) => state.left ?? []));
  // The minimum of an empty list would be Infinity, which would pass for plenty.
  return lefts.length ? Math.min(...lefts) : null;
}

/**
 * Goes from the tightest case to the loosest, so the order of the tests matters: 0 gives "out", 10
 * still "low", 30 a yellow "ok", and 31 a green one.
 */
function controlWord(low: number | null): { word: string; color: number; lamp: number } {
  if (low === null) return { word: "wait", color: 0x7a8aa0, lamp: 0x5a6a80 };
  if (low <= 10) return { word: low <= 0 ? "out" : "low", color: 0xff8a7a, lamp: 0xff6a5a };
  if (low <= 30) return { word: "ok", color: 0xf2c230, lamp: 0xf2b830 };
  return { word: "ok", color: 0x7ae09a, lamp: 0x5fd07a };
}

function drawPipes(g: Paint): void {
  // From tank to tank and on to the control box. These numbers fit the layout of a single bank,
  // whose tanks end at 50 and 96.
  for (const [from, to] of [
    [50, 58],
    [96, 106],
  ] as const) {
    g.rect(from, 35, to - from, 4, INK);
    g.rect(from, 36, to - from, 2, 0x8a92a8);
    box(g, Math.floor((from + to) / 2) - 2, 32, 5, 4, 0xd83a3a);
  }
}

function drawControls(g: Paint, low: number | null): void {
  const { word, color } = controlWord(low);
  g.rect(128, 9, 2, 12, INK);
  box(g, 106, 19, 46, 24, 0x4c5468);
  g.rect(107, 20, 44, 1, 0x7a829a);
  box(g, 109, 22, 40, 13, 0x0c1418);
  writeCentred(g, word, 129, 24, color, 2);
  for (const dx of [0, 4, 8]) g.rect(135 + dx, 37, 2, 3, 0x2c3244);
  // A bolt.
  for (const [x, y, w] of [
    [112, 36, 2],
    [111, 37, 2],
    [111, 38, 3],
    [112, 39, 2],
    [111, 40, 2],
  ] as const)
    g.rect(x, y, w, 1, 0xf2c230);
}

/** As large as the tank is wide: one reads it from afar. */
function drawShare(g: Paint, { x, w, state }: Tank): void {
  if (state.left === null) return;
  const share = String(Math.round(state.left));
  // Measured at double size. The longest share is tried instead of the present one, so the size of
  // the figures hangs on the tank's width alone and doesn't jump when 100 becomes 99.
  const fits = (text: string) => textWidth(text) * 2 <= w;
  if (fits("100")) writeCentred(g, fits("100%") ? `${share}%` : share, x + w / 2, BASE + 2, state.color, 2);
  else writeCentred(g, share, x + w / 2, BASE + 4, state.color);
}

function paintPlant(g: Paint, banks: readonly Placed[], now: number): void {
  // The slab comes first, because the feet of the tanks reach one row into it and the shares are
  // written on it.
  g.rect(0, BASE, PLANT.w, 54 - BASE, INK);
  g.rect(1, BASE, PLANT.w - 2, 53 - BASE, 0x10131c);
  g.rect(1, BASE, PLANT.w - 2, 1, 0x5c6478);
  if (banks.length === 1) drawPipes(g);
  for (const { provider, over, logins, tanks } of banks) {
    drawMoons(g, over, logins, colourOf(provider), now);
    for (const tank of tanks) {
      drawTank(g, tank);
      drawShare(g, tank);
    }
  }
  drawControls(g, lowest(banks));
}

/** Tanks behind the house show how much is left of the person's allowances. */
export class Plant implements Part {
  /** The pointer is on the plant, in the page's pixels, or has left it. */
  onHover: (over: { views: PlantViews; x: number; y: number } | null) => void = () => {};
  private readonly view = new Container({ x: PLANT.x, y: PLANT.y + MOONS, eventMode: "static", cursor: "help" });
  private readonly motion = new LivePaint();
  private picture: Sprite | null = null;
  /**
   * The readings as they came; `banks` is what the last look made of them.
   */
  private given: readonly PlantBank[] = NOTHING;
  private banks: readonly Placed[] = [];
  /** The least that is left in its tanks. */
  private low: number | null = null;
  /**
   * Wall clock of the last look. The distance to it is taken without its sign, so a clock that was
   * set back doesn't stop the looking.
   */
  private looked = 0;
  /**
   * The key of the picture that is shown. No key is empty, so the first look paints.
   */
  private drawn = "";
  /** How often the picture was painted. */
  private pictures = 0;

  constructor({ layers }: Office) {
    this.view.hitArea = new Rectangle(PICTURE.x, PICTURE.y, PICTURE.w, PICTURE.h);
    // The hit area alone answers the pointer, also between the tanks.
    this.view.interactiveChildren = false;
    this.view.addChild(this.motion);
    for (const name of ["pointerover", "pointermove"] as const)
      this.view.on(name, ({ clientX, clientY, nativeEvent }) => {
        // The pointer is also reported while it is on what lies over the office.
        if (nativeEvent.target instanceof HTMLCanvasElement)
          this.onHover({ views: this.views(), x: clientX, y: clientY });
      });
    this.view.on("pointerout", () => this.onHover(null));
    layers.yard.addChild(this.view);
  }

  setBanks(banks: readonly PlantBank[]): void {
    // The list must not be empty: `views` reduces it without a first value, which would throw.
    this.given = banks.length ? banks : NOTHING;
    // Makes the next update look at once instead of after up to a second.
    this.looked = 0;
  }

  /** Its bubbles rise slowly. */
  get moves(): boolean {
    return false;
  }

  update({ pulse, live }: Moment): void {
    const wallClock = Date.now();
    // An allowance may be reset at any time.
    if (Math.abs(wallClock - this.looked) >= 1000) this.look(wallClock);
    // Without a reading nothing is in the tanks.
    const beat = live && this.low !== null ? Math.floor(pulse / BUBBLE_MS) : 0;
    // The count of pictures is part of the key, since a new picture may have other levels while
    // the beat stays the same.
    this.motion.redraw(`${this.pictures}/${beat}`, (g) => this.move(g, beat * BUBBLE_MS, live));
  }

  private look(now: number): void {
    this.looked = now;
    this.banks = placed(this.given, now);
    this.low = lowest(this.banks);
    // The key holds what the moons show, not the readings behind it. So a reading that leads to
    // the same state paints nothing, and a state that changes by time alone does.
    const states = (logins: readonly PlantLogin[]) =>
      logins.map(({ five, week, color }) => [stateOf(five, now), stateOf(week, now), color]);
    const key = JSON.stringify(this.banks.map(({ provider, tanks, logins }) => [provider, tanks, states(logins)]));
    if (key === this.drawn) return;
    this.drawn = key;
    this.pictures++;
    // Without these options the old texture would stay in memory after its sprite is gone.
    this.picture?.destroy({ texture: true, textureSource: true });
    this.picture = still(PICTURE, (g) => paintPlant(g, this.banks, now));
    // At the bottom, or the picture would hide what moves.
    this.view.addChildAt(this.picture, 0);
  }

  private move(g: Paint, now: number, live: boolean): void {
    if (live)
      this.banks.forEach(({ tanks: [week, five] }, i) => {
        // Different seeds keep the two tanks of a bank from bubbling in step.
        drawMotion(g, week, 3 + i, now);
        drawMotion(g, five, 1 + i, now);
      });
    const { low } = this;
    const { lamp } = controlWord(low);
    // Time comes here in beats of 140 ms, so the lamp is dark for three beats (0, 140, 280) and
    // lit for two (420, 560).
    const isDark = low !== null && low <= 10 && live && Math.floor(now / BLINK_MS) % 2 === 0;
    const color = isDark ? 0x8a2020 : lamp;
    g.rect(119, 36, 8, 5, color, 0.25);
    g.rect(121, 37, 4, 3, color);
    g.rect(125, 6, 8, 5, INK);
    g.rect(126, 7, 6, 3, color);
    g.rect(124, 5, 10, 7, color, 0.2);
  }

  private views(): PlantViews {
    const now = Date.now();
    // `pct` is the share used, so the highest is the tightest. A missing one counts as -1 and
    // loses even to 0; of equals the earlier bank stays.
    const tightest = (kind: "five" | "week") =>
      this.given
        .map((bank) => limitView(bank[kind], now))
        .reduce((best, view) => ((view.pct ?? -1) > (best.pct ?? -1) ? view : best));
    return { five: tightest("five"), week: tightest("week") };
  }
}
