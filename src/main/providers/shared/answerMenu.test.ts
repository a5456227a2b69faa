/*
 * Runs `answerMenu` against a simulated menu and checks which keys it presses and on which option.
 * The menu's state travels as JSON in the screen's text, so `detect` reads back what `write` has
 * changed, while `pressed` keeps the keys in order. Sleeping returns at once here; tests that need
 * time to matter wrap the io.
 */
import { describe, expect, test } from "vitest";
import { late, usualKeys } from "../fixture";
import type { ScreenIo } from "../provider";
import { BLANK, type Screen } from "../screen";
import { answerMenu } from "./answerMenu";

/** A menu of a few options whose state is the screen; `enter` says what Enter makes of it. */
function menu(
  at: number,
  count: number,
  enter: (state: { at: number; key: string }) => { at: number; key: string } | null,
) {
  // Null is a closed menu: the screen then reads "null" and `detect` returns null.
  let state: { at: number; key: string } | null = { at, key: "first" };
  const pressed: string[] = [];
  const io: ScreenIo = {
    screen: () => ({ ...BLANK, text: JSON.stringify(state) }),
    async sleep() {},
    bound: usualKeys,
    write(key) {
      // Enter is noted with the menu and option it fell on, before the state changes.
      pressed.push(key === "\r" ? `Enter on ${state?.key} ${state?.at}` : key === "\x1b[B" ? "Down" : "Up");
      if (!state) return;
      // The cursor stops at both ends, so an arrow there changes nothing.
      if (key === "\r") state = enter(state);
      else state = { ...state, at: Math.min(count - 1, Math.max(0, state.at + (key === "\x1b[B" ? 1 : -1))) };
    },
  };
  const detect = ({ text }: Screen) => {
    const now = JSON.parse(text);
    return now && { highlighted: now.at, key: now.key };
  };
  return { io, detect, pressed };
}

describe("answering a menu", () => {
  test("moves to the option, whichever way it lies, and presses Enter only there", async () => {
    const below = menu(0, 12, () => null);
    expect(await answerMenu(below.io, below.detect, 11)).toBe(true);
    expect(below.pressed).toEqual([...Array(11).fill("Down"), "Enter on first 11"]);
    const above = menu(2, 3, () => null);
    expect(await answerMenu(above.io, above.detect, 1)).toBe(true);
    expect(above.pressed).toEqual(["Up", "Enter on first 1"]);
  });

  test("moves again when the menu is drawn anew, with its cursor where it was", async () => {
    const { io, detect, pressed } = menu(0, 2, () => null);
    let slept = 0;
    const sleep = async () => {
      // The second sleep falls while the cursor is being watched for standing still on option 1.
      // The jump back to 0 has to cause another Down before Enter.
      if (++slept === 2) io.write("\x1b[A");
    };
    expect(await answerMenu({ ...io, sleep }, detect, 1)).toBe(true);
    expect(pressed).toEqual(["Down", "Up", "Down", "Enter on first 1"]);
  });

  test("presses Enter only there, and once, however late the program takes its keys", async () => {
    // The longest delay, 4,800 ms, stays below the 5,000 ms that `answerMenu` waits before it may
    // press Enter again.
    for (let byMs = 100; byMs < 4_900; byMs += 100) {
      const { io, detect, pressed } = menu(0, 6, () => ({ at: 0, key: "second" }));
      const slow = late(io, byMs);
      expect([byMs, await answerMenu(slow, detect, 3)]).toEqual([byMs, true]);
      // Lets keys still under way arrive before they are counted.
      await slow.sleep(10_000);
      expect(pressed.filter((key) => key.startsWith("Enter"))).toEqual(["Enter on first 3"]);
    }
  });

  test("takes no menu for answered that another one replaced before Enter", async () => {
    const { io, detect, pressed } = menu(0, 3, () => null);
    // The key changes after the first arrow, so the menu first seen is gone without an Enter.
    const detectChanging = (screen: Screen) => ({ ...detect(screen), key: pressed.length ? "second" : "first" });
    expect(await answerMenu(io, detectChanging, 2)).toBe(false);
    expect(pressed).toEqual(["Down"]);
  });

  test("presses nothing on the menu that follows", async () => {
    const { io, detect, pressed } = menu(0, 3, () => ({ at: 0, key: "second" }));
    expect(await answerMenu(io, detect, 0)).toBe(true);
    expect(pressed).toEqual(["Enter on first 0"]);
  });

  test("presses Enter again when the first was swallowed, and gives up on an option out of reach", async () => {
    let swallowed = 0;
    // The first Enter leaves the state as it was; the second closes the menu.
    const deaf = menu(0, 3, (state) => (swallowed++ ? null : state));
    expect(await answerMenu(deaf.io, deaf.detect, 0)).toBe(true);
    const far = menu(0, 9, () => null);
    // The cursor stops at option 8, no further arrow moves it, and the answer is false.
    expect(await answerMenu(far.io, far.detect, 12)).toBe(false);
    expect(far.pressed).not.toContain("Enter");
  });
});
