/*
 * Decides what agents do between turns and hands it to those who carry it out: errands, the carrom
 * table, naps and applause. sync compares the agents' states with earlier ones and starts cheers
 * and stretches. update moves on what is under way and serves an order as soon as enough agents
 * are idle, while seldom plans new pastimes and publishes a report. All of it needs a live office;
 * rest calls everybody back. The parts share the people's plans, and somebody with a plan isn't
 * idle.
 */
import type { OfficeAgent } from "../../../state/fold";
import type { Staff } from "../../staff/staff";
import { BoyAtPlay } from "../carrom/boyAtPlay";
import { CarromTable } from "../carrom/table";
import type { Moment, Office, Part } from "../part";
import { ritualAt } from "../rituals";
import { agentsIn, isFree } from "./agents";
import { Applause } from "./applause";
import { Cheers } from "./cheers";
import { Errands } from "./errands";
import { Naps } from "./naps";
import { type Pastime, PastimePlanner } from "./planner";
import { Rests } from "./rests";

/** What can be asked for, with those who are idle; nothing while they are too few. */
const ORDERS: Readonly<Record<string, (idle: readonly string[]) => Pastime | null>> = {
  // With fewer than two idle, b is undefined and there is no game; the order then goes on waiting.
  game: ([a, b]) => (a && b ? { kind: "game", agents: [a, b] } : null),
  huddle: ([a, b]) => (a && b ? { kind: "huddle", agents: [a, b] } : null),
  "drink:water": ([agent]) => (agent ? { kind: "drink", agent, what: "water" } : null),
  "drink:coffee": ([agent]) => (agent ? { kind: "drink", agent, what: "coffee" } : null),
};

/** What agents do between turns: coffee, a talk at the whiteboard, a nap, and a cheer when something is done. */
export class IdleLife implements Part {
  private readonly planner: PastimePlanner;
  private readonly errands: Errands;
  private readonly naps: Naps;
  private readonly rests = new Rests();
  private readonly cheers = new Cheers();
  private readonly applause: Applause;
  /** Back from an errand one stays seated for a while. */
  private readonly seatedUntil = new Map<string, number>();
  readonly table: CarromTable;
  private readonly boy: BoyAtPlay;
  /**
   * Kept from the last update, because sync isn't told whether the office is live.
   */
  private live = false;
  /** Asked for, and waits until enough agents are idle. */
  private wanted = "";

  constructor(
    private readonly office: Office,
    private readonly staff: Staff,
    private readonly taskDone: (agentId: string) => void,
  ) {
    this.planner = new PastimePlanner(office.random, office.speed);
    this.errands = new Errands(
      office,
      (what) => staff.supplies.sip(what),
      (key) => this.sitDown(key),
    );
    // Rests are measured in office time, so each question to them takes clock() and not
    // performance.now().
    this.naps = new Naps(office, (key) => this.rests.sleepy(key, this.clock()));
    this.applause = new Applause(office);
    this.table = new CarromTable(
      office,
      (key) => (key === "boy" ? staff.player : undefined),
      (key) => (key === "boy" ? this.boy.played(performance.now()) : this.sitDown(key)),
    );
    this.boy = new BoyAtPlay(office, this.table, staff);
  }

  sync(agents: readonly OfficeAgent[]): void {
    const { people, seen } = this.office;
    // Two measures of time: cheers count real milliseconds, rests those of the office, which pass
    // faster at a higher speed.
    const [now, clock] = [performance.now(), this.clock()];
    // What ended while nobody looked isn't celebrated later.
    const shown = this.live && seen();
    // Rests and cheers observe each agent even if nothing is shown; otherwise something that ended
    // unseen would look like news at the next sync.
    for (const { id, state, tasksDone, taskOpen } of agents) {
      const { activity, cutOff } = state;
      const tired = this.rests.observe(id, activity, clock);
      const cheer = this.cheers.observe(id, { activity, cutOff, tasksDone, taskOpen }, now);
      const figure = people.figures.get(id);
      if (!shown || !figure || figure.leaving) continue;
      if (tired) this.naps.tire(id);
      // Who comes tired from a long turn stretches instead of a small cheer; a done task is
      // cheered all the same.
      if (!cheer || (cheer === "small" && tired)) continue;
      this.applause.cheer(figure, cheer === "big", now);
      if (cheer === "big") this.taskDone(id);
    }
    // Sleepers count as gone: their records are dropped, so waking up is a first sighting and
    // brings no cheer.
    const here = new Set(agents.flatMap(({ id, state }) => (state.activity === "asleep" ? [] : id)));
    this.rests.keep(here);
    this.cheers.keep(here);
    for (const key of this.seatedUntil.keys()) if (!here.has(key)) this.seatedUntil.delete(key);
  }

