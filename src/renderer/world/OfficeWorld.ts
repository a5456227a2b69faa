/*
 * Builds the office scene and drives it frame by frame. `sync` takes in what is known of the
 * agents and passes it on or stores it; the pacer then calls `frame`, which moves figures and
 * cars, settles desks, mail and names, and renders. The camera reports its placement to `moveTo`,
 * and `placed` is what converts between office pixels and the stage's pixels in both directions.
 * What the page lays over the canvas gets its positions through `publish`. An instance comes from
 * the asynchronous `create` and ends with `destroy`.
 */
import { WORKING } from "../../shared/agents";
import type { OfficeAgent } from "../state/fold";
import { isDrawnInSoftware } from "../ui/device";
import { Ambience } from "./ambience/ambience";
import { anchors } from "./anchors";
import { Camera, type Placed } from "./camera";
import { type OfficeCanvas, officeCanvas } from "./canvas";
import { Fleet } from "./cars/fleet";
import { Shouts } from "./cars/shouts";
import { VisitorsView } from "./cars/visitors";
import { bindControls } from "./controls";
import { Crew } from "./crew/crew";
import { DeskItems } from "./crew/deskItems";
import { Mail } from "./crew/mail";
import { untangle } from "./crew/untangle";
import { WallNotes } from "./crew/wallNotes";
import type { Ambient } from "./furniture/ambient";
import { drawFurniture } from "./furniture/furniture";
import type { Screen } from "./furniture/screen";
import { Latest } from "./latest";
import { OFFICE, seatKey } from "./layout";
import { LifeRun } from "./life/lifeRun";
import { officeLife } from "./life/officeLife";
import type { Office, Part } from "./life/part";
import { Signs } from "./outside/signboards";
import type { Identity } from "./outside/signs";
import { Street } from "./outside/street";
import { elapsedSince, Pacer } from "./pacer";
import type { Area } from "./paint";
import { PLANT } from "./plant/plant";
import { Pulse, SELDOM_MS } from "./pulse";
import { gatheredIn, visitsOf } from "./report";
import { Scene } from "./scene";
import { motionSetting, staffSpeed } from "./switches";
import { type Lens, lensFor } from "./zoom";

/**
 * Both come from whoever creates the office. `handbook` passes through the check for dragging
 * first, and `forgotten` is called at most once per office.
 */
export interface OfficeHandlers {
  /** The book on an agent's desk was opened. */
  handbook: (agentId: string) => void;
  /** The graphics card was reset and forgot what stays still in the office: it has to be made anew. */
  forgotten: () => void;
}

const LOT = { doorX: 144, laneY: 312, slotY: 290, left: -264, right: 744 };
const COFFEE_SPOUT = { x: 407, y: 227 };
/**
 * The longest step that figures and cars take in one frame. After a pause of two seconds they move
 * on by 100 ms instead of leaping.
 */
const FRAME_MS = 100;
/** The street moves on by so much at once while the window has no focus. */
const LONGEST_BEAT_MS = 500;
/** So seldom those are seen to meanwhile who merely go about. */
const STROLL_MS = 350;

