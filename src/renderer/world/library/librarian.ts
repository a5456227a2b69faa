/*
 * Plays the librarian and draws the marks on the wall behind her. News about items and servers
 * becomes beats, which wait in Wishes; when the actor is free, update takes the next one and
 * stepsFor turns it into walks and pauses. A fetch takes a detour: the reader is remembered first,
 * and the beat is made once that agent is heading for a shelf. Apart from that, beats go through
 * want, which drops them while the office isn't seen.
 */
import { OFFICE, sameTile, type Tile } from "../layout";
import type { Moment, Office, Part } from "../life/part";
import { StaffActor } from "../staff/actor";
import type { Goal, Step } from "../staff/performer";
import { floorAt, marksOf, shelfSlot } from "./shelves";
import { type Marks, type Server, WallMarks } from "./wallMarks";
import { BEATS, type Beat, type BeatKind, Wishes } from "./wishes";

const READ = new Set(["fetched", "skill", "read"]);
/** A reader comes to the shelf at once, or not at all. */
const READER_MS = 4_000;
/**
 * How long summary goes on mentioning an item that was passed over: ten minutes.
 */
const SKIPPED_MS = 600_000;
/** When she has nothing to do she looks at the room, and one sees who she is. */
const LECTERN: Goal = { ...OFFICE.lectern, facing: "down" };

const wait = (ms: number, more: Partial<Extract<Step, { kind: "wait" }>> = {}): Step => ({ kind: "wait", ms, ...more });
const to = (place: Goal | readonly Goal[]): Step => ({ kind: "walk", to: place });
/**
 * Ends the beats that walk; its goal already turns her to the room. DONE does that for those
 * played on the spot.
 */
const BACK = [to(LECTERN), wait(600)];
const DONE = wait(100, { face: "down" });

/** Next to a reader, turned to them. */
function beside({ x, y }: Tile): Goal[] {
  // For a reader at 9,2 these are 10,2 and 8,2, then 11,2 and 7,2, each facing the reader.
  return [1, -1, 2, -2].map((dx) => ({ x: x + dx, y, facing: dx > 0 ? "left" : "right" }));
}

function stepsFor({ kind, at = LECTERN }: Beat): Step[] {
  // Same tile, but turned to the wall, whatever way the given place faces.
  const shelf: Goal = { ...at, facing: "up" };
  switch (kind) {
    case "fetch":
      return [
        to(beside(at)),
        wait(1200, { pose: "hold", prop: "book" }),
        wait(2600),
        wait(800, { pose: "hold", prop: "book" }),
        ...BACK,
      ];
    case "shelve":
      return [wait(500, { pose: "hold", prop: "book" }), to(shelf), wait(1000, { pose: "reach" }), ...BACK];
    case "dust":
      return [to(shelf), wait(1800, { pose: "wipe", prop: "cloth" }), ...BACK];
    case "ledger":
      return [wait(1800, { pose: "chin", face: "up" }), DONE];
    case "tap":
      return [wait(1400, { pose: "reach", face: "up" }), wait(400), DONE];
    case "shush":
      return [wait(2200, { pose: "point", face: "right", say: "Shh!" }), DONE];
  }
}

const isBeat = (word: string): word is BeatKind => BEATS.includes(word as BeatKind);

/** Keeps the office's shelves, which show the skills library, and the rack with the plugs of the MCP servers. */
export class Librarian implements Part {
  /** She was clicked. */
  onTap: () => void = () => {};
  private readonly actor: StaffActor;
  private readonly wall: WallMarks;
  private readonly wishes = new Wishes();
  private names: ReadonlyMap<string, string> = new Map();
  private marks: Marks = { glow: [], dusty: [], fresh: [] };
  private servers: readonly Server[] = [];
  /**
   * Items whose arrival was dealt with, so that a repeated stock doesn't shelve them again.
   */
  private readonly shelved = new Set<string>();
  private reader: { id: string; since: number } | null = null;
  private skipped: { name: string; since: number } | null = null;
  /**
   * Zero until the first round has been scheduled.
   */
  private dustAt = 0;

  constructor(private readonly office: Office) {
    this.wall = new WallMarks(office.layers.sorted);
    this.actor = new StaffActor(office, { key: "librarian", kind: "librarian", start: LECTERN });
    this.actor.setShown(true);
    this.actor.view.cursor = "pointer";
    this.actor.view.on("pointerover", () => this.tell());
    // Looks up onTap at the click, so a handler assigned after construction still works.
    office.onTap(this.actor.view, () => this.onTap());
  }

  /** An agent was given an item, read it, or passed it over. */
  used(agentId: string, how: string, itemId: string): void {
    const since = performance.now();
    // A skipped item is remembered even when nobody is looking, since summary tells it later; a
    // reader is noted only while the office is seen. A newer reader replaces the one before.
    if (how === "skipped") {
      this.skipped = { name: this.names.get(itemId) ?? itemId, since };
      this.want({ kind: "ledger" });
    } else if (READ.has(how) && this.office.seen()) this.reader = { id: agentId, since };
  }

