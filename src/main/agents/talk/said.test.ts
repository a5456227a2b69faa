/*
 * Folds lists of events through `tell`, from an empty list, and asks the result what the program
 * has, what may stand in its input box and what has to be said again. The small builders below
 * make the events, and their order matters, since later ones change entries that earlier ones put
 * in. The tests with `createJournal` also look at what is handed over to be kept.
 */
import { expect, test } from "vitest";
import { withoutSigns } from "../../../shared/pasted";
import { together } from "../../../shared/queue";
import { type KeptSaid, undeliveredIn } from "../../../shared/said";
import {
  allInProgram,
  clearUnderWay,
  createJournal,
  lastStop,
  leftInInputBox,
  officeMessagesToRepeat,
  refusableMessage,
  type Said,
  splitMessages,
  type Told,
  tell,
  wasEntered,
} from "./said";

const enter = { at: 1, sessionId: "s", bytes: 0, wasIdle: true };
const giveBack = () => {};
const OFFICE = "[Quillmoor] Approved";

const typed = (id: string, text = id): Told => ({ fate: "typed", id, text, giveBack });
const entered = (id: string): Told => ({ fate: "entered", id, enter });
/**
 * The way of a message that arrives. "typed" has to come first, as it adds the entry that the
 * other two look up by id. The next "typed" turns "taken" into "kept", so after `says("a")` and
 * `says("b")` a hook may refuse just "b".
 */
const says = (id: string, text = id): Told[] => [typed(id, text), entered(id), { fate: "taken", id }];
const stopped = (at: number, ...texts: string[]): Told => ({ fate: "stopped", texts, at });
/**
 * With an `item`, `tell` also drops what the program has behind the matched message: of a, b and
 * c, going back to "b" leaves "a". Unknown words are put in front of the list, so everything in
 * the program goes.
 */
const rewound = (text: string, at = 2): Told => ({ fate: "stopped", texts: [text], at, item: "item" });
const ended = (...texts: string[]): Told => ({ fate: "ended", texts });
const after = (...told: Told[]) => told.reduce<readonly Said[]>(tell, []);

/** What the program was told that nobody has back, what may stand in its box, and what it may still refuse. */
test.each<[string, Told[], string[], string?, string?]>([
  ["typed", [typed("a")], [], "a"],
  ["entered", [typed("a"), entered("a")], ["a"], "a"],
  ["missed", [typed("a"), entered("a"), { fate: "missed", id: "a" }], [], "a"],
  ["kept out by a menu, while another one was said", [typed("a"), ...says("b")], ["b"], undefined, "b"],
  ["taken", says("a"), ["a"], undefined, "a"],
  ["followed by the next", [...says("a"), typed("b")], ["a"], "b"],
  ["brought into the box by our own keys", [...says("a"), { fate: "kept" }], ["a"]],
  ["refused, and said before", [...says("a", "go"), ...says("b", "go"), { fate: "returned", texts: ["go"] }], ["go"]],
  ["stopped", [...says("a"), ...says("b"), stopped(2, "b")], ["a"]],
  ["stopped before the program was seen to have it", [typed("a"), entered("a"), stopped(2, "a"), says("a")[2]!], []],
  ["said behind one that the person went back to", [...says("a"), ...says("b"), ...says("c"), rewound("b")], ["a"]],
  ["said since the app started, and gone with one from before", [...says("a"), ...says("b"), rewound("old")], []],
  ["stopped, and there after all", [...says("a"), stopped(2, "a"), { fate: "stays" }], ["a"]],
  ["told to a program that ended", [...says("a"), typed("b"), { fate: "ended", texts: [] }], []],
])("a message that was %s", (_what, told, has, box, mayRefuse) => {
  // Columns that a row leaves out are undefined: an empty box, or nothing to refuse. With "a"
  // typed and "b" said the box counts as empty, since `leftInInputBox` looks at the last entry
  // alone, and "b" is taken.
  const said = after(...told);
  expect([allInProgram(said).map(({ text }) => text), leftInInputBox(said), refusableMessage(said)?.text]).toEqual([
    has,
    box,
    mayRefuse,
  ]);
});

const hook = (text: string): Told => ({ fate: "reported", texts: [text], at: 9 });
const record = (id: string, ...texts: string[]): Told => ({ fate: "reported", texts, at: 9, id });
const missed = (id: string): Told[] => [typed(id), entered(id), { fate: "missed", id }];

