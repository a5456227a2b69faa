/*
 * Runs the office in a real browser and checks what a person would see and hit there: sharp
 * pixels, places, clicks, a subagent's car and how often it draws. One browser serves all the
 * tests, and each test opens and closes pages of its own. A test gives the world made-up agents
 * through window.harness, then reads the outcome from the data attributes on #stage or from the
 * harness's lists of clicks and frames. The office draws in its own time, so a test waits with
 * `drawn` or `until` before it looks at something that takes a frame or a walk.
 */
import type { Page } from "playwright-core";
import { afterAll, beforeAll, describe, expect, test } from "vitest";
import { type OfficePages, officePages } from "./office/page";

let pages: OfficePages;
beforeAll(async () => {
  pages = await officePages();
});
afterAll(() => pages.close());

/** What the office publishes on its element. */
function anchor<T>(page: Page, name: string): Promise<T> {
  // The value is JSON in an attribute, so "view" is read from data-view. An attribute that isn't
  // there gives null, which the type T doesn't tell.
  return page.$eval("#stage", (stage, key) => JSON.parse(stage.getAttribute(`data-${key}`) ?? "null"), name);
}

async function until(page: Page, what: string, holds: () => Promise<boolean>): Promise<void> {
  // The condition is tried at once and then about every 100 ms. The time is looked at only between
  // two tries, so a try that hangs isn't cut short here.
  const end = Date.now() + 50_000;
  while (!(await holds())) {
    if (Date.now() > end) throw new Error(`It never came to this: ${what}`);
    await page.waitForTimeout(100);
  }
}

/** What was asked of the office shows from its next frame on, however late a busy machine draws that. */
async function drawn(page: Page): Promise<void> {
  // Two more frames are needed: with 10 drawn before, the wait ends at 12.
  const before = await page.evaluate(() => window.harness.frames.length);
  // Not by display frames, which the harness counts; one of two may be dropped.
  await page.waitForFunction((count) => window.harness.frames.length > count + 1, before, { polling: 20 });
}

/** The share of art pixels that are one flat colour on the screen, of those in the office's floor. */
async function flatShare(page: Page, ratio: number): Promise<number> {
  const view = await anchor<{ scale: number; x: number; y: number }>(page, "view");
  const picture = (await page.screenshot()).toString("base64");
  // The view is told in the page's pixels but the screenshot has the device's. At a ratio of 1.2 a
  // scale of 2.5 becomes 3 device pixels for each art pixel.
  const device = { scale: view.scale * ratio, x: view.x * ratio, y: view.y * ratio };
  return page.evaluate(
    async ([data, { scale, x, y }]) => {
      const image = await createImageBitmap(await (await fetch(`data:image/png;base64,${data}`)).blob());
      const context = new OffscreenCanvas(image.width, image.height).getContext("2d")!;
      context.drawImage(image, 0, 0);
      const side = Math.round(scale);
      let [flat, all] = [0, 0];
      // These 20 rows and 60 columns lie in the floor and make 1200 art pixels to look at.
      for (let row = 100; row < 120; row++)
        for (let column = 210; column < 270; column++) {
          const [left, top] = [Math.round(x + column * scale), Math.round(y + row * scale)];
          // Four bytes make one pixel, so seen as 32-bit numbers each colour is compared in one
          // step.
          const colors = new Uint32Array(context.getImageData(left, top, side, side).data.buffer);
          all++;
          // If an art pixel's edge fell between two device pixels, the square would hold a blended
          // colour and not be flat.
          if (colors.every((color) => color === colors[0])) flat++;
        }
      return flat / all;
    },
    [picture, device] as const,
  );
}

test.each([1, 1.2])("at %f device pixels to the page's, every art pixel is a sharp square", async (ratio) => {
  const page = await pages.open({ ratio, width: 505, height: 410 });
  await page.evaluate(() => window.harness.world.sync(window.harness.crowd(8)));
  // Three zoom levels are looked at, the first one and two steps on. The third step comes after
  // the last look.
  for (let zoom = 0; zoom < 3; zoom++) {
    await drawn(page);
    const { scale } = await anchor<{ scale: number }>(page, "view");
    // A square is sharp only if its side is a whole number of device pixels, so the scale times
    // the ratio has to be whole, while the scale itself may be a fraction.
    expect(scale * ratio).toBeCloseTo(Math.round(scale * ratio), 5);
    expect(await flatShare(page, ratio)).toBe(1);
    await page.evaluate(() => window.harness.world.zoomBy(1));
  }
  await page.close();
});

