import type { Container } from "pixi.js";
import { type AgentActivity, isResting } from "../../../shared/agents";
import type { Role } from "../../pixel/sprites";
import { type OfficeAgent, type PlaceWord, placeFor, roleOf } from "../../state/fold";
import { Character } from "../agent/character";
import type { Fleet, FleetEvent } from "../cars/fleet";
import { carDoorPoint } from "../cars/motion";
import type { Shouts } from "../cars/shouts";
import { OFFICE, type Spot, type Tile } from "../layout";
import { People } from "../life/people";
import { CAR_COLORS } from "../outside/car";
import type { Area } from "../paint";
import { type Lens, ownSize } from "../zoom";
import { hasPlace, isDesk, Seats } from "./seats";

/** How much faster than a walk a subagent moves between its car and its seat. */
const RUSH = 2.2;
/** The door as seen from the pavement: middle and feet. */
const FRONT_OF_DOOR = { x: 144, y: 286 };
/** Between those who come in a row. */
const ROW_PX = 15;

interface Deps {
  sorted: Container;
  overlays: Container;
  tags: Container;
  /** Above all names: what waits for the person. */
  urgent: Container;
  fleet: Fleet;
  shouts: Shouts;
  select: (agentId: string) => void;
  /** Whether frames are drawn, so that somebody would see a figure walk out. */
  drawing: () => boolean;
  calmMotion: () => boolean;
}

interface Newcomer {
  key: string;
  label: string;
  role: Role;
  agentId: string;
  place: PlaceWord;
  near?: Tile;
}

interface Call {
  activity: AgentActivity;
  intern?: boolean;
  detail?: string;
  mode?: string;
  reading?: boolean;
}

function carColor(key: string): number {
  let sum = 0;
  for (let i = 0; i < key.length; i++) sum += key.charCodeAt(i);
  return CAR_COLORS[sum % CAR_COLORS.length]!;
}

/** The office's people: a figure for every agent and subagent, each sent where its activity calls for. */
export class Crew {
  /** By agent id, or by agent id, "/" and subagent id. */
  readonly figures = new Map<string, Character>();
  readonly seats = new Seats();
  readonly people = new People(this.figures, this.seats, (key) => this.sendBack(key));
  /** Where each one's activity calls for. */
  private readonly places = new Map<string, PlaceWord>();
  private first = true;
  /** Whether somebody sees who comes and goes in this sync. */
  private watched = false;
  /** How many came in by the door in this sync. */
  private arriving = 0;
  /** Whether more work, or rest, than there are desks. */
  private crowded = false;

  constructor(private readonly deps: Deps) {}

  /** On another floor everybody is where they belong at once. */
  sync(agents: readonly OfficeAgent[], anotherFloor = false): void {
    const live = new Set<string>();
    this.watched = !anotherFloor && this.deps.drawing();
    this.arriving = 0;
    const here = agents.filter(({ state }) => placeFor(state.activity, false) !== "gone");
    const resting = here.filter(({ state }) => placeFor(state.activity, false) === "lounge").length;
    this.crowded = Math.max(resting, here.length - resting) > OFFICE.desks.length;
    for (const agent of here) this.syncAgent(agent, live);
    for (const [key, figure] of this.figures) {
      if (live.has(key)) continue;
      if (this.watched) {
        if (!figure.leaving) this.sendAway(key, figure);
        continue;
      }
      // Nobody would see it walk out, and it would still stand there when the office is shown again.
      this.deps.fleet.drop(key);
      this.seats.release(key);
      this.drop(key, figure);
    }
    this.makeRoom(agents);
    this.first = false;
  }

  /** Moves everyone; answers whether anybody is on the way. */
  update(dtMs: number, t: number, lens: Lens): boolean {
    let walking = false;
    // In a crowd names larger than the office would cover people and each other: only those that are looked for are.
    const plain = this.crowded ? { ...lens, tag: ownSize(lens.scale) } : lens;
    for (const [key, figure] of this.figures) {
      figure.update(dtMs, t, figure.selected || figure.activity === "permission" ? lens : plain);
      if (!figure.arrived) walking ||= !figure.waiting;
      else if (figure.leaving) {
        this.deps.fleet.leave(key);
        this.drop(key, figure);
      } else figure.walk.speedMul = 1;
    }
    return walking;
  }

