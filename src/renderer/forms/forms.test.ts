/*
 * Checks a form's whole way: text is read into a surface, what was filled in becomes an answer's
 * message, and that message is read back and paired with its form. Small builders make the A2UI
 * messages as objects, and the tests turn them into JSON, since the parser takes text. Nothing is
 * rendered: the functions are called directly and plain values compared.
 */
import { expect, test } from "vitest";
import { parseFormAnswer } from "../../shared/formAnswer";
import type { ChatRow } from "../chat/row";
import { actionText, describeAnswer, withoutSecrets } from "./answer";
import { filledIn, pairForms } from "./forms";
import { parseSurface, read, write } from "./surface";

const text = (id: string, more = {}) => ({ id, component: "Text", text: id, ...more });
const form = (...components: object[]) => ({ updateComponents: { components } });
/**
 * A chain from root over l1 down, one component a level. The last one's child is the number 0,
 * which childrenOf drops because it is no string.
 */
const levels = (count: number) =>
  Array.from({ length: count }, (_, i) => ({ ...text(i ? `l${i}` : "root"), child: i + 1 < count ? `l${i + 1}` : 0 }));
const root = text("root");
/**
 * Without a path JSON leaves the key out, and the parser then takes "/": the value replaces the
 * whole data.
 */
const data = (value: unknown, path?: unknown) => ({ updateDataModel: { path, value } });

test("only what can be drawn whole is a form", () => {
  const id = (...messages: unknown[]) => parseSurface(JSON.stringify(messages))?.id;
  expect(id(form(root))).toBe("surface");
  expect(id({ createSurface: { surfaceId: "a" } }, { version: "v0.9" }, form(root))).toBe("a");
  expect(id(form(...levels(12)))).toBe("surface");
  // Each level names the next one ten times, nine in children and once in child. Twelve levels are
  // allowed, so it is the count of drawn components, stopped past 1,000, that turns this form
  // down.
  const shared = levels(12).map((one) => ({ ...one, children: Array(9).fill(one.child) }));
  for (const [name, ...messages] of [
    ["no message", { version: "v0.9" }],
    ["no root", form(text("a"))],
    ["another component", form(root, { id: "a", component: "Image" })],
    ["a component without a name", form(root, { component: "Text" })],
    ["no list", { updateComponents: { components: {} } }],
    ["a missing child", form({ ...root, children: ["a"] })],
    ["13 levels", form(...levels(13))],
    ["a child of its own", form({ ...root, child: "root" })],
    ["a child drawn a billion times", form(...shared)],
    ["a path that is no text", form(root), data(1, 2)],
    ["a message that is no object", form(root), null],
    ["a value that lies too deep", form(root), data(JSON.parse("[".repeat(100) + "]".repeat(100)))],
  ]) {
    expect([name, id(...messages)]).toEqual([name, undefined]);
  }
  expect(parseSurface("{oops")).toBeUndefined();
});

test("a message a line reads as one list, and the data as it was written", () => {
  // The second message sets all the data, the third changes task alone, and the fourth does
  // nothing, since only an object can replace the whole.
  const messages = [form(root), data({ task: "code", size: 2 }), data("docs", "/task"), data("no object")];
  const lines = messages.map((message) => JSON.stringify(message)).join("\n\n");
  expect(parseSurface(lines)).toEqual(parseSurface(JSON.stringify(messages)));
  expect(parseSurface(lines)?.data).toEqual({ task: "docs", size: 2 });

  const before = { list: [{ name: "a" }], text: "t" };
  // The text "t" can't hold a key, so an object takes its place. What was passed in stays
  // unchanged, which the reads below rely on.
  expect(write(before, "text/deep", 1)).toEqual({ list: [{ name: "a" }], text: { deep: 1 } });
  expect(["list/0/name", "/", "list/length", "toString", "text/0"].map((path) => read(before, path))).toEqual([
    ...["a", before, undefined, undefined, undefined],
  ]);
});

const bound = (path: string) => ({ path });
/**
 * Here both covers the object around the obscured field, so the secret sits one level down.
 * Nothing fills /x, and none is absent from the expected message.
 */