describe("who is there", () => {
  test("fifteen at work have fifteen places, and a click selects whom it hits, a drag nobody", async () => {
    const page = await pages.open();
    const places = await page.evaluate(() => {
      const { world, crowd } = window.harness;
      const agents = crowd(15, "implementing");
      world.sync(agents);
      return agents.map(({ id }) => ({ id, ...world.screenPosOf(id)! }));
    });
    // Two agents on one spot would make the set smaller than fifteen.
    expect(new Set(places.map(({ x, y }) => `${Math.round(x)},${Math.round(y)}`)).size).toBe(15);
    await drawn(page);
    // Eight of the fifteen have a book, which the end of this test takes as the sign of a desk.
    expect(await anchor<unknown[]>(page, "books")).toHaveLength(8);
    const { id, x, y } = places[3]!;
    expect(await page.evaluate(([px, py]) => window.harness.world.agentAt(px!, py!), [x, y])).toBe(id);
    await page.mouse.click(x, y);
    // A press that begins on the same agent and moves 30 pixels away before it is let go. Had it
    // counted as a click, the list of picks would hold more than the agent and the book.
    await page.mouse.move(x, y);
    await page.mouse.down();
    await page.mouse.move(x + 30, y + 10, { steps: 4 });
    await page.mouse.up();
    const [book] = await anchor<{ agentId: string; x: number; y: number }[]>(page, "books");
    await page.mouse.click(book!.x, book!.y);
    await until(page, "both clicks arrived", async () => {
      return (await page.evaluate(() => window.harness.picked.length)) === 2;
    });
    expect(await page.evaluate(() => window.harness.picked)).toEqual([id, `book ${book!.agentId}`]);

    // Five more come, and the five with the best desks rest.
    const working = () =>
      page.evaluate(() =>
        window.harness.crowd(20).flatMap(({ id }, i) => (i < 5 ? [] : window.harness.world.screenPosOf(id)!)),
      );
    // The same names come from every crowd of this size, so the world takes these as the agents it
    // knows. The first five turn idle and the other fifteen stay at work.
    await page.evaluate(() => {
      const agents = window.harness.crowd(20, "implementing");
      for (const { state } of agents.slice(0, 5)) state.activity = "idle";
      window.harness.world.sync(agents);
    });
    const places20 = async () => new Set((await working()).map(({ x, y }) => `${Math.round(x)},${Math.round(y)}`)).size;
    // The cap of 60 marks the walk and has to be seen first; otherwise the cap of 20 from before
    // it could end the next wait too early.
    await until(page, "somebody walks", async () => (await anchor(page, "fpscap")) === 60);
    // Where frames come late the rate falls for a moment while they still walk.
    await until(page, "each of the fifteen has a place", async () => {
      return (await anchor(page, "fpscap")) === 20 && (await places20()) === 15;
    });
    const idle = await page.evaluate(() => window.harness.crowd(5).map(({ id }) => id));
    const atDesks = (await anchor<{ agentId: string }[]>(page, "books")).map(({ agentId }) => agentId);
    // There are still eight books, and none belongs to one of the five who rest: their desks went
    // to agents with work.
    expect([atDesks.length, atDesks.filter((id) => idle.includes(id))]).toEqual([8, []]);
    await page.close();
  });

  test("in a small office with twenty agents a click on somebody hits no other's name", async () => {
    const page = await pages.open({ calm: true });
    const people = await page.evaluate(() => {
      const { world, crowd } = window.harness;
      const agents = crowd(20, "idle").map((agent) => ({ ...agent, selected: false }));
      world.sync(agents);
      return agents.map(({ id }) => ({ id, ...world.screenPosOf(id)! }));
    });
    await drawn(page);
    for (const { x, y } of people) await page.mouse.click(x, y);
    await until(page, "all clicks arrived", async () => {
      return (await page.evaluate(() => window.harness.picked.length)) === people.length;
    });
    // The order counts as well: each click has to give the very agent whose place was clicked,
    // even where names crowd together.
    expect(await page.evaluate(() => window.harness.picked)).toEqual(people.map(({ id }) => id));
    await page.close();
  });

  test("a subagent comes by car, sits at its agent's desk and drives off again", async () => {
    const page = await pages.open();
    const sync = (subagents: number) =>
      page.evaluate((count) => {
        const { world, agent, interns } = window.harness;
        world.sync([agent("ann", "delegating", {}, { interns: interns(count) })]);
      }, subagents);
    const visits = () => anchor<{ key: string; phase: string; rider: string }[]>(page, "visits");
    await sync(0);
    await drawn(page);
    await sync(1);
    // Looked at in the page: the shout is over sooner than a busy machine may ask for it.
    await page.waitForFunction(
      () => {
        // Neither attribute need be there at first, so both begin as empty text. The pattern below
        // relies on key, phase and rider being written in that order.
        const { shouts = "", visits = "" } = document.getElementById("stage")!.dataset;
        return shouts.includes("HELP!") && /"ann\/s0","phase":"driving","rider":"in the car"/.test(visits);
      },
      undefined,
      { polling: 20 },
    );
    await until(page, "the subagent sits", async () => (await visits())[0]?.rider === "inside");
    expect(await anchor(page, "crew")).toMatchObject([{ key: "ann/s0", seat: 0, desk: { x: 2, y: 4 }, subagents: 1 }]);
    // The same agent without subagents is how one is told to have finished; the car then has to
    // drive off before the list of visits is empty.
    await sync(0);
    await until(page, "the car has left", async () => (await visits()).length === 0);
    expect(await anchor(page, "crew")).toEqual([]);
    await page.close();
  });

  test("while nobody can see the office nothing is drawn, and who leaves is gone when it is shown again", async () => {
    const page = await pages.open();
    const there = await page.evaluate(() => {
      const { world, crowd } = window.harness;
      world.sync(crowd(3));
      world.setShown(false);
      world.sync(crowd(2));
      // Cleo was taken away while the office was hidden, and her place is gone at once, without
      // waiting for a frame.
      return ["ann", "bob", "cleo"].map((id) => world.screenPosOf(id) !== null);
    });
    expect(there).toEqual([true, true, false]);
    expect(await anchor(page, "fpscap")).toBe(0);
    const before = await page.evaluate(() => window.harness.frames.length);
    await page.waitForTimeout(400);
    expect(await page.evaluate(() => window.harness.frames.length)).toBe(before);
    await page.evaluate(() => {
      window.harness.world.setShown(true);
      window.harness.world.destroy();
    });
    expect(await page.$$("#stage canvas")).toHaveLength(0);
    await page.close();
  });

  test("in a window without focus who rests keeps still for about a second at a time, and who has work still moves", async () => {
    const page = await pages.open();
    /** How many pictures the canvas showed in so many seconds. */
    const pictures = (seconds: number) =>
      page.evaluate(async (ms) => {
        const canvas = document.querySelector<HTMLCanvasElement>("#stage canvas")!;
        const began = performance.now();
        let [last, count] = ["", 0];
        while (performance.now() - began < ms) {
          const picture = canvas.toDataURL();
          // The first picture always counts, since nothing equals the empty text, so even a canvas
          // that stands still gives one.
          if (picture !== last) count++;
          last = picture;
          await new Promise((done) => setTimeout(done, 40));
        }
        // Taking a picture costs time of its own, so the count is divided by the time that really
        // passed and not by the time asked for.
        return (count * 1000) / (performance.now() - began);
      }, seconds * 1000);
    await page.evaluate(() => {
      const { world, crowd } = window.harness;
      world.setOfficeLife(false);
      world.sync(crowd(4, "idle"));
      // The answer of hasFocus is changed along with the event, so that the office hears the same
      // whichever of the two it goes by.
      document.hasFocus = () => false;
      window.dispatchEvent(new Event("blur"));
    });
    // The light of the hour comes up first.
    await until(page, "the office keeps still", async () => (await pictures(3)) < 1.7);
    await page.evaluate(() => window.harness.world.sync(window.harness.crowd(4, "implementing")));
    expect(await pictures(2)).toBeGreaterThan(2);
    await page.close();
  });
});