/** The office scene on its element: who is in it, what they do, and the view of it. */
export class OfficeWorld {
  private readonly scene = new Scene();
  private readonly fleet = new Fleet(LOT);
  private readonly shouts = new Shouts();
  /**
   * Field initialisers run from top to bottom, so `fleet` and `shouts` have to stand above this.
   * `crew` is set later, in the constructor; the function around it puts off reading it until the
   * visitors ask.
   */
  private readonly visitors = new VisitorsView(this.fleet, this.shouts, () => ({
    names: this.crew.names(),
    view: this.view(),
  }));
  private readonly street = new Street(OFFICE.map);
  private readonly signs = new Signs(OFFICE.map);
  private readonly ambience: Ambience;
  /**
   * A function, asked again in each drawn frame, so a changed setting takes effect while the
   * office runs.
   */
  private readonly calmMotion = motionSetting();
  /** What goes on beside the agents' work. */
  readonly life: ReturnType<typeof officeLife>;
  /**
   * Those that `sync` tells of the agents and `lifeRun` runs: the ambience first, then what
   * `officeLife` made.
   */
  private readonly parts: readonly Part[];
  private readonly lifeRun: LifeRun;
  private readonly crew: Crew;
  private readonly items: DeskItems;
  private readonly mail: Mail;
  private readonly notes: WallNotes;
  private readonly screens: Map<string, Screen>;
  private readonly ambient: Ambient;
  private readonly camera: Camera;
  private readonly controls: ReturnType<typeof bindControls>;
  private readonly pacer: Pacer;
  private readonly pulse = new Pulse();
  private readonly publish: ReturnType<typeof anchors>;
  /**
   * Stored by `sync` for the next `layOut`, which needs the figures in their new places first.
   */
  private files: ReadonlyMap<string, number> = new Map();
  /**
   * Holds just the agents with something in their inbox; an absent id means none.
   */
  private queued: ReadonlyMap<string, number> = new Map();
  /**
   * Where the office's origin lies and how large it is drawn, in canvas pixels at a grain of 1.
   * `moveTo` alone changes it.
   */
  private placed: Placed = { scale: 1, x: 0, y: 0 };
  /**
   * How many of those pixels one pixel of the canvas stands for at the present scale. The scene's
   * root is scaled and placed in units of it.
   */
  private grain = 1;
  private lens: Lens = { scale: 1, tag: 1 };
  private lifeWanted = true;
  /**
   * When the last drawn frame was; null before the first.
   */
  private last: number | null = null;
  /**
   * Whose books lie out and who is gathered, as text, so that `layOut` publishes again only after
   * a change.
   */
  private gathered = "";
  /**
   * Cleared by `sync`, set by `layOut`: the desks are redone once per change, not once per frame.
   */
  private laidOut = false;
  /** Who works in another window misses nothing of an office where no agent moves: until then no frame is drawn there. */
  private restsUntil = 0;
  /**
   * Whether the previous frame had movement. It earns one more prompt frame after everything has
   * stopped.
   */
  private stirred = false;
  private readonly untangled = new Latest();

  /** Draws the office into an element; a click on a figure selects its agent. */
  static async create(
    host: HTMLElement,
    select: (agentId: string) => void,
    handlers: OfficeHandlers,
  ): Promise<OfficeWorld> {
    // The canvas may report a new size while it is still being made. Until the office exists, `?.`
    // lets such a call do nothing.
    let world: OfficeWorld | null = null;
    const canvas = await officeCanvas(host, () => world?.resized());
    world = new OfficeWorld(host, canvas, select, handlers);
    // Listened for once, since the office is meant to be replaced after that.
    canvas.element.addEventListener("webglcontextrestored", handlers.forgotten, { once: true });
    return world;
  }

  /**
   * The order counts. `items`, `mail` and `notes` are built on the crew, the parts need the
   * finished `office` object, and `moveTo` reads the scene, the crew and the items, so the camera
   * comes after them. What is needed earlier than it exists is reached through a function.
   */
  private constructor(
    host: HTMLElement,
    private readonly canvas: OfficeCanvas,
    select: (agentId: string) => void,
    handlers: OfficeHandlers,
  ) {
    this.publish = anchors(host);
    // Wraps a click so that letting go of a dragged view over a figure doesn't select it.
    // `controls` is bound further down and is read at the click.
    const unlessDragged = (act: (agentId: string) => void) => (agentId: string) => {
      if (!this.controls.state.dragged) act(agentId);
    };
    // Made before the crew and the parts, which ask it whether anything is drawn. It doesn't run
    // yet; `pace` at the end starts it.
    this.pacer = new Pacer(
      (now) => this.frame(now),
      (cap) => this.publish("fpscap", cap),
      isDrawnInSoftware(),
    );
    const { layers, floating: overlays, tags, urgent } = this.scene;
    const { sorted } = layers;
    this.crew = new Crew({
      sorted,
      overlays,
      tags,
      urgent,
      fleet: this.fleet,
      shouts: this.shouts,
      select: unlessDragged(select),
      // A function rather than a value, because the answer changes as the office is hidden and
      // shown.
      drawing: () => this.pacer.drawing,
      calmMotion: this.calmMotion,
    });
    this.items = new DeskItems(this.crew, sorted, unlessDragged(handlers.handbook));
    this.mail = new Mail(this.crew.figures);
    this.notes = new WallNotes(this.crew.seats);
    const furnished = drawFurniture(OFFICE.furniture, OFFICE.decor, sorted, COFFEE_SPOUT);
    this.screens = furnished.screens;
    this.ambient = furnished.ambient;
    sorted.addChild(this.notes.board, this.notes.books);
    // What the parts get to know of the office, instead of the office itself. `lens` and `seen`
    // are functions so that they give the present value and not that of the construction.
    const office: Office = {
      layers,
      people: this.crew.people,
      shouts: this.shouts,
      speed: staffSpeed,
      random: Math.random,
      lens: () => this.lens,
      seen: () => this.pacer.drawing,
      // Wakes both clocks: the pacer for the drawing and `lifeRun` for what goes on in the office.
      hurry: () => {
        this.pacer.active();
        this.lifeRun.hurry();
      },
      // The same rule as for the figures: the end of a drag isn't a tap.
      onTap: (view, act) =>
        view.on("pointertap", () => {
          if (!this.controls.state.dragged) act();
        }),
      publish: this.publish,
      // `lifeRun` is made from parts that themselves need this object; the function breaks the
      // circle.
      order: (word) => this.lifeRun.order(word),
    };
    this.ambience = new Ambience(office);
    const { street, signs, visitors, ambience, mail } = this;
    this.scene.compose({ street, signs, visitors, ambience, mail });
    this.life = officeLife(office);
    this.parts = [this.ambience, ...Object.values(this.life)];
    this.lifeRun = new LifeRun(this.parts, this.life.events);
    this.camera = new Camera(canvas.stage, (placed) => this.moveTo(placed));
    this.controls = bindControls(canvas.element, {
      touched: () => this.pacer.active(),
      zoomBy: (dir) => this.zoomBy(dir),
      // The pointer moves in the page's pixels, the camera in the canvas's: at a ratio of 2, a
      // drag of 10 moves the view by 20.
      drag: (dx, dy) => this.camera.drag(dx * canvas.stage().ratio, dy * canvas.stage().ratio),
    });
    // Placed before the pacer starts, so that the first frame doesn't draw with the initial
    // placement.
    this.camera.layout();
    this.pacer.pace();
  }

