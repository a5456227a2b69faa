/*
 * Moves cars along two lanes and three walkers along the pavement. An update adds at most one car,
 * ages the fading ones, lets driveLane move each lane, then removes or re-enters the cars that
 * have left and places the pictures. setBusy and makeWay prepare what later updates act on: the
 * number of cars wanted, the stretches to keep free and the fades. Start values and colours come
 * from one seeded sequence.
 */
import { Container, Sprite, type Texture } from "pixi.js";
import { pixelsIn } from "../../pixel/canvas";
import { paletteFor, shade } from "../../pixel/palette";
import { bodyPixels, type Pose } from "../../pixel/sprites";
import { TILE, type TileMap } from "../layout";
import { rng } from "../paint";
import { crispTexture, paintedCanvas } from "../surface";
import { cached, Picture } from "../textures";
import { CAR_COLORS, carTexture, headlights } from "./car";
import { GROUNDS } from "./grounds";
import { carsFor, clearStart, driveLane, type LaneCar } from "./traffic";

interface Stretch {
  from: number;
  to: number;
}

/**
 * x is the west edge of a body 26 long, whichever way it drives; a negative speed goes west.
 */
interface Car extends LaneCar {
  lane: 0 | 1;
  /** Set while it flickers out of a subagent's way. */
  fadeMs?: number;
  picture: Container;
}

interface Walker {
  key: string;
  picture: Picture;
  x: number;
  dir: number;
  speed: number;
  shirt: number;
  hair: number;
}

const LANE_Y = [306, 324] as const;
const WALK_Y = 280;
const FADE_MS = 300;
const HAIR = [0x3a2820, 0x6a4630, 0xe0bc60, 0x1c1a24];

/** The road's ordinary traffic and the people on the pavement. */
export class Street {
  readonly view = new Container({ eventMode: "none", interactiveChildren: false });
  private readonly beam: Texture = crispTexture(paintedCanvas({ x: 0, y: 0, w: 24, h: 12 }, headlights));
  private readonly rand = rng(29);
  private readonly left = -GROUNDS.west - 40;
  private readonly right: number;
  private readonly walkers: Walker[];
  private cars: Car[] = [];
  private wanted = carsFor(0);
  private ways: readonly Stretch[] = [];

  constructor(map: TileMap) {
    this.right = map.w * TILE + GROUNDS.east + 40;
    this.walkers = ["mail", "dog", "bread"].map((key) => ({
      key,
      picture: new Picture(),
      x: this.left + this.rand() * (this.right - this.left),
      dir: this.rand() < 0.5 ? 1 : -1,
      speed: 0.012 + this.rand() * 0.01,
      shirt: this.pick(CAR_COLORS),
      hair: this.pick(HAIR),
    }));
    for (const { picture, dir } of this.walkers) {
      picture.anchor.set(0.5, 0);
      picture.scale.x = dir;
      this.view.addChild(picture);
    }
  }

  setBusy(busy: number): void {
    this.wanted = carsFor(busy);
  }

  /** Keeps the upper lane free where a subagent's car races. */
  makeWay(ways: readonly Stretch[]): void {
    this.ways = ways;
    if (!ways.length) return;
    // Cars already fading are passed over; otherwise repeated calls would start their 300 ms
    // again.
    for (const car of this.cars)
      if (car.lane === 0 && car.fadeMs === undefined && ways.some(({ from, to }) => car.x + 26 > from && car.x < to))
        car.fadeMs = FADE_MS;
  }

  update(dt: number, t: number): void {
    if (this.cars.length < this.wanted) this.cars.push(this.newCar());
    for (const car of this.cars) if (car.fadeMs !== undefined) car.fadeMs -= dt;
    this.keep((car) => car.fadeMs === undefined || car.fadeMs > 0);
    for (const lane of [0, 1])
      driveLane(
        this.cars.filter((car) => car.lane === lane),
        dt,
      );
    // filter gives a new list, so this.cars may be replaced inside the loop. A surplus car stays
    // until it has left the road; the others come in again at one of the ends.
    for (const car of this.cars.filter((each) => this.hasLeft(each))) {
      if (this.cars.length > this.wanted) this.keep((each) => each !== car);
      else this.enter(car);
    }
    for (const car of this.cars) {
      car.picture.position.set(Math.round(car.x) + 13, LANE_Y[car.lane] + 6);
      // Blinks in steps of 60 ms: 290 left gives 4, which is shown, and 200 gives 3, which is
      // hidden.
      car.picture.visible = car.fadeMs === undefined || Math.floor(car.fadeMs / 60) % 2 === 0;
    }
    this.walk(dt, t);
  }

  private pick<T>(list: readonly T[]): T {
    return list[Math.floor(this.rand() * list.length)]!;
  }

  /**
   * The textures outlive the picture, as the beam is shared by the cars and the bodies come from
   * the cache. stays runs twice for a car that remains, so it must not change anything.
   */
  private keep(stays: (car: Car) => boolean): void {
    for (const car of this.cars) if (!stays(car)) car.picture.destroy({ children: true });
    this.cars = this.cars.filter(stays);
  }

  private hasLeft({ lane, x }: Car): boolean {
    // Eastbound, the west edge passing the limit is enough. Westbound, the rest of the body still
    // trails behind x, so 30 is allowed for its 26.
    return lane === 0 ? x > this.right : x < this.left - 30;
  }

  private newCar(): Car {
    const picture = new Container();
    const body = new Picture();
    body.anchor.set(0.5);
    const lights = new Sprite(this.beam);
    lights.position.set(12, -6);
    const speed = 0.03 + this.rand() * 0.03;
    body.wear(carTexture(this.pick(CAR_COLORS), 0));
    picture.addChild(lights, body);
    this.view.addChildAt(picture, 0);
    const car: Car = { x: 0, lane: 0, speed, picture };
    this.enter(car);
    return car;
  }

  private enter(car: Car): void {
    // While a stretch is kept free the car takes the lower lane, and no random number is drawn.
    car.lane = this.ways.length || this.rand() < 0.5 ? 1 : 0;
    const dir = car.lane === 0 ? 1 : -1;
    car.speed = Math.abs(car.speed) * dir;
    const others = this.cars.filter((each) => each !== car && each.lane === car.lane);
    car.x = clearStart(others, dir > 0 ? this.left - 30 : this.right, dir);
    car.picture.scale.x = dir;
  }

  private walk(dt: number, t: number): void {
    for (const walker of this.walkers) {
      walker.x += walker.speed * walker.dir * dt;
      if (walker.x > this.right) walker.x = this.left;
      if (walker.x < this.left) walker.x = this.right;
      // The place counts as well as the time, so walkers at different x need not step together.
      const stride = Math.floor(t / 220 + walker.x / 9) % 2 ? "walk1" : "walk2";
      walker.picture.wear(walkerTexture(walker, stride));
      walker.picture.position.set(Math.round(walker.x), WALK_Y - 7);
    }
  }
}

/**
 * The cache key leaves out shirt and hair, so a walker's key must stand for one set of colours:
 * the first texture made for a pose is used from then on.
 */
function walkerTexture({ key, shirt, hair }: Walker, pose: Pose): Texture {
  return cached(`walker/${key}/${pose}`, () => {
    const colors = { ...paletteFor(key, "senior"), c: shirt, C: shade(shirt, 0.74), h: hair, H: shade(hair, 0.72) };
    return pixelsIn(bodyPixels(key, "side", pose), colors);
  });
}
