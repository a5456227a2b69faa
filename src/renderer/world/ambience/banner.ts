/*
 * Shows a sign at the top of the office while a drill or a power cut goes on. Each call of `show`
 * derives the notice from the event and the time, then wears a cached picture of it, so a flashing
 * sign swaps between two textures instead of being painted again.
 */
import { textWidth } from "../../pixel/font";
import { OFFICE, TILE } from "../layout";
import type { Moment } from "../life/part";
import { box, type Paint, write } from "../paint";
import { paintedCanvas } from "../surface";
import { cached, Picture } from "../textures";

const FLASH_MS = 400;

interface Notice {
  text: string;
  plate: number;
  letters: number;
  /** A line along the top. */
  rule?: number;
}

function noticeFor(event: Moment["event"], now: number): Notice | null {
  if (event === "cut") return { text: "POWER CUT", plate: 0x2a2a38, letters: 0xf2c230, rule: 0xf2c230 };
  if (event !== "drill") return null;
  // Lit and dark take turns of 400 ms: at 900 the count is 2, so the plate is lit.
  const lit = Math.floor(now / FLASH_MS) % 2 === 0;
  return { text: "FIRE DRILL", plate: lit ? 0xc83a3a : 0x3a1418, letters: lit ? 0xffffff : 0xc83a3a };
}

/** The sign over the office that says what is going on. */
export class Banner extends Picture {
  /** What it says; empty while it says nothing. */
  text = "";

  constructor() {
    super();
    this.anchor.set(0.5, 0);
    this.position.set((OFFICE.map.w * TILE) / 2, 4);
    this.visible = false;
  }

  show(event: Moment["event"], now: number): void {
    const notice = noticeFor(event, now);
    this.visible = notice !== null;
    this.text = notice?.text ?? "";
    if (!notice) return;
    const { text, plate, letters, rule } = notice;
    // Letters are written at double size with 9 pixels on either side: a text 40 wide gives a
    // plate of 98.
    const [w, h] = [textWidth(text) * 2 + 18, 22];
    const draw = (g: Paint) => {
      box(g, 0, 0, w, h, plate, 0x0c0a12);
      if (rule) g.rect(1, 1, w - 2, 1, rule);
      write(g, text, 9, 6, letters, 2);
    };
    // Text and plate suffice as the key because the letters' colour and the rule follow from them.
    // A notice that breaks this needs a longer key.
    this.wear(cached(`banner/${text}/${plate}`, () => paintedCanvas({ x: 0, y: 0, w, h }, draw)));
  }
}