  /** What the library holds, how often each item was used in 30 days, and what is new. */
  stock(items: readonly { id: string; name: string }[], used: ReadonlyMap<string, number>, fresh: readonly string[]) {
    this.names = new Map(items.map(({ id, name }) => [id, name]));
    this.marks = { ...marksOf([...this.names.keys()], used), fresh };
    for (const id of fresh) {
      if (this.shelved.has(id)) continue;
      // Marked before want, which may drop the beat: a book that arrived unseen isn't shelved
      // later.
      this.shelved.add(id);
      this.want({ kind: "shelve", at: floorAt(shelfSlot(id)) });
    }
  }

  connected(servers: readonly Server[]): void {
    // Taken from the old list, so it has to come before the assignment. A server that stays failed
    // causes no new tap, and several failing at once cause one.
    const failed = new Set(this.servers.flatMap(({ name, health }) => (health === "failed" ? name : [])));
    this.servers = servers;
    if (servers.some(({ name, health }) => health === "failed" && !failed.has(name))) this.want({ kind: "tap" });
  }

  get moves(): boolean {
    return this.actor.moves;
  }

  /**
   * Here now must run on the clock of performance.now, as it is compared with times taken from it.
   * While not live she starts nothing new and the pulse is 0, but actor and wall are still
   * updated.
   */
  update({ dt, now, pulse, live }: Moment): void {
    if (live) {
      this.meetReader(now);
      this.findDust(now);
      // Wishes isn't asked while she is busy.
      const beat = this.actor.free && this.wishes.next(now);
      if (beat) this.actor.give(stepsFor(beat));
    }
    this.actor.update(dt, live ? pulse : 0, live);
    this.wall.draw(this.marks, this.servers, live ? pulse : 0);
  }

  rest(): void {
    this.actor.cancel();
    this.actor.place(LECTERN);
  }

  order(word: string): boolean {
    // "lib:dust" plays the dusting; any other prefix or an unknown kind answers false. True means
    // the word was understood, even if want then drops the beat.
    const kind = word.startsWith("lib:") ? word.slice(4) : "";
    if (!isBeat(kind)) return false;
    // Without a real item, the kind's own name picks the shelf slot. For a fetch this is the
    // reader's place, and she stops beside it.
    const at = kind === "fetch" ? OFFICE.shelf[1]! : floorAt(shelfSlot(kind));
    this.want({ kind, at });
    return true;
  }

  /** What nobody sees isn't made up for later. */
  private want(beat: Beat): void {
    if (this.office.seen()) this.wishes.want(beat, performance.now());
  }

  private meetReader(now: number): void {
    const { reader } = this;
    if (!reader) return;
    const goal = this.office.people.figures.get(reader.id)?.walk.goal;
    const shelf = goal && OFFICE.shelf.find((spot) => sameTile(spot, goal));
    // Goes straight to Wishes, since used has already checked that the office is seen, and keeps
    // the time at which the reading began.
    if (shelf) this.wishes.want({ kind: "fetch", at: shelf }, reader.since);
    // Forgotten once met, or after the time limit; an agent without a figure or goal simply runs
    // into that limit.
    if (shelf || now - reader.since > READER_MS) this.reader = null;
  }

  /** Every few minutes a book that nobody reads. */
  private findDust(now: number): void {
    const { dusty } = this.marks;
    if (!dusty.length || now < this.dustAt) return;
    const { random, speed } = this.office;
    const id = dusty[Math.floor(random() * dusty.length)]!;
    // The first pass only sets the timer, so she doesn't dust right at the start.
    if (this.dustAt) this.want({ kind: "dust", at: floorAt(shelfSlot(id)) });
    // Six to ten minutes, divided by the speed: a random 0.5 at speed 2 gives 480,000 / 2 =
    // 240,000 ms.
    this.dustAt = now + (360_000 + random() * 240_000) / speed();
  }

  /** The library's state, over the label that says who she is. */
  private tell(): void {
    const { view } = this.actor;
    // The place is a function, so it can be read again as she moves.
    this.office.shouts.say("staff:librarian", this.summary(), 2600, () => ({ x: view.x + 8, y: view.y - 36 }));
  }

  private summary(): string {
    const failing = this.servers.filter(({ health }) => health === "failed").length;
    // One line for each fact, such as "12 in the library" and then "1 tool failing"; the later
    // lines appear only when they apply.
    const said = [`${this.names.size} in the library`];
    if (failing) said.push(`${failing} ${failing === 1 ? "tool" : "tools"} failing`);
    if (this.skipped && performance.now() - this.skipped.since < SKIPPED_MS)
      said.push(`skipped: ${this.skipped.name.slice(0, 24)}`);
    return said.join("\n");
  }
}