// A message that is still "entered" also takes words that no entry has: "[Image #1]" goes to "b",
// while "a" is a known text and leaves "b" alone. After "missed" this no longer holds, so "else"
// counts for nothing. A new Enter clears `reportedAt`.
test.each<[string, Told[], string[]]>([
  ["by its words", [...says("a"), typed("b"), entered("b"), hook("b")], ["b"]],
  ["late, when the next one was entered", [...says("a"), typed("b"), entered("b"), hook("a")], ["a"]],
  ["by other words, as of a picture", [...says("a"), typed("b"), entered("b"), hook("[Image #1]")], ["b"]],
  ["after it seemed to have missed it", [...missed("a"), hook("a")], ["a"]],
  ["not by what was said in the terminal since", [...missed("a"), hook("else")], []],
  ["not before its last Enter", [...missed("a"), hook("a"), typed("a"), entered("a")], []],
  ["not by the program before", [...missed("a"), hook("a"), { fate: "ended", texts: [] }], []],
  ["behind its own Enter", [...says("1", "go"), ...says("2", "go"), record("1", "go")], ["1"]],
  ["in the queue, without words", [...says("a"), ...says("b"), record("b", "")], ["b"]],
])("the program tells of a message %s", (_what, told, heard) => {
  expect(after(...told).flatMap(({ id, reportedAt }) => (reportedAt ? id : []))).toEqual(heard);
});

test("only what waits for its Enter is stopped without an interrupt", () => {
  const a = { id: "a" };
  expect(wasEntered(after(typed("a")), a)).toBe(false);
  expect(wasEntered(after(typed("a"), entered("a"), { fate: "missed", id: "a" }), a)).toBe(true);
  // Typing under the same id leaves the old `enter` on the entry, so the fate has to decide, not
  // whether there is an Enter.
  expect(wasEntered(after(typed("a"), entered("a"), typed("a")), a)).toBe(false);
});

test("a “/clear” is under way until the program has another conversation", () => {
  const said = after(...says("a"), ...says("/clear"), ...says("b"));
  expect([clearUnderWay(said, "s"), clearUnderWay(said, "next")]).toEqual([["/clear"], []]);
});

test("what the office had said is repeated once, however it came back, and whenever it was said", () => {
  const told = [...says("a", OFFICE), ...says("b"), stopped(2, OFFICE, "b"), ...says("c")];
  const said = after(...told, { fate: "returned", texts: ["[Quillmoor] Long ago"] });
  const dues = officeMessagesToRepeat(said);
  expect(dues.map(({ text }) => text)).toEqual(["[Quillmoor] Long ago", OFFICE]);
  // More than the 20 that `tell` holds on to when a message is typed. The two office messages stay
  // because `keptOnDisk` names them, whatever their age.
  const many = Array.from({ length: 30 }, (_, at) => says(`m${at}`)).flat();
  expect(officeMessagesToRepeat(many.reduce(tell, said))).toEqual(dues);
  expect(officeMessagesToRepeat(tell(said, { fate: "done", id: dues[0]!.id }))).toEqual([dues[1]]);
});

test("what must outlive the app is kept as soon as it changes, and nothing else", () => {
  let kept: readonly KeptSaid[] = [];
  let times = 0;
  const journal = createJournal([], (said) => {
    kept = said;
    times++;
  });
  const texts = () => kept.map(({ text, fate }) => `${text} ${fate}`);
  // Messages in the program are written as "kept" whatever their exact fate, and `keep` is called
  // only when the JSON differs. So "taken" after "entered" saves nothing.
  for (const told of [
    ...says("a"),
    ...says("b0", "!ls"),
    ...says("b", "!ls"),
    ...says("c", "!pwd"),
    ...says("d", "pwd"),
  ])
    journal.tell(told);
  // What is said behind a shell command waits without its words.
  expect([texts(), times]).toEqual([["!ls kept", "pwd kept"], 4]);
  for (const told of [stopped(2, "a"), stopped(3, "pwd", OFFICE)]) journal.tell(told);
  expect(texts()).toEqual([`${OFFICE} stopped`, "!ls kept", "!pwd kept", "pwd stopped"]);
  journal.tell({ fate: "ended", texts: ["left"] });
  expect(texts()).toEqual(["left waits"]);
  // The person has it already.
  for (const told of [...says("f"), stopped(4, "f")]) journal.tell(told);
  // "f" still has its stop, so it counts as one that reached the program, and its text in the
  // queue doesn't become a waiting message.
  journal.tell({ fate: "ended", texts: ["f"] });
  expect(texts()).toEqual(["left waits"]);
  const next = createJournal(kept);
  for (const told of says("e")) next.tell(told);
  next.tell({ fate: "ended", texts: ["e"] });
  expect(undeliveredIn(next.said).map(({ text }) => text)).toEqual(["e", "left"]);
});

test.each<[string, Told[], string[]]>([
  ["all that waits", says("a", "go"), ["go"]],
  ["not what was stopped before its turn began", [...says("a", "go"), stopped(2, "go")], []],
  [
    "what waits, though the same words were refused since",
    [...says("a", "go"), { fate: "unsent", text: "go" }],
    ["go"],
  ],
  ["what waits, though an earlier program had the same", [...says("a", "go"), stopped(2, "go"), ended()], ["go"]],
  ["what was stopped and sent again", [...says("a", "go"), stopped(2, "go"), ...says("b", "go")], ["go"]],
])("of the queue that a program leaves, the next one gets %s", (_what, told, left) => {
  // Kept entries have no `enter`, so there the `stop` alone shows that the program once had a
  // message. In the last row the second "go" must be kept too: without it the stopped one would
  // pass for the newest, and nothing would be left to deliver.
  let kept: readonly KeptSaid[] = [];
  const journal = createJournal([], (said) => {
    kept = said;
  });
  for (const one of told) journal.tell(one);
  // Also when the app was killed: then only what was kept on disk tells.
  for (const said of [journal.said, kept])
    expect(undeliveredIn(tell(said, ended("go"))).map(({ text }) => text)).toEqual(left);
});

