import type { Goal, Step } from "./performer";

type Wait = Extract<Step, { kind: "wait" }>;

/** Chance and haste: what the planners of the staff draw from. */
export class Choice {
  constructor(
    private readonly random: () => number,
    private readonly speed: () => number,
  ) {}

  pick<T>(list: readonly T[]): T {
    return list[Math.min(list.length - 1, Math.floor(this.random() * list.length))]!;
  }

  /** All of them, the one picked first. */
  shuffled<T>(list: readonly T[]): T[] {
    const rest = [...list];
    return list.map(() => rest.splice(Math.floor(this.random() * rest.length), 1)[0]!);
  }

  /** The heavier, the likelier; never the last one again while there is another. */
  weighted<T extends string>(weights: readonly (readonly [T, number])[], last?: T): T | undefined {
    const open = weights.length > 1 ? weights.filter(([kind]) => kind !== last) : weights;
    let left = this.random() * open.reduce((sum, [, weight]) => sum + weight, 0);
    for (const [kind, weight] of open) {
      left -= weight;
      if (left < 0) return kind;
    }
    return open.at(-1)?.[0];
  }

  /** So many ms of the staff's time, which may run faster. */
  between([least, most]: readonly [number, number]): number {
    return Math.round((least + this.random() * (most - least)) / this.speed());
  }

  /** Stands there for so long, or between so and so long. */
  wait(ms: number | readonly [number, number], more: Omit<Wait, "kind" | "ms"> = {}): Step {
    return { kind: "wait", ms: this.between(typeof ms === "number" ? [ms, ms] : ms), ...more };
  }
}

export function walk(to: Goal | readonly Goal[]): Step {
  return { kind: "walk", to };
}
