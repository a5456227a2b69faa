// The office's tools with which an agent changes how the person's window looks, when they ask for it.

import { z } from "zod";
import { METERS, PLACES, SLOTS } from "../../shared/looks/look";
import type { LookOutcome } from "../../shared/looks/state";
import { TOOL } from "../../shared/mcp/office";
import { Refusal } from "../../shared/refusal";
import { type OfficeTools, text, tool } from "../office/tool";
import { catalogText } from "../providers/readings";
import { CHAT_MOD_GUIDE } from "./guide";
import type { LookStore } from "./store";

/**
 * What the tools need from the app, handed in so that they hold no state of their own. Of the
 * store they get three methods only, none of which makes a draft permanent by its name or by what
 * the tools tell the agent.
 */
interface LookToolDeps {
  looks: Pick<LookStore, "read" | "state" | "write">;
  nameOf(agentId: string): string;
  /** The elements of the window, as lines. */
  outline(selector: string, depth: number): Promise<string>;
  /** A PNG in base64, or null when the person doesn't allow it. */
  screenshot(agentId: string, left?: AbortSignal): Promise<string | null>;
}

/**
 * The first number caps the entries, the second the characters of each: list(20, 60) takes up to
 * 20 texts of up to 60 characters.
 */
const list = (most: number, length: number) => z.array(z.string().max(length)).max(most);

/**
 * The limits match those in checkLayout, but here a text that is too long fails the input, while
 * there it is cut. A rule without `match` gets an empty one.
 */
const LAYOUT_RULE = z.object({
  match: z
    .object({
      kind: list(20, 60).optional(),
      tool: list(20, 60).optional(),
      text: z.string().max(200).optional(),
      tone: z.literal("bad").optional(),
    })
    .default({}),
  place: z.enum(PLACES),
  group: z.string().max(40).optional(),
  label: z.string().max(40).optional(),
  icon: z.string().max(8).optional(),
  open: z.boolean().optional(),
});

/**
 * Bounds only the shape and the lengths. The finer rules for a series are applied by checkSeries,
 * which checkWidgets calls.
 */
const SERIES = z.object({
  id: z.string().max(20),
  kind: z.enum(["request", "tool"]),
  of: list(8, 20).optional(),
  op: z.enum(["sum", "avg", "max", "last", "count", "ratio"]),
  per: list(8, 20).optional(),
  over: z.string().max(12),
  tool: z.string().max(80).optional(),
});

/**
 * The address is any text of up to 500 characters here; that it must be https and a public site is
 * checked by feedProblem. `every` is in seconds, and checkWidgets puts 60 where it is left out.
 */
const FETCH = z.object({
  id: z.string().max(20),
  url: text(500, "A public https address, the same every time"),
  every: z.int().min(15).max(3_600).optional(),
});

/**
 * Not every rule for a widget is in this schema: the pattern of the id, ids used twice, and the
 * ban on numbers together with loaded data are held by checkWidgets. A change to a limit here has
 * to be made there as well, or one of the two will refuse what the other allows.
 */
const WIDGET = z.object({
  id: text(30, "a-z, 0-9 and -"),
  slot: z.enum(SLOTS),
  height: z.int().min(24).max(240).optional(),
  html: text(100_000, "The page: html with its own style and script"),
  meters: z.array(z.enum(METERS)).max(METERS.length).optional(),
  series: z
    .array(SERIES)
    .max(8)
    .optional()
    .describe(
      `Figures made from the agent's own telemetry, handed to the widget as data.series; read ${TOOL.app_ui_readings} first; not together with fetch`,
    ),
  fetch: z
    .array(FETCH)
    .max(4)
    .optional()
    .describe("Addresses the app loads for the widget and hands over as text; not together with meters"),
});

/**
 * Names both causes, since a null from `screenshot` doesn't tell which of them it was.
 */
const NO_PICTURE =
  "The person did not allow a picture of the window (or no window is open). Do not ask again unless they do; describe what you did instead.";

/**
 * An agent is led from the guide to the look in force and then to a write, which ends in a draft
 * that the person keeps or undoes. What can't be done is thrown as a Refusal whose sentence tells
 * the agent what to do next.
 */