test("the conversation goes on from the last stop or rewind", () => {
  const stops = after(...says("a"), ...says("b"), ...says("c"), stopped(2, "a"), stopped(3, "b", "c"));
  expect(lastStop(stops)).toEqual({ texts: ["b", "c"], at: 3 });
  // The unknown text stands at the front of the list, so the last stop is found by its time, 4
  // after 3, and not by its place.
  expect(lastStop(tell(stops, rewound("long ago", 4)))).toEqual({ texts: ["long ago"], at: 4, item: "item" });
});

test.each<[string, string, string[]]>([
  ["what came back together", "do this\nand that\n!ls\n/compact", ["do this\nand that", "!ls", "/compact"]],
  ["a part of it", "and that\n!ls", ["and that", "!ls"]],
  ["what the person wrote to it", "what does this do?\n!ls", ["what does this do?\n!ls"]],
  ["a command that has run since", "and that\n!pwd", ["and that\n!pwd"]],
])("%s goes out as it was said", (_what, text, parts) => {
  const texts = ["do this", "!pwd", "!ls", "and that", "/compact"];
  const back: Told = { fate: "returned", texts };
  // The second "!pwd" has an id of its own and is in the program. As the newest with these words,
  // it keeps the first one from counting as in the message box.
  const said = after(...texts.flatMap((one) => says(one)), back, ...says("again", "!pwd"));
  // The text is matched from its end: "/compact", "!ls", "and that", "do this". Neighbouring
  // messages are joined again, commands stay alone. If the rest matches nothing, as with "what
  // does this do?", the whole goes out as one.
  expect(splitMessages(said, text)).toEqual(parts);
  // Nor does it matter that the program ends, or that it ended before they were taken back.
  expect(splitMessages(tell(said, { fate: "ended", texts: [] }), text)).toEqual(parts);
  const left = after({ fate: "ended", texts: texts.filter((one) => one !== "!pwd") });
  const taken = undeliveredIn(left).map(({ id }): Told => ({ fate: "takenBack", id }));
  expect(splitMessages(taken.reduce(tell, left), text)).toEqual(parts);
});

test.each([
  [
    ["look", "!ls", "/clear", "!pwd", "do this", "and that"],
    ["look", "!ls", "/clear", "do this\nand that", "!pwd"],
  ],
  [
    ["/clear", "!pwd", "do this"],
    ["/clear", "do this", "!pwd"],
  ],
  [
    ["!pwd", "/clear", "do this"],
    ["/clear", "do this", "!pwd"],
  ],
])("what comes back around a “/clear” goes out again in that order: %j", (texts, parts) => {
  const back = after(...texts.map((text): Told => ({ fate: "unsent", text })));
  expect(splitMessages(back, together(texts))).toEqual(parts);
  // One by one.
  expect(withoutSigns(texts.reduce((box, text) => together([box, text])))).toMatch(/^(look\n!ls\n)?\/clear\n/);
});

// The journal is empty, so the cut can't come from known messages: `partClear` makes it, and the
// text below stays in one piece.
test.each(["/clear", "/new", "/reset"])("what stands below a “%s” is said after it, in the new conversation", (clear) =>
  expect(splitMessages([], `${clear}\n\nNow the cart\nand its tests`)).toEqual([clear, "Now the cart\nand its tests"]),
);

test("what was refused or stopped before it was said goes out again as it was, too", () => {
  const ran = says("1", "!ls");
  const tried = [typed("2", "!ls"), entered("2"), { fate: "missed", id: "2" }] as const;
  const unsaid = ["look", "!ls"].map((text): Told => ({ fate: "unsent", text }));
  const said = after(...ran, ...tried, ...unsaid);
  // "2" may still stand in the box, and `leftInInputBox` reads the last entry, so the unsent ones
  // are put in before it. They have no Enter and "2" was missed, which leaves "1" in the program.
  expect([leftInInputBox(said), allInProgram(said).length]).toEqual(["!ls", 1]);
  // `inMessageBox` passes over missed entries. Otherwise "2" would be the newest "!ls", the
  // returned one wouldn't count, and the text would go out whole.
  expect(splitMessages(said, "look\n!ls")).toEqual(["look", "!ls"]);
  expect(officeMessagesToRepeat(tell(said, { fate: "unsent", text: OFFICE }))).toEqual([]);
});