  /** A parked car's door opens: its passenger steps out, if it still has business here. */
  onFleet({ type, key }: FleetEvent): void {
    if (type !== "door") return;
    const figure = this.figures.get(key);
    const pose = this.deps.fleet.visits.get(key)?.pose;
    if (!figure || figure.leaving || !pose) {
      this.deps.fleet.leave(key);
      return;
    }
    const { x, y } = carDoorPoint(pose.x, pose.y, pose.h);
    figure.walk.speedMul = RUSH;
    figure.appearAt(x, y, [FRONT_OF_DOOR]);
  }

  private syncAgent(agent: OfficeAgent, live: Set<string>): void {
    const { id, name, state, selected, reading } = agent;
    const place = placeFor(state.activity, false, state.mode, reading);
    live.add(id);
    const near = agent.cloneOf ? this.figures.get(agent.cloneOf)?.home : undefined;
    const figure = this.ensure({ key: id, label: name, role: "senior", agentId: id, place, near });
    figure.label = name;
    figure.role = roleOf(state);
    figure.selected = selected;
    figure.mode = state.mode;
    figure.contextPct = agent.contextPct;
    figure.subagents = state.interns.size;
    figure.reading = reading ? agent.readingName || "library" : undefined;
    this.route(figure, { ...state, reading });
    for (const [subagentId, intern] of state.interns) {
      const key = `${id}/${subagentId}`;
      live.add(key);
      const { type: label, activity, detail } = intern;
      const member = this.ensure({ key, label, role: "intern", agentId: id, place: "intern" });
      member.selected = selected;
      member.gathered = this.seats.retinue.get(key) ?? null;
      this.route(member, { activity, detail, intern: true });
    }
  }

  private homeFor({ key, role, agentId, near }: Newcomer): Spot {
    if (role !== "intern") return this.seats.claim(key, "desk", near);
    return this.seats.gather(agentId, this.figures.get(agentId)?.home, key) ?? this.seats.claim(key, "intern");
  }

  private ensure(newcomer: Newcomer): Character {
    const { key, label, role, agentId, place } = newcomer;
    const known = this.figures.get(key);
    if (known) {
      if (known.leaving) this.welcomeBack(known, newcomer);
      return known;
    }
    const home = this.homeFor(newcomer);
    // How somebody came while nobody looked isn't shown later.
    const isThere = this.first || !this.watched;
    const start = isThere ? this.spotFor(key, home, place) : OFFICE.door;
    const figure = new Character(key, label, role, home, start, OFFICE.map, () => this.deps.select(agentId));
    if (!isThere) {
      if (role === "intern" && !this.deps.calmMotion()) this.callCar(figure, agentId);
      if (!figure.waiting) this.enter(figure);
    }
    this.figures.set(key, figure);
    this.deps.sorted.addChild(figure.view);
    this.deps.tags.addChild(figure.tag.view);
    return figure;
  }

  /** The first stands in the door; the others, who would stand on one another there, come along the pavement. */
  private enter(figure: Character): void {
    const place = this.arriving++;
    if (place) figure.appearAt(FRONT_OF_DOOR.x - place * ROW_PX, FRONT_OF_DOOR.y + 6, [FRONT_OF_DOOR]);
  }

  private welcomeBack(figure: Character, newcomer: Newcomer): void {
    figure.leaving = false;
    figure.home = this.homeFor(newcomer);
    figure.walk.turnBack([FRONT_OF_DOOR]);
  }

