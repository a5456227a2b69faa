/*
 * Round-trips values through encode and decode, then joins two peers to check that answers find
 * their requests by id and that a dropped line fails them.
 */
import { expect, test } from "vitest";
import { createPeer, decode, encode, type Frame, type Peer } from "./wire";

test.each([
  ["plain data stays text", { a: [1, "ü", null, { b: true }] }, "string"],
  ["byte arrays anywhere", [new Uint8Array([1, 2]), { deep: [new Uint8Array(), "\u0001text:x"] }], "object"],
  ["text that looks like a frame's own marks", ["\u0001bytes:0", new Uint8Array([7])], "object"],
])("%s", (_what, value, kind) => {
  const frame = encode(value);
  expect(typeof frame).toBe(kind);
  expect(decode(frame)).toEqual(value);
});

/** Two peers whose frames wait until they are carried over. */
function pair(onAsk: (channel: string, args: unknown[]) => unknown) {
  // Only the page's frames queue here; main's go straight to page.receive, so answers need no
  // carrying.
  const sent: Frame[] = [];
  const page: Peer = createPeer({ send: (frame) => sent.push(frame), onAsk: () => {}, onTell: () => {} });
  const main: Peer = createPeer({ send: (frame) => page.receive(frame), onAsk, onTell: () => {} });
  return { page, main, carry: () => sent.splice(0).forEach(main.receive) };
}

test("requests are answered in whatever order they are done", async () => {
  const waiting: ((value: string) => void)[] = [];
  const { page, carry } = pair(() => new Promise((resolve) => waiting.push(resolve)));
  const answers = [page.ask("a", []), page.ask("b", [])];
  carry();
  // Carrying has already called onAsk for both, so their resolvers are here. Settling them in
  // reverse shows that ids, not order, match answers to requests.
  waiting[1]?.("second");
  waiting[0]?.("first");
  expect(await Promise.all(answers)).toEqual(["first", "second"]);
});

test("a dropped line fails what is open and stays silent afterwards", async () => {
  let finish = (_value: unknown) => {};
  const { page, main, carry } = pair(
    () =>
      new Promise((resolve) => {
        finish = resolve;
      }),
  );
  const open = page.ask("a", []);
  carry();
  page.drop("Gone.");
  main.drop("Gone.");
  // Main is dropped by now, so its send discards this late answer.
  finish(1);
  await expect(open).rejects.toThrow("Gone.");
  // Once dropped, a peer rejects new requests at once with the first reason.
  await expect(page.ask("b", [])).rejects.toThrow("Gone.");
});
