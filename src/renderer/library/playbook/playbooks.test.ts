/*
 * Runs the playbook store against a made-up main process, put in through connect. Most tests use
 * one window: a change lands in `saves`, waits there, and goes on when the test calls finish,
 * while push plays a message from the main process. The test with two windows builds its own
 * connection with random delays. The store belongs to the module and outlives a test, so each test
 * relies on the one before having left nothing unsaved.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { type PlaybookRule, sameRules } from "../../../shared/library/playbook";
import { connect } from "../../ui/qm";
import { useToasts } from "../../ui/toasts";
import { useShowing } from "../showing";
import { addRule, changeRule, fixesFor, fixRule, followPlaybooks, removeRule, rulesNow } from "./playbooks";

const rule = (id: string, when = ""): PlaybookRule => ({ id, mode: "on-demand", when, strength: "soft" });

/** What the main process holds; each save waits there until the test lets it through. */
let file: PlaybookRule[];
/**
 * In the order in which they were sent. `rules` is the whole playbook as sent, not just the
 * change; finish with a text makes the save fail with it.
 */
let saves: { rules: PlaybookRule[]; finish(refusal?: string): Promise<void> }[];
let push: (scope: string | null, rules: PlaybookRule[]) => void;
/**
 * A timer runs after the promise callbacks already waiting, so what a save sets off, such as the
 * next save, has happened by then.
 */
const settle = () => new Promise((resolve) => setTimeout(resolve));

beforeEach(async () => {
  file = [rule("a"), rule("b")];
  saves = [];
  connect({
    ask: async (channel, args) => {
      if (channel === "playbook:get") return { global: file, workspace: [] };
      // Any channel but the one that loads counts as a save. The arguments are scope, rules, and
      // the rules that the change was based on.
      const rules = args[1] as PlaybookRule[];
      return new Promise((resolve, reject) => {
        const finish = async (refusal?: string) => {
          if (refusal) reject(new Error(refusal));
          else {
            file = rules;
            // The message goes out before the answer, so the window hears of its own change while
            // its save is still under way. The store has to put that message aside and go by the
            // answer.
            push(null, rules);
            resolve(rules);
          }
          await settle();
        };
        saves.push({ rules, finish });
      });
    },
    tell: () => {},
    hear: (channel, listener) => {
      if (channel === "playbook") push = listener as never;
      return () => {};
    },
    pathOf: async () => "",
  });
  // Without a folder only the playbook of all projects is loaded, under the scope null.
  followPlaybooks(undefined);
  await settle();
});

test("while a letter is saved the next ones wait, and the last is saved last", async () => {
  for (const when of ["w", "wh", "whe", "when"]) changeRule(null, "a", { when });
  // The first change is sent at once. The other three wait for its answer and then go as one save,
  // so "wh" and "whe" are never sent.
  expect(saves.map(({ rules }) => rules[0]!.when)).toEqual(["w"]);
  await saves[0]!.finish();
  expect(rulesNow(null)[0]!.when).toBe("when");
  await saves[1]!.finish();
  expect([saves.length, file[0]!.when]).toEqual([2, "when"]);
});