  private callCar(figure: Character, agentId: string): void {
    const above = () => {
      const caller = this.figures.get(agentId);
      return caller ? { x: caller.x + 8, y: caller.y - 36 } : null;
    };
    if (above()) this.deps.shouts.say(`help:${agentId}`, "HELP!", 1200, above);
    figure.waiting = this.deps.fleet.arrive(figure.key, carColor(figure.key));
  }

  private route(figure: Character, { activity, detail, mode, intern = false, reading }: Call): void {
    figure.activity = activity;
    figure.detail = detail;
    const layer = activity === "permission" ? this.deps.urgent : this.deps.overlays;
    if (figure.overlay.parent !== layer) layer.addChild(figure.overlay);
    this.places.set(figure.key, placeFor(activity, intern, mode, reading));
    const plan = this.people.planOf(figure.key);
    if (!plan) this.sendBack(figure.key);
    else if (!plan.binding && !isResting(activity)) this.people.callBack(figure.key);
  }

  private sendBack(key: string): void {
    const figure = this.figures.get(key);
    if (figure && !figure.leaving) figure.goTo(this.spotFor(key, figure.home, this.places.get(key) ?? "desk"));
  }

  /** Moves one who works to another desk, unless something holds them back. */
  private reseat(figure: Character): void {
    if (!this.people.planOf(figure.key)) figure.goTo(figure.home);
  }

  private spotFor(key: string, home: Spot, place: PlaceWord): Spot {
    if (place !== "desk" && place !== "intern" && place !== "gone") return this.seats.claim(key, place);
    this.seats.goHome(key);
    return home;
  }

  /** With more agents than desks, one that works takes the desk of one that rests rather than stand about. */
  private makeRoom(agents: readonly OfficeAgent[]): void {
    const standing: Character[] = [];
    const resting: Character[] = [];
    for (const { id, state, reading } of agents) {
      const figure = this.figures.get(id);
      const place = placeFor(state.activity, false, state.mode, reading);
      if (!figure || place === "gone") continue;
      const desk = this.seats.moveUp(id);
      if (desk) {
        figure.home = desk;
        if (place === "desk") this.reseat(figure);
      }
      if (place === "desk" && !isDesk(figure.home)) standing.push(figure);
      // Its subagents would stay behind.
      if (place === "lounge" && !state.interns.size && hasPlace(figure.home)) resting.push(figure);
    }
    for (const figure of standing) {
      const desk = resting.findIndex(({ home }) => isDesk(home));
      // A place in the aisle is still better than none.
      if (desk < 0 && hasPlace(figure.home)) continue;
      const [owner] = resting.splice(Math.max(0, desk), 1);
      if (!owner) return;
      this.seats.trade(figure.key, owner.key);
      [figure.home, owner.home] = [owner.home, figure.home];
      this.reseat(figure);
    }
  }

  private sendAway(key: string, figure: Character): void {
    const { fleet } = this.deps;
    figure.leaving = true;
    figure.activity = "idle";
    figure.reading = undefined;
    figure.selected = false;
    this.people.callBack(key);
    this.seats.release(key);
    if (figure.waiting) {
      fleet.leave(key);
      this.drop(key, figure);
      return;
    }
    const car = fleet.visits.get(key);
    figure.goTo(OFFICE.door);
    if (!car) return;
    figure.walk.speedMul = RUSH;
    figure.walk.walkOutVia([FRONT_OF_DOOR, carDoorPoint(car.pose.x, car.pose.y, car.pose.h)]);
  }

  private drop(key: string, figure: Character): void {
    this.figures.delete(key);
    this.places.delete(key);
    this.people.callBack(key);
    figure.destroy();
  }

  /** Where names stand, as last drawn. */
  names(): Area[] {
    return [...this.figures.values()].flatMap(({ tag, tagDy, tagShownNow, waiting }) =>
      tagShownNow && !waiting ? { ...tag.box, y: tag.box.y + tagDy } : [],
    );
  }

  /** Those who have one of the eight desks, and stay. */
  seated(): Character[] {
    return [...this.figures.values()].filter(({ home, leaving }) => !leaving && isDesk(home));
  }
}
