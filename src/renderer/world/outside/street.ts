import { Container, Sprite, type Texture } from "pixi.js";
import { INK } from "../../pixel/palette";
import { TILE, type TileMap } from "../layout";
import { type Paint, rng } from "../paint";
import { crispTexture, LivePaint, paintedCanvas } from "../surface";
import { Picture } from "../textures";
import { CAR_COLORS, carTexture, headlights } from "./car";
import { GROUNDS } from "./grounds";
import { carsFor, clearStart, driveLane, type LaneCar } from "./traffic";

export interface Stretch {
  from: number;
  to: number;
}

interface Car extends LaneCar {
  lane: 0 | 1;
  /** Set while it flickers out of a subagent's way. */
  fadeMs?: number;
  picture: Container;
}

interface Walker {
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
  private readonly people = new LivePaint();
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
    this.walkers = [0, 1, 2].map(() => ({
      x: this.left + this.rand() * (this.right - this.left),
      dir: this.rand() < 0.5 ? 1 : -1,
      speed: 0.012 + this.rand() * 0.01,
      shirt: this.pick(CAR_COLORS),
      hair: this.pick(HAIR),
    }));
    this.view.addChild(this.people);
  }

  setBusy(busy: number): void {
    this.wanted = carsFor(busy);
  }

  /** Keeps the upper lane free where a subagent's car races. */
  makeWay(ways: readonly Stretch[]): void {
    this.ways = ways;
    if (!ways.length) return;
    for (const car of this.cars)
      if (car.lane === 0 && car.fadeMs === undefined && ways.some(({ from, to }) => car.x + 26 > from && car.x < to))
        car.fadeMs = FADE_MS;
  }

  update(dt: number, t: number): void {
    if (this.cars.length < this.wanted) this.cars.push(this.newCar());
    for (const car of this.cars) if (car.fadeMs !== undefined) car.fadeMs -= dt;
    this.keep((car) => car.fadeMs === undefined || car.fadeMs > 0);
    for (const lane of [0, 1]) driveLane(
      this.cars.filter((car) => car.lane === lane),
      dt,
    );
    for (const car of this.cars.filter((each) => this.hasLeft(each))) {
      if (this.cars.length > this.wanted) this.keep((each) => each !== car);
      else this.enter(car);
    }
    for (const car of this.cars) {
      car.picture.position.set(Math.round(car.x) + 13, LANE_Y[car.lane] + 6);
      car.picture.visible = car.fadeMs === undefined || Math.floor(car.fadeMs / 60) % 2 === 0;
    }
    this.walk(dt, t);
  }

  private pick<T>(list: readonly T[]): T {
    return list[Math.floor(this.rand() * list.length)]!;
  }

  private keep(stays: (car: Car) => boolean): void {
    for (const car of this.cars) if (!stays(car)) car.picture.destroy({ children: true });
    this.cars = this.cars.filter(stays);
  }

  private hasLeft({ lane, x }: Car): boolean {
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
    }
    this.people.redraw(this.walkers.map(({ x }) => `${Math.round(x)}/${step(x, t)}`).join(), (g) => {
      for (const walker of this.walkers) drawWalker(g, walker, t);
    });
  }
}

function step(x: number, t: number): number {
  return Math.floor(t / 220 + x / 9) % 2;
}

function drawWalker(g: Paint, { x, dir, shirt, hair }: Walker, t: number): void {
  const [px, top] = [Math.round(x), WALK_Y + 5];
  const stride = Math.abs(step(x, t));
  g.rect(px - 1, top + 11, 9, 2, 0x000000, 0.3);
  g.rect(px + 1, top + 7, 2, stride ? 5 : 4, 0x2d3552);
  g.rect(px + 4, top + 7, 2, stride ? 4 : 5, 0x2d3552);
  g.rect(px, top, 7, 8, INK);
  g.rect(px + 1, top + 1, 5, 6, shirt);
  g.rect(px + 1, top + 1, 5, 1, 0xffffff, 0.25);
  g.rect(px, top - 7, 7, 8, INK);
  g.rect(px + 1, top - 6, 5, 6, 0xecb78c);
  g.rect(px + 1, top - 6, 5, 2, hair);
  g.rect(dir > 0 ? px + 1 : px + 5, top - 4, 1, 2, hair);
  g.rect(dir > 0 ? px + 5 : px + 1, top - 3, 1, 1, INK);
}
