/*
 * Shows the parcels' way from an agent's desk to the road. A delivery enters the ramp at this
 * part's own clock; each update moves that clock, asks the ramp where everything is and lays
 * pictures there. Parcels change from the indoor to the outdoor layer at the wall, and pictures
 * that are not needed are hidden and used again.
 */
import { Container } from "pixi.js";
import type { Parcel } from "../../../shared/events";
import { TILE } from "../layout";
import type { Moment, Office, Part } from "../life/part";
import { paintedCanvas, still } from "../surface";
import { cached, Picture } from "../textures";
import { chuteArea, drawChute, drawHatch, hatchArea, WRAPPED } from "./drawings";
import { GitRamp, type RampFrame } from "./gitRamp";
import { RiderView } from "./rider";

/** East of the entrance, where no car parks and no sign stands. */
const RAMP = {
  hatch: { x: 278, y: 266 },
  crate: { x: 268, y: 288 },
  wallY: 272,
  laneY: 307,
  left: -264,
  right: 744,
};

const LOOKED_AWAY_MS = 5_000;
const KINDS: readonly Parcel[] = ["commit", "push", "pr"];

const parcelTexture = (kind: Parcel) =>
  cached(`parcel/${kind}`, () => paintedCanvas({ x: 0, y: 0, ...WRAPPED[kind] }, WRAPPED[kind].draw));

/** What agents commit, push and propose leaves the office in parcels, with the git courier. */
export class Parcels implements Part {
  private readonly ramp = new GitRamp(RAMP);
  private readonly indoors = new Container();
  private readonly outdoors = new Container();
  private readonly riders = new Container();
  private clock = 0;
  private live = false;

  constructor(private readonly office: Office) {
    const { inside, road } = office.layers;
    inside.addChild(
      still(hatchArea(RAMP), (g) => drawHatch(g, RAMP)),
      this.indoors,
    );
    // Later children lie on top, so parcels show in front of the chute and of the scooter that
    // carries them.
    road.addChild(
      still(chuteArea(RAMP), (g) => drawChute(g, RAMP)),
      this.riders,
      this.outdoors,
    );
  }

  /** An agent's command has sent something off: it leaves from that agent's desk. */
  deliver(agentId: string, kind: Parcel): void {
    // A parcel is dropped, not kept for later, if the agent has no desk here or the office isn't
    // live or seen. Nothing is accepted before the first live update.
    const desk = this.office.people.figures.get(agentId)?.home;
    if (!desk || !this.live || !this.office.seen()) return;
    this.ramp.add(kind, { x: desk.x * TILE + 16, y: (desk.y - 1) * TILE - 6 }, this.clock);
  }

  /**
   * A parcel counts until its scooter is out of sight, and no scooter comes without one, so zero
   * means that the road is empty too.
   */
  get moves(): boolean {
    return this.ramp.size > 0;
  }

  update({ dt, wall, now, live }: Moment): void {
    this.live = live;
    // Nobody looked for a while: what was on its way has long left.
    if (wall > LOOKED_AWAY_MS) this.ramp.clear();
    // The clock stands still while the office isn't live, so parcels stop midway and go on from
    // there.
    if (live) this.clock += dt * this.office.speed();
    const shown = this.ramp.frame(this.clock);
    if (shown.parcels.length) this.office.hurry();
    this.draw(shown, now);
  }

  rest(): void {
    this.ramp.clear();
  }

  order(word: string): boolean {
    const kind = KINDS.find((each) => word === `gitcourier:${each}`);
    // Takes the first figure whose key has no slash. The result only says whether the word was
    // known, even if nothing could be sent.
    const sender = [...this.office.people.figures.keys()].find((key) => !key.includes("/"));
    if (kind && sender) this.deliver(sender, kind);
    return kind !== undefined;
  }

  private draw({ parcels, scooters }: RampFrame, now: number): void {
    // The hop ends at y 266 and the slide starts at 272, so a limit of 270 parts them.
    const isIndoors = ({ y }: { y: number }) => y < RAMP.wallY - 2;
    place(this.indoors, parcels.filter(isIndoors));
    place(
      this.outdoors,
      parcels.filter((parcel) => !isIndoors(parcel)),
    );
    while (this.riders.children.length < scooters.length) this.riders.addChild(new RiderView("git"));
    this.riders.children.forEach((view, i) => {
      const scooter = scooters[i];
      view.visible = scooter !== undefined;
      // The ramp's modes never include walking, so the rider's own place goes unused and the
      // scooter's will do.
      if (scooter) (view as RiderView).update({ ...scooter, onScooter: true, scooter, rider: scooter }, now);
    });
  }
}

/** One picture a parcel, kept for the next. */
function place(layer: Container, parcels: RampFrame["parcels"]): void {
  while (layer.children.length < parcels.length) layer.addChild(new Picture());
  layer.children.forEach((child, i) => {
    const parcel = parcels[i];
    child.visible = parcel !== undefined;
    if (!parcel) return;
    const { w, h } = WRAPPED[parcel.kind];
    (child as Picture).wear(parcelTexture(parcel.kind));
    // The ramp gives a parcel's middle. A push, 9 by 7, at 94,292 gets its corner at 90,289.
    child.position.set(Math.round(parcel.x - w / 2), Math.round(parcel.y - h / 2));
  });
}
