/*
 * Checks which state a window reports while the desktop is slow to change it, or never does.
 */
import { expect, test } from "vitest";
import { createNews } from "../shared/news";
import type { Connection } from "./protocol";
import type { WindowEvents } from "./types";
import { createPlace } from "./windowPlace";

/** A desktop that changes a window a while after it was asked to. */
function slowDesktop(afterMs: number) {
  let windowState = "normal";
  const send = async (method: string, { bounds }: { bounds?: { windowState?: string } }) => {
    if (method === "Browser.getWindowForTarget") return { windowId: 1, bounds: { windowState } };
    const next = bounds?.windowState;
    // The request is answered at once but done later, so the first `read` in `set` still finds the
    // old state.
    if (next) setTimeout(() => (windowState = next), afterMs);
    return {};
  };
  return createPlace(
    () => ({ browser: { send } as unknown as Connection, target: "t" }),
    createNews<WindowEvents>(),
    false,
  );
}

test("a window is what it was last asked to be, also before the desktop has done it", async () => {
  const place = slowDesktop(60);
  // Not awaited yet: `set` notes what was asked before its first await, so the state counts at
  // once.
  const hiding = place.set("minimized");
  expect(place.state()).toBe("minimized");
  await hiding;
  expect(place.state()).toBe("minimized");
  await place.set("normal");
  expect(place.state()).toBe("normal");
});

test("what the desktop never does isn't true", async () => {
  // Far beyond the 1,000 ms that `set` waits: after 40 more looks, 25 ms apart, it gives up.
  const place = slowDesktop(60_000);
  await place.set("minimized");
  expect(place.state()).toBe("normal");
});