export const lookTools = ({ looks, nameOf, outline, screenshot }: LookToolDeps): OfficeTools<"chatMod"> => ({
  chat_mod_guide: tool({
    asks: true,
    description:
      "How to change the look of the person's chat (layout rules and CSS): what you may write, the colour variables, the parts of the chat. Read it before the first change.",
    input: z.object({}),
    run: () => CHAT_MOD_GUIDE,
  }),
  app_ui_outline: tool({
    asks: true,
    description:
      "The elements of the app's window as indented lines (tag.class [label]), to find the class name of the part you are asked to restyle. Give a selector to look inside one part, and a depth (default 4, at most 8).",
    input: z.object({
      selector: text(200, "A CSS selector; the whole app when empty").optional(),
      depth: z.int().min(1).max(8).optional(),
    }),
    // The defaults are set here, not in the schema, so they must agree with the description: no
    // selector means the whole app, no depth means 4.
    run: (_callerId, { selector = "", depth = 4 }) => outline(selector, depth),
  }),
  app_ui_readings: tool({
    asks: true,
    description:
      "The readings the app has about what its agents do (requests to the model, tool calls), by name, and how a widget may ask for a figure made from them (a series). Read it before you write a widget that shows tokens, cache hits, timings or tool calls beyond the ready-made meters.",
    input: z.object({}),
    run: catalogText,
  }),
  app_ui_screenshot: tool({
    asks: true,
    description:
      "A picture of the app's window as the person sees it now (the office, the chat, any look being tried). The window shows their chats and todos, so they are asked each time and may say no. Ask for it only when you need to see the result of a look change.",
    input: z.object({}),
    // The signal is passed on, so that `screenshot` can learn that the call was aborted while the
    // person is still being asked.
    async run(callerId, _input, left) {
      const png = await screenshot(callerId, left);
      if (png === null) throw new Refusal(NO_PICTURE);
      return { png };
    },
  }),
  chat_mod_get: tool({
    asks: true,
    description:
      "The look in force now and the draft waiting for the person, as JSON ({current, draft}); an empty look is the system default. Read it before you change anything.",
    input: z.object({}),
    run(callerId) {
      // The result isn't used: the call is there for what it does in the store for this caller,
      // and it comes before the state is taken.
      looks.read(callerId);
      const { current, draft, draftBy, recent, aside } = looks.state();
      // `notShown` is added only when the draft or the look in force was set aside; if both were,
      // the draft is the one named. Otherwise the key is missing altogether.
      return JSON.stringify({
        current,
        draft,
        draftBy,
        recent: recent.map((outcome) => recently(outcome, Date.now())),
        ...((aside.draft || aside.current) && {
          notShown: `The window got stuck under the css of the ${aside.draft ? "draft" : "look in force"}, so it is not shown: leave out what makes it so heavy.`,
        }),
      });
    },
  }),
  chat_mod_write: tool({
    asks: true,
    description: `Change how the person's chat looks, when they ask for it. Give \`layout\` (the full ordered list of rules), \`css\` (the full stylesheet), \`widgets\` (the full list), or any of them; a part you leave out stays as it is. To add something, prefer \`addCss\` / \`addWidgets\` / \`removeWidgets\`: they change only what you name, so you never have to repeat what is already in force (and must not repeat what is not). It is shown to the person at once as a draft with Keep and Undo: you cannot make it permanent. Read ${TOOL.chat_mod_guide} first. If it says something could not be read, fix that and write again. Set \`reset\` to ask for the system default instead.`,
    input: z.object({
      layout: z.array(LAYOUT_RULE).max(30).optional(),
      css: z.string().max(60_000).optional(),
      widgets: z.array(WIDGET).max(6).optional().describe(`The full list of widgets; see ${TOOL.chat_mod_guide}`),
      addCss: text(60_000, "Only the CSS to add after what is in force, instead of the whole css").optional(),
      addWidgets: z.array(WIDGET).max(6).optional().describe("Only the widgets to add, or to replace by id"),
      removeWidgets: list(6, 30).optional().describe("Ids of widgets to take out"),
      reset: z.boolean().optional(),
      why: text(200, "One sentence for the person: what you did"),
    }),
    run(callerId, { reset, why, ...edit }) {
      // Only undefined counts as left out. An empty css or an empty list is a real edit that
      // clears the part, so it passes, while `why` alone is refused.
      if (!reset && Object.values(edit).every((part) => part === undefined)) {
        throw new Refusal("Give layout, css, widgets, addCss, addWidgets, removeWidgets, or reset.");
      }
      // The refusal below promises that nothing was changed, so the store must leave the draft as
      // it was whenever it returns a problem, even if other parts of the edit were fine.
      const problems = looks.write({ ...edit, reset, why, who: callerId, by: nameOf(callerId) });
      if (problems.length > 0) {
        throw new Refusal(`Nothing was changed. Fix this and write again: ${problems.join(" ")}`);
      }
      // The state is read again because write returns only problems. The `!` relies on a write
      // without problems leaving a draft, after a reset too.
      const { layout, css, widgets } = looks.state().draft!;
      // Sums up the whole draft, not just this edit, so after `addCss` or `removeWidgets` the
      // agent sees what the parts came to together.
      const holds = [
        `layout: ${layout.rules.length} rule(s)`,
        `css: ${css.length} characters`,
        `widgets: ${widgets.map(({ id }) => id).join(", ") || "none"}`,
      ];
      return `The person is looking at it now, with Keep and Undo. The draft holds ${holds.join("; ")}. Tell them what you changed; it stays only if they keep it.`;
    },
  }),
});

/**
 * One line for the agent on how an earlier draft ended. Minutes are rounded and never below 0,
 * even if the clock was set back: 90 seconds give 2, 20 seconds give 0. An empty `why` leaves out
 * the quoted part. Only "undone" gets the warning, so that the agent doesn't bring back what was
 * turned down.
 */
function recently({ outcome, by, why, at }: LookOutcome, now: number): string {
  const minutes = Math.max(0, Math.round((now - at) / 60_000));
  const unwanted = " - the person did not want this; do not write it in again unless they ask";
  return `${outcome}${why && `: "${why}"`} (${by}, ${minutes} min ago)${outcome === "undone" ? unwanted : ""}`;
}