  get moves(): boolean {
    return this.boy.moves || this.applause.goesOn;
  }

  update(moment: Moment): void {
    this.live = moment.live;
    if (!moment.live) return;
    // During a drill an order stays in wanted and is served afterwards.
    if (moment.event !== "drill") this.serve();
    this.errands.update(moment);
    this.table.update(moment);
    this.boy.update(moment);
    this.applause.update(moment.dt, moment.now);
  }

  seldom(moment: Moment): void {
    if (!moment.live) return;
    // A function, so that the planner and the boy each get the list as it is when they ask. Those
    // just back are left out until their time is up.
    const free = () => this.idle().filter((key) => moment.now >= (this.seatedUntil.get(key) ?? 0));
    if (moment.event !== "drill") {
      this.plan(moment, free);
      this.boy.tempt(moment, free, this.away);
    }
    // Naps and the report go on during a drill; only new plans have to wait.
    this.naps.update(moment);
    this.report();
  }

  rest(): void {
    this.live = false;
    this.errands.callBack();
    this.table.end();
    this.boy.end();
    this.naps.end();
    this.applause.end();
  }

  /**
   * There is room for one order: a newer word replaces one that still waits. False means that the
   * word isn't known here.
   */
  order(word: string): boolean {
    if (word === "quiet") this.boy.leaveAlone();
    else if (word === "boyplay" || word in ORDERS) this.wanted = word;
    else return false;
    return true;
  }

  /** Those who have nothing to do, whether or not they have just been away. */
  idle(): string[] {
    const { people } = this.office;
    return agentsIn(people).flatMap((figure) => (isFree(figure, people) ? figure.key : []));
  }

  sitDown(key: string): void {
    const { random, speed } = this.office;
    // One to three office minutes: with a draw of 0.5 at speed 10 it is 120,000 / 10, so 12
    // seconds.
    this.seatedUntil.set(key, performance.now() + (60_000 + random() * 120_000) / speed());
  }

  /** How many agents are away from their seats. */
  private get away(): number {
    // Both kinds of absence count together, as the planner and the boy go by how many seats are
    // empty.
    return this.errands.size + this.table.agents;
  }

  private plan({ wall, hour, minute }: Moment, free: () => readonly string[]): void {
    const { water, coffee } = this.staff.supplies;
    const pastime = this.planner.next(wall, free, {
      ritual: ritualAt(hour, minute),
      game: this.table.game !== null,
      huddle: this.errands.talking,
      away: this.away,
      water,
      coffee,
    });
    if (pastime) this.begin(pastime);
  }

  private begin(pastime: Pastime): void {
    if (pastime.kind === "drink") this.errands.drink(pastime.agent, pastime.what);
    else if (pastime.kind === "eat") this.errands.eat(pastime.agent);
    else if (pastime.kind === "huddle") this.errands.huddle(pastime.agents);
    else this.table.start(pastime.agents);
  }

  /**
   * Tried at each update until it succeeds. The wish is cleared only when there are agents for it,
   * so too few idle ones just mean another try.
   */
  private serve(): void {
    if (!this.wanted) return;
    const idle = this.idle();
    if (this.wanted === "boyplay" && idle.length) {
      this.wanted = "";
      // A game under way gives way to the boy's.
      this.table.end();
      this.boy.join(idle);
    }
    const pastime = ORDERS[this.wanted]?.(idle);
    // Also the way out for "boyplay" with nobody idle: it has no entry in ORDERS, so the wish
    // stays.
    if (!pastime) return;
    // An ordered game replaces the one being played; planned ones don't come through here.
    if (pastime.kind === "game") this.table.end();
    this.wanted = "";
    this.begin(pastime);
  }

  private report(): void {
    const { game } = this.table;
    const { people } = this.office;
    const here = agentsIn(people);
    this.office.publish("life", {
      errands: here.flatMap(({ key, arrived }) => {
        // Any plan with a kind is told, whoever made it. The one that holds a cheering agent has
        // none and so isn't listed as an errand.
        const kind = people.planOf(key)?.kind;
        return kind ? { agent: key, kind, what: this.errands.drinkOf(key), phase: arrived ? "do" : "go" } : [];
      }),
      game: game && {
        players: game.players,
        started: game.started,
        strikes: game.carrom.strikes,
        scores: game.carrom.scores,
        over: game.carrom.over,
      },
      cheers: this.applause.count,
      doing: here.flatMap(({ key, doing }) => (doing === "nap" || doing === "stretch" ? { agent: key, doing } : [])),
      boy: this.boy.report(),
      coffee: Math.round(this.staff.supplies.coffee * 100) / 100,
    });
  }

  /**
   * Office time in milliseconds: 30,000 real ones at speed 10 are 300,000, or five minutes.
   */
  private clock(): number {
    return performance.now() * this.office.speed();
  }
}
