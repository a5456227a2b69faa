/*
 * Joins the real bridge to the page's real line over a made-up socket that can be cut at any
 * moment. `typed` collects what reached the main process and `heard` what reached the page, so a
 * lost or doubled frame shows in either list. All waiting runs on fake timers, and nothing arrives
 * until a test moves the clock.
 */
import { EventEmitter } from "node:events";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { WebSocket } from "ws";
import { HOOK, openLine } from "../shared/line";
import type { Frame } from "../shared/wire";
import { type Bridge, createBridge } from "./bridge";

/**
 * After a cut the clock has to move this far before the page tries a new socket.
 */
const PAGE_RETRIES_MS = 300;

/** Both ends of a socket. What was sent arrives a moment later, unless the socket broke before. */
function createSocket(bridge: Bridge) {
  const page = { binaryType: "", onopen() {}, onmessage(_: { data: Frame }) {}, onclose() {}, send };
  const main = Object.assign(new EventEmitter(), {
    readyState: 1,
    send: (data: Frame) => later(() => page.onmessage({ data })),
    terminate: cut,
  });
  // Whether the socket is open is asked on arrival, not on sending, so a cut also loses what was
  // already on its way, in both directions.
  const later = (arrive: () => void) => void setTimeout(() => main.readyState === 1 && arrive(), 1);
  function send(frame: Frame) {
    later(() => main.emit("message", Buffer.from(frame as string), typeof frame !== "string"));
  }
  // The main process hears of the cut at once, the page only a timer later. A second cut of the
  // same socket does nothing, so "close" comes once.
  function cut() {
    if (main.readyState !== 1) return;
    main.readyState = 3;
    main.emit("close");
    setTimeout(() => page.onclose());
  }
  setTimeout(() => {
    bridge.connect(main as unknown as WebSocket);
    page.onopen();
  }, 1);
  return { page, cut };
}

function open() {
  const typed: unknown[] = [];
  const heard: unknown[] = [];
  const bridge = createBridge({
    // Noted when the work begins, answered 10 ms later: a cut can fall between the two, and a
    // request done twice would show up twice.
    onRequest: async (_, [value]) => {
      typed.push(value);
      await new Promise((done) => setTimeout(done, 10));
      return value;
    },
    onSend: (_, [value]) => void typed.push(value),
    log: (message) => expect.unreachable(message),
  });
  const sockets: ReturnType<typeof createSocket>[] = [];
  const connect = () => {
    const socket = createSocket(bridge);
    sockets.push(socket);
    return socket.page;
  };
  const line = openLine({ [HOOK]: { connect, pathOf: async () => "" } });
  line.hear("news", (value) => void heard.push(value));
  line.hear("reconnected", () => void heard.push("reconnected"));
  return { bridge, line, typed, heard, cut: () => sockets.at(-1)?.cut() };
}

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test("nothing is lost or done twice when the socket breaks, whatever was on its way", async () => {
  const { bridge, line, typed, heard, cut } = open();
  const answers: Promise<unknown>[] = [];
  for (let i = 0; i < 60; i++) {
    line.tell("type", [`t${i}`]);
    answers.push(line.ask("do", [`a${i}`]));
    bridge.push("news", [i]);
    // Cuts at 3, 10, 17 and so on, right after that round's frames were sent and before they
    // arrive. The clock mostly moves 1 ms and every fifth round 300, so after the cut at 3 the
    // frames of rounds 3, 4 and 5 all wait for the next socket.
    if (i % 7 === 3) cut();
    await vi.advanceTimersByTimeAsync(i % 5 ? 1 : PAGE_RETRIES_MS);
  }
  await vi.advanceTimersByTimeAsync(1000);
  const numbers = [...Array(60).keys()];
  expect(typed).toEqual(numbers.flatMap((i) => [`t${i}`, `a${i}`]));
  expect(await Promise.all(answers)).toEqual(numbers.map((i) => `a${i}`));
  // The first was told before there was a page.
  expect(heard).toEqual(numbers.slice(1));
});

test.each([
  ["more was told than is kept", ({ bridge }: ReturnType<typeof open>) => bridge.push("news", ["x".repeat(9_000_000)])],
  ["the app had given it up", ({ bridge }: ReturnType<typeof open>) => bridge.gone()],
])("a line that can't go on, since %s, begins anew and says so", async (_, spoil) => {
  const all = open();
  await vi.advanceTimersByTimeAsync(10);
  // The cut has to come first: with a socket still open, `gone` only marks the line and doesn't
  // hang up.
  all.cut();
  spoil(all);
  const lost = all.line.ask("do", ["lost"]);
  // Attached before the clock moves, since the rejection comes during the next step and would
  // otherwise count as unhandled.
  const failed = expect(lost).rejects.toThrow("The connection to the app was lost.");
  await vi.advanceTimersByTimeAsync(1000);
  await failed;
  all.bridge.push("news", ["new"]);
  const answer = all.line.ask("do", ["again"]);
  await vi.advanceTimersByTimeAsync(100);
  expect(await answer).toBe("again");
  expect(all.heard).toEqual(["reconnected", "new"]);
  expect(all.typed).toEqual(["again"]);
});

test("what was done once isn't done again when the socket breaks while the line begins anew", async () => {
  // Each round cuts the second socket one millisecond later, so that the break falls before,
  // between and after the steps in which the page connects, greets and is welcomed.
  for (let moment = 0; moment < 8; moment++) {
    const all = open();
    all.line.tell("type", ["once"]);
    await vi.advanceTimersByTimeAsync(10);
    all.cut();
    all.bridge.gone();
    await vi.advanceTimersByTimeAsync(PAGE_RETRIES_MS + moment);
    all.cut();
    await vi.advanceTimersByTimeAsync(1000);
    all.line.tell("type", ["then"]);
    all.bridge.push("news", ["new"]);
    await vi.advanceTimersByTimeAsync(10);
    expect(all.typed, `${moment} ms after the page tried again`).toEqual(["once", "then"]);
    expect(all.heard.at(-1)).toBe("new");
  }
});

test("the last words of a page that is gone still arrive, also when its socket had broken before", async () => {
  const { bridge, line, typed, cut } = open();
  await vi.advanceTimersByTimeAsync(10);
  cut();
  // By now the page is back on a new socket. Had the bridge kept the timer of the first break,
  // `gone` would hang up at once and "last" would be lost.
  await vi.advanceTimersByTimeAsync(1000);
  line.tell("type", ["last"]);
  bridge.gone();
  await vi.advanceTimersByTimeAsync(10);
  expect(typed).toEqual(["last"]);
  const asked = bridge.ask("do", []);
  // The page is over, so the bridge hangs up on this break without waiting. The open question then
  // settles as undefined instead of failing.
  cut();
  expect(await asked).toBeUndefined();
});