  /** Places and dresses the figures after what the window knows of its agents. */
  sync(agents: readonly OfficeAgent[], anotherFloor = false): void {
    // Counts agents by their own activity; their subagents don't make the street busier.
    this.street.setBusy(agents.filter(({ state }) => WORKING.has(state.activity)).length);
    // An agent counts once, however much runs for it: one with three running subagents adds 1, not
    // 3.
    this.ambient.busy(
      agents.filter(({ state }) => [state, ...state.interns.values()].some(({ activity }) => activity === "running"))
        .length,
    );
    // `sync` is optional for a part.
    for (const part of this.parts) part.sync?.(agents);
    this.crew.sync(agents, anotherFloor);
    this.files = new Map(agents.map(({ id, state }) => [id, state.files]));
    // An inbox of 0 yields no entry, one of 2 yields the pair of id and 2.
    this.queued = new Map(agents.flatMap(({ id, inbox }) => (inbox ? [[id, inbox]] : [])));
    // The desks wait for the next frame, in which `crew.update` comes before `layOut`.
    this.laidOut = false;
    // Lifts the rest of an unfocused window, so that the change shows with the next frame.
    this.restsUntil = 0;
    this.notes.draw(agents);
    // `score` returns the rows it worked out, and the page gets these same rows.
    const rows = this.signs.score(agents.map(({ name, linesChanged }) => ({ name, lines: linesChanged })));
    this.publish("scoreboard", rows);
  }

  zoomBy(dir: number): void {
    this.camera.zoomBy(dir);
  }

  fitOffice(): void {
    this.camera.fitOffice();
  }

  resetView(): void {
    this.camera.resetView();
  }

  /** The view is fitted above what covers the stage's bottom. */
  setInset(px: number): void {
    this.camera.setInset(px);
  }

  /** While it is not shown nothing is drawn, and the scene waits. */
  setShown(on: boolean): void {
    // Otherwise a rest from before could swallow the first frames after the office is shown again.
    this.restsUntil = 0;
    this.pacer.show(on);
  }

  /** Whether it is drawn: it is neither hidden nor covered, and the window shows. */
  get seen(): boolean {
    return this.pacer.drawing;
  }

  setOfficeLife(on: boolean): void {
    // Just remembered: `frame` weighs it together with calm motion and an empty office.
    this.lifeWanted = on;
  }

  /** The billboard names the project; null takes it down. */
  setWorkspace(name: string | null, identity?: Identity): void {
    this.signs.name(name, identity);
  }

  sendMail(fromKey: string, toKey: string): void {
    this.mail.send(fromKey, toKey);
  }

  sendMailToDoor(fromKey: string): void {
    this.mail.sendToDoor(fromKey);
  }

