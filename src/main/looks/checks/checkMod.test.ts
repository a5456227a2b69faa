/*
 * Runs the checks that a look passes before it is used, on small examples: layout rules, widgets,
 * feed addresses, stylesheets and theme colours, and lastly the swatch made from a stylesheet.
 * Most tests are tables whose rows pair an input with the problems expected for it. The exact
 * sentences matter, since whoever wrote the look reads them to correct it.
 */
import { expect, it } from "vitest";
import { themeProblems } from "../../../shared/looks/theme";
import { swatchOf } from "../swatch";
import { checkLayout } from "./checkLayout";
import { checkMod } from "./checkMod";
import { cleanCss } from "./cleanCss";
import { feedProblem } from "./feedAddress";

/**
 * Valid as it stands, so a row that replaces one field is refused for that field alone.
 */
const widget = (more: object = {}) => ({ id: "clock", slot: "chat-top", html: "<b>12:00</b>", ...more });
const feed = (id: string) => ({ id, url: "https://example.com/data" });
const widgetProblems = (...widgets: object[]) => checkMod({ widgets }).problems;

it("keeps of a rule what can be used, in known lengths", () => {
  // Of the first rule, the single kind becomes a list, the blank and the 3 leave the tools, the
  // blank text, the unknown tone and the 1 in `open` vanish, and the icon is cut to 8 characters.
  const rules = [
    {
      place: "badge",
      match: { kind: "tool", tool: [" Bash ", "", 3], text: " ", tone: "good" },
      icon: "123456789",
      open: 1,
    },
    { place: "nowhere" },
    ...Array.from({ length: 30 }, () => ({ place: "hidden", match: 7, label: " Quiet " })),
    null,
  ];
  const { layout, problems } = checkLayout({ rules });
  expect(layout.rules).toHaveLength(30);
  expect(layout.rules.slice(0, 2)).toEqual([
    { place: "badge", match: { kind: ["tool"], tool: ["Bash"] }, icon: "12345678" },
    { place: "hidden", match: {}, label: "Quiet" },
  ]);
  // The null is rule 33: 1 + 1 + 30 before it. Of the 31 usable rules the last is dropped without
  // a word.
  expect(problems).toEqual([2, 33].map((n) => `Rule ${n}: "place" must be one of stream, badge, footer, hidden.`));
  expect(checkLayout("{").problems).toEqual(["Not valid JSON."]);
  // checkMod wraps the value as the list of rules, so a null layout is a wrong list, whereas
  // checkLayout takes a bare null for nothing given.
  expect(checkMod({ layout: null }).problems).toEqual(['Expected {"rules": [...]}.']);
});

// The null height is refused because a default replaces only undefined. The two feeds with one id
// are each fine; only the pair is not.
it.each([
  [{ id: "Clock" }, "id must be 1 to 30 characters of a-z, 0-9 and -."],
  [{ slot: "top" }, "slot must be one of chat-top, above-composer, window-bottom, chat-behind."],
  [{ height: null }, "height must be a whole number from 24 to 240."],
  [{ html: " " }, "html must be text, 1 to 100000 characters."],
  [{ meters: ["mail"] }, "meters must be a list of usage, tokens, cost, todos, typing, sent."],
  [{ fetch: [feed("a"), feed("a")] }, "fetch id a is used twice."],
  [{ fetch: [{ ...feed("a"), url: "http://example.com" }] }, "fetch a: url must be https."],
  [{ fetch: [{ ...feed("a"), every: 5 }] }, "fetch a: every must be a whole number of seconds from 15 to 3600."],
  [{ series: [{}] }, "Series 1: id must be 1 to 20 characters of a-z, 0-9 and -, starting with a letter."],
  [
    { meters: ["cost"], fetch: [feed("a")] },
    "a widget gets the app's numbers or loads data, never both (the numbers could leave in an address).",
  ],
])("names what is wrong with a widget: %j", (more, problem) => {
  expect(widgetProblems(widget(more))).toEqual([`Widget 1: ${problem}`]);
});

it("takes six widgets with eight feeds in all", () => {
  const four = ["a", "b", "c", "d"].map(feed);
  const [one, two, three] = ["one", "two", "three"].map((id) => widget({ id, fetch: four }));
  // Two widgets with four feeds reach the limit of 8; the third would make 12. The ids a to d may
  // come back in another widget, since they need to differ only within one.
  expect(widgetProblems(one!, two!, three!)).toEqual(["Widget 3: at most 8 fetches over all widgets."]);
  const many = Array.from({ length: 7 }, (_, n) => widget({ id: `w${n}`, meters: ["cost", "cost"] }));
  const { mod, problems } = checkMod({ widgets: many });
  // The seventh widget is left out without a problem, and the meter named twice is kept once.
  expect([mod.widgets.length, problems]).toEqual([6, []]);
  expect(mod.widgets[0]).toMatchObject({ height: 40, meters: ["cost"], fetch: [], series: [] });
});

