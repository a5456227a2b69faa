import type { Container } from "pixi.js";
import type { OfficeAgent } from "../../state/fold";
import type { Shouts } from "../cars/shouts";
import type { Lens } from "../zoom";
import type { People } from "./people";

/** Where a part draws, back to front: the light of the hour lies over the first four. */
export interface Layers {
  /** On the lawn behind the house. */
  yard: Container;
  /** On the pavement and the road, over the cars. */
  road: Container;
  /** With the furniture and the people, by `zIndex`: a figure's is `depthAt` its y. */
  sorted: Container;
  /** Over everything that stands in the office. */
  inside: Container;
  /** Over the light, and under all that floats over the agents. */
  air: Container;
}

/** What a part finds in the office. */
export interface Office {
  layers: Layers;
  /** Everyone who can be sent somewhere, and who stands where. */
  people: People;
  shouts: Shouts;
  /** How many times faster than real time everything waits (`qm.staffFast`). */
  speed: () => number;
  random: () => number;
  /** How large the office stands on the screen, and its words. */
  lens: () => Lens;
  /** Whether frames are drawn. What happens while nobody looks is never acted out later. */
  seen: () => boolean;
  /** Something moves fast: the next frames come as often as the display shows them. */
  hurry: () => void;
  /** For taps on it; the one that ends a drag isn't one. */
  onTap: (view: Container, act: () => void) => void;
  /** A data attribute of the office's element, written when its text changed. */
  publish: (key: string, value: unknown) => void;
  /** Asks for something that another part acts out, as "courier" or "pigeon". */
  order: (word: string) => void;
}

export interface Moment {
  /** Since the part's last frame, at most 200 ms while it moves: for what moves. */
  dt: number;
  /** The real time since then, at most two minutes: for what waits and plans. */
  wall: number;
  /** The page's clock. */
  now: number;
  /** The same for what moves on the spot, which takes few steps while the window has no focus. */
  pulse: number;
  /** Office life is on, somebody is here, and the system allows motion. */
  live: boolean;
  /** The office's time; noon while office life rests. */
  hour: number;
  minute: number;
  /** What befalls the whole office, and how dark a power cut makes it, from 0 to 1. */
  event: "" | "drill" | "cut";
  dark: number;
}

/** A piece of what goes on in the office beside the agents' work: `officeLife.ts` lists them in the order they run. */
export interface Part {
  /** Whether somebody walks or something flies: who only stands and breathes goes on in every third frame. */
  readonly moves: boolean;
  /** Once a frame, also while office life rests: what moves. */
  update(moment: Moment): void;
  /** About once a second, after that: what nobody sees at once, as plans and what tests are told. */
  seldom?(moment: Moment): void;
  /** Office life goes off: everything under way is put away at once. */
  rest?(): void;
  /** What the window knows of its agents has changed; their figures follow right after. */
  sync?(agents: readonly OfficeAgent[]): void;
  /**
   * An order: of another part, or typed into the page's storage as `qm.officeCall` for a demonstration. Answers whether
   * this part takes it. "pizza:" names the agent who gets it.
   */
  order?(word: string): boolean;
}