  /** The middle of an agent's figure in the stage's pixels. */
  screenPosOf(agentId: string): { x: number; y: number } | null {
    // Null for an unknown agent, for one on the way out, and for a subagent, whose key contains a
    // slash.
    const figure = this.crew.figures.get(agentId);
    if (!figure || figure.leaving || agentId.includes("/")) return null;
    const { x, y, w, h } = figure.bounds;
    return this.onStage(x + w / 2, y + h / 2);
  }

  /** The agent whose figure holds a point of the stage. */
  agentAt(x: number, y: number): string | null {
    // Undoes `onStage`. With a ratio of 2, an offset of 100 and a scale of 4, the stage's x of 150
    // becomes (300 - 100) / 4 = 50 in the office.
    const { ratio } = this.canvas.stage();
    const [ox, oy] = [(x * ratio - this.placed.x) / this.placed.scale, (y * ratio - this.placed.y) / this.placed.scale];
    // Where figures overlap, the first in the crew's order wins, not the one drawn in front.
    for (const { key, bounds, leaving } of this.crew.figures.values()) {
      if (leaving || key.includes("/")) continue;
      // Left and top edges belong to the figure, right and bottom edges don't, so two that touch
      // don't both claim a point.
      if (ox >= bounds.x && ox < bounds.x + bounds.w && oy >= bounds.y && oy < bounds.y + bounds.h) return key;
    }
    return null;
  }

  /**
   * The pacer stops first, or a frame could still draw what is being torn down. The canvas goes
   * last, after the scene that was drawn on it.
   */
  destroy(): void {
    this.pacer.stop();
    this.controls.unbind();
    this.visitors.destroy();
    this.scene.root.destroy({ children: true });
    this.canvas.destroy();
  }

  /**
   * From office pixels to the page's. With an offset of 100, a scale of 4 and a ratio of 2, an x
   * of 50 becomes (100 + 200) / 2 = 150.
   */
  private onStage(x: number, y: number): { x: number; y: number } {
    const { ratio } = this.canvas.stage();
    const { scale, x: left, y: top } = this.placed;
    return { x: (left + x * scale) / ratio, y: (top + y * scale) / ratio };
  }

  /** The part of the office that can be seen. */
  private view(): Area {
    // The stage's corners carried back into the office: with x at -200, a scale of 4 and a width
    // of 800, it begins at 50 and is 200 wide.
    const { w, h } = this.canvas.stage();
    const { scale, x, y } = this.placed;
    return { x: -x / scale, y: -y / scale, w: w / scale, h: h / scale };
  }

  /**
   * Rounds the camera's placement to whole pixels of the canvas and stores the rounded one, so
   * that clicks and overlays match what is drawn. At a grain of 2, an x of 101 puts the root at 51
   * and `placed.x` at 102.
   */
  private moveTo({ scale, x, y }: Placed): void {
    const before = this.grain;
    const grain = this.canvas.grainFor(scale);
    this.grain = grain;
    const [left, top] = [Math.round(x / grain), Math.round(y / grain)];
    this.placed = { scale, x: left * grain, y: top * grain };
    // A moved view has to show at once, even in a window without focus.
    this.restsUntil = 0;
    this.scene.root.scale.set(scale / grain);
    this.scene.root.position.set(left, top);
    this.publishView();
    // A new grain can't wait for the next frame, as the canvas would stay empty until then.
    if (grain !== before) this.redraw();
  }

  /** A canvas that got another size is empty until it is drawn. */
  private redraw(): void {
    // While the office is hidden there is nothing to fill; the first frame afterwards draws it.
    if (this.pacer.drawing) this.canvas.render(this.scene.root, performance.now());
  }

  /**
   * The camera first: the redraw needs the placement that fits the new size.
   */
  private resized(): void {
    this.camera.layout();
    this.redraw();
  }

