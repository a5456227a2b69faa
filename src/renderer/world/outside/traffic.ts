/** Traffic's rules: how many cars, how they queue in a lane and how they enter it. */
export interface LaneCar {
  x: number;
  /** Art pixels a millisecond, positive to the east. */
  speed: number;
}

const SPACING = 32;

/** The more agents work, the more cars there are. */
export function carsFor(busy: number): number {
  return 1 + Math.min(7, 2 * busy);
}

/** Moves one lane's cars; one that catches up stays a car's length behind and never backs off. */
export function driveLane(cars: readonly LaneCar[], dt: number, spacing = SPACING): void {
  if (!cars.length) return;
  const dir = Math.sign(cars[0]!.speed);
  const order = [...cars].sort((a, b) => (b.x - a.x) * dir);
  order.forEach((car, i) => {
    const wanted = (car.x + car.speed * dt) * dir;
    const ahead = order[i - 1];
    const limit = ahead ? ahead.x * dir - spacing : wanted;
    car.x = Math.max(car.x * dir, Math.min(wanted, limit)) * dir;
  });
}

/** Where a car can enter a lane without touching those in it. */
export function clearStart(cars: readonly LaneCar[], entry: number, dir: number, spacing = SPACING): number {
  let x = entry;
  for (let pass = 0; pass <= cars.length; pass++) {
    const blocker = cars.find((car) => Math.abs(car.x - x) < spacing);
    if (!blocker) break;
    x = blocker.x - spacing * dir;
  }
  return x;
}