const context = { db: bound("/db"), size: bound("/size"), both: bound("/login"), on: bound("/on"), none: bound("/x") };
const components = [
  { id: "root", component: "Column", children: ["p", "title", "db", "size", "key", "on", "go", "bare"] },
  text("p"),
  text("title", { text: "Database", variant: "h3" }),
  {
    ...{ id: "db", component: "ChoicePicker", label: "Which?", value: bound("/db") },
    options: [
      { label: "SQLite", value: "sqlite" },
      { label: "Eight", value: 8 },
    ],
  },
  { id: "size", component: "Slider", value: bound("/size") },
  { id: "key", component: "TextField", variant: "obscured", label: "Key", value: bound("/login/key") },
  { id: "on", component: "CheckBox", label: "Start it", value: bound("/on") },
  { id: "go", component: "Button", action: { event: { name: "choose", context } } },
  { id: "bare", component: "Button" },
];
const surface = parseSurface(JSON.stringify([{ createSurface: { surfaceId: "db" } }, form(...components)]))!;

test("an answer goes to the agent as it was filled in, and is read without what was hidden", () => {
  const filled = { db: ["sqlite", "8"], size: 3, login: { name: "ann", key: "s3cret" }, on: false };
  const said = actionText(surface, "go", filled, new Date(0));
  expect(said).toBe(
    'A2UI action "choose" (the answer to the form you showed): {"version":"v0.9","action":{"name":"choose","surfaceId":"db","sourceComponentId":"go","timestamp":"1970-01-01T00:00:00.000Z","context":{"db":["sqlite","8"],"size":3,"both":{"name":"ann","key":"s3cret"},"on":false}}}',
  );
  const shown = withoutSecrets(surface, parseFormAnswer(`\n${said}\n`)!);
  expect(shown.raw).toBe(said.slice(said.indexOf("{")).replace("s3cret", "••••••"));
  // A row takes the label of the field bound to the same path, or else its context key, as with
  // size and both. The string "8" isn't matched to the option whose value is the number 8.
  expect(describeAnswer(surface, "go", shown.context)).toEqual({
    title: "Database",
    rows: [
      { label: "Which?", value: "SQLite · 8" },
      { label: "size", value: "3" },
      { label: "both", value: '{"name":"ann","key":"••••••"}' },
      { label: "Start it", value: "no" },
    ],
  });
  expect(parseFormAnswer(actionText(surface, "bare", filled))).toMatchObject({ name: "pressed", context: {} });
});

test("what only looks like an answer is a message", () => {
  const said = actionText(surface, "bare", {});
  for (const other of [`${said} ok?`, `so: ${said}`, said.replace("pressed", 'a"b'), said.replace("surfaceId", "x")]) {
    expect(parseFormAnswer(other)).toBeUndefined();
  }
});

test("a slider that stays where it stood is part of the answer", () => {
  const slider = (id: string, value: unknown) => ({ id, component: "Slider", min: 5, value });
  // Neither a nor b has data, so both get their min of 5, and the 6 that was filled in then
  // overwrites a's. The 8 of c stays, and d is bound to no path, so it leaves nothing.
  const sliders = [slider("a", bound("/a")), slider("b", bound("/in/b")), slider("c", bound("/c")), slider("d", 7)];
  const asked = parseSurface(JSON.stringify([form(root, ...sliders), data({ in: { x: 1 }, c: 8 })]))!;
  const values = new Map([["/a", 6]]);
  expect(filledIn(asked, { values })).toEqual({ a: 6, in: { x: 1, b: 5 }, c: 8 });
});

test("an answer belongs to the last form of its id before it", () => {
  const messages = [{ createSurface: { surfaceId: "db" } }, form(...components)];
  const block = (about: object) => `\`\`\`a2ui\n${JSON.stringify([...messages, data(about)])}\n\`\`\``;
  const shows = (id: string, ...asks: object[]): ChatRow => {
    return { kind: "assistant", id, text: `Well:\n\n- one\n\n${asks.map(block).join("\n\nor\n\n")}` };
  };
  const says = (id: string): ChatRow => ({ kind: "user", id, text: actionText(surface, "go", { db: [id] }) });
  // Reply b shows three blocks, but the last two ask the same and share one name, so four forms
  // come out. When c arrives the form before it has its answer, so that one isn't marked as
  // replaced.
  const rows = [shows("a", {}), shows("b", { n: 1 }, { n: 2 }, { n: 2 }), says("1"), shows("c", {})];
  const { forms, answered } = pairForms(rows);
  const state = [...forms.values()].map(({ surface, answer, replaced }) => [
    surface.data,
    answer?.context.db ?? replaced,
  ]);
  expect(state).toEqual([
    [{}, true],
    [{ n: 1 }, true],
    [{ n: 2 }, ["1"]],
    [{}, undefined],
  ]);
  expect([...answered.keys()]).toEqual(["1"]);
  expect(pairForms([says("1"), shows("a", {})]).answered.size).toBe(0);
});