test("two windows that write at once lose no rules and mix no words", async () => {
  let seed = 7;
  // The numbers come in the same order at each run: from 7 the first is 7 × 16807 = 117649, and
  // below 3 that gives 1. Which pause gets which number still depends on the timers.
  const random = (below: number) => {
    seed = (seed * 16807) % 2147483647;
    return seed % below;
  };
  const pause = () => new Promise((resolve) => setTimeout(resolve, random(3)));
  const hearers: (typeof push)[] = [];
  const openWindow = async () => {
    // Makes the imports below load afresh, so each window has its own store and savers. connect
    // has to come from the same fresh set, or it would serve another window's bridge.
    vi.resetModules();
    const { connect } = await import("../../ui/qm");
    const window = await import("./playbooks");
    // What goes to a window arrives in its order, as on the app's own line.
    let line: Promise<unknown> = Promise.resolve();
    // Each arrival waits for the one before, then for a random pause. Messages and answers to one
    // window thus can't overtake each other, though two windows may drift apart.
    const later = <T>(run: () => T) => {
      const arrived = line.then(pause).then(run);
      line = arrived;
      return arrived;
    };
    connect({
      async ask(channel, args) {
        await pause();
        const [, rules, opened] = args as [null, PlaybookRule[], PlaybookRule[]];
        if (channel === "playbook:set") {
          // Only a save based on what the file now holds is taken. Otherwise the file stays, and
          // the answer shows the window what was there first, so that it makes its changes again
          // on top.
          if (sameRules(opened, file)) file = rules;
          for (const hearer of hearers) hearer(null, file);
        }
        // Kept now, as the other window may have changed the file by the time the answer arrives.
        const answer = file;
        return later(() => (channel === "playbook:set" ? answer : { global: answer, workspace: [] }));
      },
      tell: () => {},
      hear(channel, listener) {
        if (channel === "playbook")
          hearers.push((scope, rules) => void later(() => (listener as typeof push)(scope, rules)));
        return () => {};
      },
      pathOf: async () => "",
    });
    window.followPlaybooks(undefined);
    return { window, settled: () => later(() => {}) };
  };
  file = [rule("a", " and "), rule("b")];
  const [first, second] = [await openWindow(), await openWindow()];
  await vi.waitFor(() => expect(second.window.rulesNow(null)).toHaveLength(2));
  const whenOf = (id: string, rules: readonly PlaybookRule[]) => rules.find((one) => one.id === id)!.when;
  /** Each writes at its own word of one sentence, and all of the other one. */
  const typeIn = async ({ window }: typeof first, letters: string, end: RegExp) => {
    for (const [at, letter] of [...letters].entries()) {
      // Both patterns match an empty spot, so the letter is put in and replaces nothing: "ab and
      // XY" becomes "abc and XY" in one window and "ab and XYZ" in the other.
      const when = whenOf("a", window.rulesNow(null)).replace(end, letter);
      window.changeRule(null, "a", { when });
      if (random(3)) await pause();
      // Here both windows write the whole text, so their words can't be joined. One of the two
      // must win entirely.
      window.changeRule(null, "b", { when: letters.slice(0, at + 1) });
    }
    window.addRule(null, letters);
  };
  const [lower, upper] = ["abcdefghijklmnopqrstuvwxyz", "ABCDEFGHIJKLMNOPQRSTUVWXYZ"];
  await Promise.all([typeIn(first, lower, /(?= and)/), typeIn(second, upper, /$/)]);
  await vi.waitFor(() => {
    expect(whenOf("a", file)).toBe(`${lower} and ${upper}`);
    expect([lower, upper]).toContain(whenOf("b", file));
    // Capitals sort before small letters, hence the upper alphabet first. Each window's added rule
    // must have survived the other's saves.
    expect(file.map(({ id }) => id).sort()).toEqual([upper, "a", lower, "b"]);
    for (const { window } of [first, second]) expect(window.rulesNow(null)).toEqual(file);
  });
});

test("a change that couldn't be saved stays in sight and goes along with the next", async () => {
  addRule(null, "c");
  // The second call adds nothing, as c is there, but it still asks for a save. That one waits for
  // the first and follows even though the first fails.
  addRule(null, "c");
  await saves[0]!.finish("The disk is full.");
  expect([rulesNow(null).length, useToasts.getState().toasts.at(-1)?.text]).toEqual([3, "The disk is full."]);
  await vi.waitFor(() => expect(saves).toHaveLength(2));
  await saves[1]!.finish("The disk is full.");
  // After the second failure nothing is sent until this change, which takes the unsaved c along.
  removeRule(null, "a");
  expect(saves[2]!.rules.map(({ id }) => id)).toEqual(["b", "c"]);
  await saves[2]!.finish();
  expect(rulesNow(null).map(({ id }) => id)).toEqual(["b", "c"]);
});

// Leaves its saves unanswered, so it has to stay last: in a test after it, loaded rules would be
// put aside and changes would wait behind those saves.
test("a rule is mended in the playbook that has it", async () => {
  push("/shop", [rule("b")]);
  // Both playbooks have b, and only the project's is changed. The next call finds a just in the
  // one for all, and the third finds no rule and sends nothing.
  fixRule("/shop", "b", "step");
  fixRule("/shop", "a", "firm");
  fixRule("/shop", "nowhere", "firm");
  expect([rulesNow("/shop")[0]!.mode, rulesNow(null).map(({ mode, strength }) => mode + strength)]).toEqual([
    "step",
    ["on-demandhard", "on-demandsoft"],
  ]);
  expect(saves).toHaveLength(2);
  fixRule("/shop", "a", "when");
  expect(useShowing.getState()).toMatchObject({ section: "playbook", everywhere: true, point: "a" });
  // In order: a is on demand and already hard, b on demand and soft, the project's b is a step and
  // soft, then one that is off and one that is gone.
  const left = [...rulesNow(null), ...rulesNow("/shop"), { ...rule("c"), mode: "off" } as const, undefined].map(
    fixesFor,
  );
  expect(left).toEqual([["when", "step"], ["when", "firm", "step"], ["firm"], [], []]);
});