// Port 443 is the default of https, so naming it changes nothing. A host written as one whole
// number is read as an IPv4 address, and capitals or a final dot don't make a local name public.
it.each([
  ["https://example.com:443/a?b=c", undefined],
  ["https://example.com:8443", "port"],
  ["https://me@example.com", "login"],
  ["https://10.0.0.1", "public site"],
  ["https://2130706433", "public site"],
  ["https://[::1]", "public site"],
  ["https://printer", "public site"],
  ["https://printer.LOCAL./", "public site"],
  [`https://example.com/${"a".repeat(500)}`, "up to 500"],
])("lets a widget load only from public sites: %s", (url, problem) => {
  if (problem) expect(feedProblem(url)).toContain(problem);
  else expect(feedProblem(url)).toBeUndefined();
});

const RUNS = "That CSS can run code, which is not allowed.";
const BRACES = "The braces do not match.";
const OUTSIDE = "url() may only hold a data:image/ address: nothing is loaded from outside.";
const LEFT_OPEN = "A comment, a quoted string or a url() is not closed.";

it.each([
  ['a { background: url(data:image/png;base64,AA==) } /* as it "was */', []],
  ['a { background: URL( "data:image/png,x") } b::after { content: "\\201C" }', []],
  ["a { background: url(x.png) }", [OUTSIDE]],
  // The text in quotes looks like the start of a comment that hides the address.
  ['a { --a: xurl(data:image/")/*"); background: url(https://example.com) /**/ }', [OUTSIDE]],
  ['a { background: image-set("https://example.com/a.png" 1x) }', ["image-set(), image()"]],
  ['@IMPORT "https://example.com/a.css";', ["@import is not allowed"]],
  ["a { background: u\\72l(https://example.com) }", ["A backslash outside"]],
  ["a { width: expression/**/(alert(1)) }", [RUNS]],
  ["a { color: red", [BRACES]],
  ["a { color: red } }", [BRACES]],
  // What follows would be a part of the value, the rules of the window included.
  ["a { --b: ( } b { color: red }", [BRACES]],
  ['a { content: "}" }', [BRACES]],
  ["a { color: red } /* later", [LEFT_OPEN]],
  [`a { color: red }${" ".repeat(60_000)}`, ["css is longer than 60000 characters."]],
])("reads a stylesheet as a browser does: %s", (css, problems) => {
  // One problem empties the whole stylesheet. Without any it comes back unchanged, as no row holds
  // a carriage return or form feed, which would become a line break.
  const cleaned = cleanCss(css);
  expect(cleaned.css).toBe(problems.length > 0 ? "" : css);
  expect(cleaned.problems).toEqual(problems.map((problem) => expect.stringContaining(problem)));
});

it.each([
  ["--text: #777777", ["--text (#777777), the main text, cannot be read on --panel (#1a1726): contrast 3.9:1"]],
  ["--ink: #fff", ["--ink (#fff) is the dark outline"]],
  ["--accent: #333", ["--accent (#333) is the colour of buttons"]],
  ["--ink: white; --muted: #ffff", []],
  ["--text: #777777; --text: #fff", []],
])("refuses colours under which nobody could read: %s", (set, problems) => {
  const css = `:root { ${set} }`;
  expect(themeProblems(css)).toEqual(problems.map((problem) => expect.stringContaining(problem)));
  // Colours are judged after cleanCss has passed the sheet, and checkMod then drops all of the
  // css, not just the colour.
  expect(checkMod({ css }).mod.css).toBe(problems.length > 0 ? "" : css);
});

// The later `--bg` in body wins over the one in :root. `--panel-2` must not be taken for
// `--panel`, whose value red gives way to a default colour, while the rgb() accent is kept as
// written.
it("shows a look by the colours it sets last", () => {
  expect(swatchOf(":root{--bg:#111;--panel:red;--accent:rgb(255, 0, 0);--panel-2:#222}body{--bg: #000}")).toEqual({
    bg: "#000",
    panel: "#1a1726",
    accent: "rgb(255, 0, 0)",
    paper: "#f6f6fa",
  });
});