  /**
   * Later steps build on earlier ones. Figures and cars move first, then the street makes way for
   * the cars, the desks follow the figures, and names are untangled at the places just reached.
   * Rendering comes after all of it.
   */
  private frame(now: number): void {
    // Skips frames of an unfocused window during its rest, unless mail is in the air. `last` stays
    // as it was, so the next drawn frame measures the full time since the last one.
    if (!this.pacer.focused && !this.mail.flying && now < this.restsUntil) return;
    const wall = elapsedSince(now, this.last);
    // Figures, cars and visitors take the capped step; shouts and office life get the whole time
    // that has passed.
    const dt = Math.min(FRAME_MS, wall);
    this.last = now;
    // In the canvas's own pixels, on which letters have to stand.
    this.lens = lensFor(this.placed.scale / this.grain, this.canvas.stage().ratio / this.grain);
    const { pulse } = this;
    pulse.frame(Math.min(LONGEST_BEAT_MS, wall), now, this.pacer.focused);
    let moving = this.crew.update(dt, pulse.now, this.lens);
    // What happened to the cars in this step goes to the crew, whose subagents wait for their
    // cars.
    for (const event of this.fleet.update(dt)) this.crew.onFleet(event);
    moving ||= this.fleet.busy() || this.mail.flying;
    // Keeps the pacer awake for as long as something is under way.
    if (moving) this.pacer.active(now);
    const calm = this.calmMotion();
    this.visitors.calm = calm;
    // Nothing goes on in an empty office or under calm motion, whatever `setOfficeLife` said.
    // `lifeRun` is still called then and told so.
    const live = this.lifeWanted && this.crew.figures.size > 0 && !calm;
    this.lifeRun.frame({ wall, now, pulse: pulse.now }, live);
    this.shouts.update(wall);
    this.visitors.update(dt);
    this.street.makeWay(this.fleet.wayRanges());
    this.publishVisits();
    this.layOut();
    this.mail.update(now, this.queued);
    untangle(this.crew.figures, this.untangled);
    this.signs.hiring(this.crew.figures.size === 0);
    // Screens, lamps and street move with the pulse's beats, so many frames can pass without
    // redrawing them.
    if (pulse.beats) {
      this.drawScreens(pulse.now);
      this.ambient.update(pulse.now);
      this.street.update(pulse.dt, pulse.now);
    }
    this.canvas.render(this.scene.root, now);
    const stirs = moving || this.visitors.moves;
    // Who has just arrived sits down in the next frame.
    this.restsUntil = stirs || this.stirred ? 0 : now + (this.lifeRun.moves ? STROLL_MS : SELDOM_MS);
    // Stored after `restsUntil` has read the old value. In the reverse order the extra frame after
    // the last movement would be lost.
    this.stirred = stirs;
  }

  /** What lies and stands at the desks follows from who sits there, which only `sync` changes. */
  private layOut(): void {
    if (this.laidOut) return;
    this.laidOut = true;
    this.items.update(this.files);
    // Compares who is there, not where things lie: a moved view publishes its positions by itself
    // through `moveTo`.
    const gathered = JSON.stringify([this.items.bookCorners().map(({ agentId }) => agentId), gatheredIn(this.crew)]);
    if (gathered === this.gathered) return;
    this.gathered = gathered;
    this.publishView();
  }

  /**
   * Joins figures and screens by seat. A screen whose seat nobody has reached gets null, also
   * while its agent is still on the way.
   */
  private drawScreens(now: number): void {
    const sitting = new Map<string, Parameters<Screen["draw"]>[0]>();
    for (const figure of this.crew.figures.values())
      if (figure.arrived && !figure.waiting) sitting.set(seatKey(figure.at), figure.activity);
    for (const [seat, screen] of this.screens) screen.draw(sitting.get(seat) ?? null, now);
  }

  private publishVisits(): void {
    this.publish(
      "shouts",
      this.shouts.active().map(({ text }) => text),
    );
    const list = visitsOf(this.fleet, this.crew);
    this.publish("visits", list, list.map(({ key, phase, rider }) => `${key}/${phase}/${rider}`).join());
  }

  /**
   * Sends all that depends on the placement in one go, divided by the ratio into the page's
   * pixels. `moveTo` calls it for a new view, `layOut` for other books or gatherings.
   */
  private publishView(): void {
    const { ratio } = this.canvas.stage();
    const { scale, x, y } = this.placed;
    this.publish("view", { scale: scale / ratio, x: x / ratio, y: y / ratio });
    this.publish("power", this.onStage(PLANT.x + PLANT.w / 2, PLANT.y + PLANT.h / 2));
    this.publish(
      "books",
      this.items.bookCorners().map((book) => {
        // A fixed point on the book, 4 to the right and 5 down from its corner in office pixels,
        // so it stays on the book at any zoom.
        const corner = this.onStage(book.x + 4, book.y + 5);
        return { agentId: book.agentId, x: Math.round(corner.x), y: Math.round(corner.y) };
      }),
    );
    this.publish("crew", gatheredIn(this.crew));
  }
}
