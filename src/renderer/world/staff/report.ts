/*
 * Writes a snapshot of the staff whenever something in it has changed, together with all lines,
 * poses and carried things seen since the start. While the office isn't live it writes one fixed
 * value, and the lists are kept for when the staff return.
 */
import type { StaffActor } from "./actor";

const AWAY = { water: 1, staff: [] };

/** Tells tests and whoever looks at the page what the staff do, and what they have done so far. */
export class Report {
  private readonly said = new Set<string>();
  private readonly poses = new Set<string>();
  private readonly carried = new Set<string>();
  private last = "";

  publish(
    write: (key: string, value: unknown) => void,
    live: boolean,
    water: number,
    actors: readonly StaffActor[],
  ): void {
    // Rounded to hundredths so that slowly sinking water doesn't cause a write each time: 0.834
    // and 0.831 both give 0.83.
    const level = Math.round(water * 100) / 100;
    const stamp = live
      ? `${level}${actors.map(({ at, pose, said, carrying, labelShown }) => [at.x, at.y, pose, said, carrying, labelShown])}`
      : "away";
    // This comes before the lists are filled, which loses nothing: a new line, pose or load also
    // changes the stamp.
    if (stamp === this.last) return;
    this.last = stamp;
    if (!live) {
      write("staff", AWAY);
      return;
    }
    for (const { kind, said, pose, carrying } of actors) {
      if (said) this.said.add(`${kind}: ${said}`);
      this.poses.add(`${kind}: ${pose}`);
      if (!carrying) continue;
      this.poses.add(`carry: ${carrying}`);
      this.carried.add(carrying);
    }
    const staff = actors.map(({ kind, at, pose, said, carrying, labelShown }) => ({
      kind,
      x: at.x,
      y: at.y,
      pose,
      said,
      carrying,
      label: labelShown,
    }));
    write("staff", {
      seen: { said: [...this.said], poses: [...this.poses], carried: [...this.carried] },
      water: level,
      staff,
    });
  }
}
