import { OFFICE, TILE } from "../../layout";
import { sayAbove, setDoing } from "../idle/agents";
import type { Moment, Office } from "../part";
import type { Plan } from "../people";
import type { Stand } from "../places";
import { CarromBoard } from "./board";
import { Carrom } from "./game";

/** Where the two stand, on both sides of the table. */
export const SEATS: readonly [Stand, Stand] = [
  { x: 24, y: 6, facing: "right" },
  { x: 27, y: 6, facing: "left" },
];

/** How long all have to come, and how long the winner rejoices. */
const GATHER_MS = 60_000;
const OVER_MS = 2600;

/** Somebody at the table who isn't an agent. */
export interface Guest {
  sit(seat: Stand): void;
  seated(seat: Stand): boolean;
  /** The game is over for them. */
  getUp(): void;
}

interface Game extends Plan {
  readonly players: readonly string[];
  readonly carrom: Carrom;
  started: boolean;
  /** When the table is cleared. */
  endAt: number;
  waited: number;
}

/** The carrom table in the lounge: one game at a time. */
export class CarromTable {
  game: Game | null = null;
  private readonly board: CarromBoard;

  constructor(
    private readonly office: Office,
    private readonly guestOf: (key: string) => Guest | undefined,
    /** Somebody is back from a game. */
    private readonly done: (key: string) => void,
  ) {
    const { x, y, h } = OFFICE.furniture.find(({ kind }) => kind === "carrom")!;
    this.board = new CarromBoard(x * TILE, y * TILE, (y + h) * TILE + 0.5);
    office.layers.sorted.addChild(this.board);
  }

  /** The agents at the table, or on their way there. */
  get agents(): number {
    return this.game?.players.filter((key) => !this.guestOf(key)).length ?? 0;
  }

  start(players: readonly [string, string]): void {
    if (this.game) return;
    const { people, random, speed } = this.office;
    const carrom = new Carrom(random, speed);
    const game: Game = {
      ...{ kind: "game", players, carrom, started: false, endAt: 0, waited: 0 },
      ended: () => this.end(),
    };
    this.game = game;
    for (const key of players) people.take(key, game);
    const seats = players.map((key, i) => people.claim(key, [SEATS[i]!]));
    if (!seats.every(Boolean)) {
      this.end();
      return;
    }
    players.forEach((key, i) => {
      const seat = SEATS[i]!;
      const guest = this.guestOf(key);
      if (guest) guest.sit(seat);
      else people.figures.get(key)?.goTo({ ...seat, ox: 0, seated: false });
    });
  }

  /** Everyone goes back to what they had to do; one whom somebody else took over stays with that. */
  end(): void {
    const { game } = this;
    if (!game) return;
    const { people } = this.office;
    this.game = null;
    this.board.setCoins(null);
    for (const key of game.players) {
      const guest = this.guestOf(key);
      const figure = people.figures.get(key);
      if (figure?.doing === "play") setDoing(figure, "");
      guest?.getUp();
      people.finish(key, game);
      this.done(key);
    }
  }

  update({ dt, wall, now }: Moment): void {
    const { game } = this;
    if (game) this.play(game, wall, now);
    this.board.update(dt);
  }

  private play(game: Game, wall: number, now: number): void {
    if (!game.started) {
      game.waited += wall;
      if (game.players.every((key, i) => this.isSeated(key, SEATS[i]!))) this.begin(game, now);
      else if (game.waited > GATHER_MS) this.end();
      return;
    }
    if (game.endAt) {
      if (now >= game.endAt) this.end();
      return;
    }
    for (const stroke of game.carrom.update(wall)) {
      const key = game.players[stroke.type === "over" ? stroke.winner : stroke.player]!;
      if (stroke.type === "strike") {
        this.board.strike(stroke.player);
        this.act(key, now);
      } else if (stroke.type === "pocket") {
        this.board.setCoins(game.carrom.coins);
        if (stroke.coin === "queen") this.say(key, "Queen!", 1200);
      } else {
        this.say(key, "Board!", 2200);
        game.endAt = now + OVER_MS;
      }
    }
  }

  private begin(game: Game, now: number): void {
    game.started = true;
    this.board.setCoins(game.carrom.coins);
    for (const key of game.players) this.act(key, now);
    this.office.order("lib:shush");
  }

  private isSeated(key: string, seat: Stand): boolean {
    return this.guestOf(key)?.seated(seat) ?? this.office.people.figures.get(key)?.isAt(seat) ?? false;
  }

  private act(key: string, now: number): void {
    const figure = this.office.people.figures.get(key);
    if (figure) setDoing(figure, "play", now);
  }

  private say(key: string, text: string, ms: number): void {
    if (!this.guestOf(key)) sayAbove(this.office, key, "carrom", text, ms);
  }
}
