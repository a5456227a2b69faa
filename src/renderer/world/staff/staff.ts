import type { Tile } from "../layout";
import { ritualAt } from "../life/clock";
import type { Moment, Office, Part } from "../life/part";
import type { Plan } from "../life/people";
import { PLACES, type Stand } from "../life/places";
import { SuppliesView } from "../life/supplies";
import { staffSpeed } from "../switches";
import { StaffActor } from "./actor";
import { notices, sorry, watchAndThrow } from "./catching";
import { Choice } from "./choice";
import { CHORES, type Chore, cleaning } from "./chores";
import { Director, OUTINGS, type Outing } from "./director";
import type { Step } from "./performer";
import { lookAround, type Scene } from "./scene";
import { Supplies } from "./supplies";
import type { Carried } from "./things";

const CLEAN_MS = 90_000;

/** What one has in one's hands after a word. */
const HANDS: Readonly<Record<string, Carried | "">> = {
  swapOut: "old-jar",
  fill: "",
  takeJar: "jar",
  swapIn: "",
  bag: "bag",
  parcel: "parcel",
  tray: "tray",
  drop: "",
  pickCan: "tin",
  canIn: "",
};

/** The office boy and the supervisor: they go about by themselves, and look after the water and the coffee. */
export class Staff implements Part {
  readonly supplies: Supplies;
  readonly boy: StaffActor;
  readonly supervisor: StaffActor;
  /** From where the supervisor may catch the boy at play. */
  catchFrom: Stand | null = null;
  /** Hears "throw" and "pickCan". */
  onWord: (word: string) => void = () => {};
  private readonly choice: Choice;
  private readonly director: Director;
  private readonly view: SuppliesView;
  private readonly plans: Readonly<Record<"boy" | "supervisor", Plan>>;
  private moment: Moment | null = null;
  /** Asked for, and waits until an agent works. */
  private visitWanted = false;
  private reported = "";
  private readonly seen = { said: new Set<string>(), poses: new Set<string>(), carried: new Set<string>() };
}
