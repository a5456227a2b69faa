/*
 * Keeps each agent in at most one of two states, stretching or napping, and moves it on with every
 * `update`. `tire` only marks an agent; the stretch starts once that agent rests and is free. A
 * nap starts by chance when the callback calls the agent sleepy, and ends by time or disturbance.
 * The maps hold the times and the figure's `doing` shows the state, so both have to change
 * together.
 */
import { isResting } from "../../../../shared/agents";
import type { Character } from "../../agent/character";
import type { Doing } from "../../agent/gestures";
import type { Moment, Office } from "../part";
import { agentsIn, isFree, sayAbove, setDoing } from "./agents";

const STRETCH_MS = 5_000;
const SNORE_MS = 4_500;
/** They snore in turn, or ten sleepers would be louder than everybody at work. */
const APART_MS = 3_000;
/** Somebody sleepy falls asleep within about this time. */
const DOZE_OFF_MS = 20_000;
const AWAKE_MS = 30_000;

interface Nap {
  until: number;
  snore: number;
}

/** Who has had nothing to do for long dozes off, and who comes from a long turn stretches. */
export class Naps {
  private readonly naps = new Map<string, Nap>();
  private readonly awakeUntil = new Map<string, number>();
  private readonly stretching = new Map<string, number>();
  private quietUntil = 0;
  private readonly tired = new Set<string>();

  constructor(
    private readonly office: Office,
    private readonly sleepy: (key: string) => boolean,
  ) {}

  /** Has a stretch coming once it sits. */
  tire(key: string): void {
    this.tired.add(key);
  }

  update({ wall, now }: Moment): void {
    const { people } = this.office;
    for (const figure of agentsIn(people)) {
      const { key } = figure;
      // What is under way comes first, even for an agent that has got work: `stretch` and `nap`
      // are what notices the work and clears the gesture.
      if (this.stretching.has(key)) this.stretch(figure, now);
      else if (this.naps.has(key)) this.nap(figure, now);
      // Back at work before it could stretch.
      else if (!isResting(figure.activity)) this.tired.delete(key);
      else if (!isFree(figure, people)) continue;
      else if (this.tired.delete(key)) {
        this.stretching.set(key, now + STRETCH_MS);
        setDoing(figure, "stretch", now);
        sayAbove(this.office, key, "stretch", "Yaaawn...", 3600);
      } else this.dozeOff(figure, wall, now);
    }
    // Without this, agents who left would stay in here for good. A Map or Set may lose entries
    // during such a loop.
    for (const kept of [this.naps, this.awakeUntil, this.stretching, this.tired])
      for (const key of kept.keys()) if (!people.figures.has(key)) kept.delete(key);
  }

  /** Still at it, and nobody wants anything of them. */
  private undisturbed(figure: Character, doing: Doing): boolean {
    const busy = !isResting(figure.activity) || this.office.people.planOf(figure.key);
    return figure.doing === doing && figure.arrived && !busy;
  }

  private stretch(figure: Character, now: number): void {
    if (this.undisturbed(figure, "stretch") && now < this.stretching.get(figure.key)!) return;
    this.stretching.delete(figure.key);
    // A gesture that somebody else has set meanwhile must stay.
    if (figure.doing === "stretch") setDoing(figure, "");
  }

  private nap(figure: Character, now: number): void {
    const { key } = figure;
    const nap = this.naps.get(key)!;
    if (!this.undisturbed(figure, "nap") || now >= nap.until) {
      this.naps.delete(key);
      // Also after a disturbed nap, so nobody drops off again at once.
      this.awakeUntil.set(key, now + AWAKE_MS / this.office.speed());
      if (figure.doing === "nap") setDoing(figure, "");
    } else if (now >= nap.snore && now >= this.quietUntil) {
      nap.snore = now + SNORE_MS / this.office.speed();
      // One gap for all sleepers: if one snores at 0, another who is due at 1000 waits until 3000.
      this.quietUntil = now + APART_MS;
      sayAbove(this.office, key, "nap", "Zzz...", 1800);
    }
  }

  private dozeOff(figure: Character, wall: number, now: number): void {
    const { speed, random } = this.office;
    const { key } = figure;
    if (!this.sleepy(key) || now < (this.awakeUntil.get(key) ?? 0)) return;
    // The chance grows with the time passed, so the frame rate hardly matters: 1000 ms at speed 1
    // give 0.05, or twenty such steps on average.
    if (random() >= (wall * speed()) / DOZE_OFF_MS) return;
    this.naps.set(key, { until: now + (40_000 + random() * 30_000) / speed(), snore: now + 1500 / speed() });
    setDoing(figure, "nap", now);
  }

  /** Wakes everybody. */
  end(): void {
    for (const figure of agentsIn(this.office.people))
      if (figure.doing === "nap" || figure.doing === "stretch") setDoing(figure, "");
    // `tired` stays, so a stretch still owed comes later.
    this.naps.clear();
    this.stretching.clear();
  }
}
