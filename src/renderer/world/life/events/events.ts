/*
 * Decides when something befalls the office and runs the two events that last, drill and power
 * cut. update draws from the schedules and passes what is due to the office as an order; order
 * takes up "drill" and "cut" and declines other words. Each update then moves the running event
 * on.
 */
import { OFFICE, TILE } from "../../layout";
import type { Moment, Office, Part } from "../part";
import { Drill } from "./drill";
import { Deliveries, Rare, type RareEvent } from "./schedules";

const CUT = { lasts: 12_000, falls: 600, returns: 800 };

/** What befalls the office now and then: a fire drill, a power cut, a pigeon, a courier. */
export class Events implements Part {
  /** How dark a power cut makes it, from 0 to 1. */
  dark = 0;
  private cutAt: number | null = null;
  /**
   * Kept from the last live update, as taskDone is told no hour.
   */
  private hour = 12;
  private readonly drill: Drill;
  private readonly rare: Rare;
  private readonly deliveries: Deliveries;

  constructor(private readonly office: Office) {
    this.drill = new Drill(office);
    this.rare = new Rare(office.random, office.speed);
    this.deliveries = new Deliveries(office.random, office.speed);
  }

  get event(): Moment["event"] {
    return this.drill.on ? "drill" : this.cutAt === null ? "" : "cut";
  }

  get moves(): boolean {
    return this.event !== "";
  }

  update({ wall, now, live, hour }: Moment): void {
    if (!live) return;
    this.hour = hour;
    // No rare event is drawn while one is on, but a courier may still come.
    const rare = this.event ? null : this.rare.next(wall);
    if (rare) this.office.order(rare);
    if (this.deliveries.courierDue(wall)) this.office.order("courier");
    this.drill.update(now);
    this.dim(now);
  }

  order(word: string): boolean {
    if (word !== "drill" && word !== "cut") return false;
    // dim subtracts this from the Moment's now, so both must come from the same clock.
    this.begin(word, performance.now());
    return true;
  }

  /** Who finishes something late gets a pizza. */
  taskDone(agentId: string): void {
    if (this.deliveries.pizzaFor(this.hour)) this.office.order(`pizza:${agentId}`);
  }

  rest(): void {
    // Ends both events silently, without "All clear" or "Lights are back".
    this.drill.end();
    this.cutAt = null;
    this.dark = 0;
  }

  private begin(event: Exclude<RareEvent, "pigeon">, now: number): void {
    this.rare.begun();
    if (event === "drill") this.drill.start(now);
    else {
      this.cutAt = now;
      this.announce("Power cut!", 2400);
    }
  }

  private dim(now: number): void {
    if (this.cutAt === null) return;
    const speed = this.office.speed();
    const [age, lasts] = [now - this.cutAt, CUT.lasts / speed];
    // The smallest of the three wins: at speed 1 it is 0.5 after 300 ms, 1 in the middle, and 0.5
    // again at 11,600, with 400 of the last 800 ms left.
    this.dark = Math.max(0, Math.min(1, age / (CUT.falls / speed), (lasts - age) / (CUT.returns / speed)));
    if (age <= lasts) return;
    this.cutAt = null;
    this.dark = 0;
    this.announce("Lights are back", 2000);
  }

  private announce(text: string, ms: number): void {
    this.office.shouts.say("cut", text, ms, () => ({ x: (OFFICE.map.w * TILE) / 2, y: 64 }));
  }
}
