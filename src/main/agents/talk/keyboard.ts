import { setTimeout as pause } from "node:timers/promises";
import { inTurn } from "../../../shared/inTurn";
import { Refusal } from "../../../shared/refusal";
import type { ScreenIo } from "../../providers/provider";
import type { Screen } from "../../providers/screen";

/** The program ended while, or before, something was typed into it. */
export class ProgramGone extends Refusal {
  constructor() {
    super("That agent is not running.");
  }
}

/**
 * Whatever the app types into an agent's program waits here for its turn, and reads the screen when that comes. A text
 * that can't be typed yet gives up its turn and comes back: a message that waits for a prompt to go would hold back the
 * prompt's answer.
 */
export interface Keyboard {
  take<T>(job: (io: ScreenIo) => Promise<T> | T): Promise<T>;
  /** Settles when all jobs until now are over. */
  rest(): Promise<unknown>;
}

interface KeyboardDeps {
  /** Settles once the screen copy shows everything the program has printed. */
  caughtUp(): Promise<void>;
  screen(): Screen;
  write(keys: string): void;
  bound: ScreenIo["bound"];
  /** The program takes no keys any more. */
  takesNoKeys(): boolean;
}

export function createKeyboard({ caughtUp, screen, write, bound, takesNoKeys }: KeyboardDeps): Keyboard {
  const line = inTurn();
  // After the program's end an empty screen would pass for an answered menu.
  const living = () => {
    if (takesNoKeys()) throw new ProgramGone();
  };
  const io: ScreenIo = {
    screen() {
      living();
      return screen();
    },
    write(keys) {
      living();
      write(keys);
    },
    async sleep(ms) {
      await pause(ms);
      await caughtUp();
      living();
    },
    bound,
  };
  return {
    take: (job) =>
      line(async () => {
        await caughtUp();
        living();
        return job(io);
      }),
    rest: line.rest,
  };
}
