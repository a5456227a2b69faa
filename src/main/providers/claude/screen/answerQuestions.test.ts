/*
 * Plays whole answers through a make-believe menu and looks at what it took, not at which keys
 * came. The menu closes a loop: write changes its tab, cursor, ticks and typed words, screen draws
 * these as text, and answerQuestions has to read that text before it goes on. As every menu()
 * keeps its own state, each run starts with a fresh one.
 */
import { describe, expect, test } from "vitest";
import type { AskQuestion } from "../../../../shared/events";
import { late, usualKeys } from "../../fixture";
import type { ScreenIo } from "../../provider";
import { shown } from "../fixtures/screens";
import { claudeKeys } from "../keys";
import { answerQuestions } from "./answerQuestions";

const ask = (question: string, labels: string[], multiSelect = false): AskQuestion => ({
  question,
  header: question,
  multiSelect,
  options: labels.map((label) => ({ label, description: "" })),
});
/**
 * The first goes through choose, where Enter on a row answers; the second through tick, where
 * Space marks rows and Right leaves the page.
 */
const questions = [ask("Which colour?", ["Red", "Blue"]), ask("Which parts?", ["Doors", "Walls", "Roof"], true)];

/** The question menu of older versions, as a program that takes keys. `deaf` lets that many Enters fall through. */
function menu({ tab = 0, deaf = 0, submit = "Submit answers", begun = "" } = {}) {
  const pages = questions.map(({ options, multiSelect }) => ({
    options,
    multiSelect,
    ticked: new Set<number>(),
    typed: begun,
  }));
  const answers: (string | undefined)[] = [];
  let cursor = 1;
  let open = true;
  const go = (to: number) => {
    tab = Math.min(questions.length, Math.max(0, to));
    cursor = 1;
  };
  // Undefined on the tab behind the last question, 2 here: that is the review.
  const page = () => pages[tab];

  function draw() {
    if (!open) return "";
    const now = page();
    const labels = now
      ? [...now.options.map(({ label }) => label), now.typed || "Type something."]
      : [submit, "Cancel"];
    const row = (label: string, at: number) => {
      const tick = now?.multiSelect ? `[${now.ticked.has(at + 1) ? "✔" : " "}] ` : "";
      return `${cursor === at + 1 ? "❯" : " "} ${at + 1}. ${tick}${label}`;
    };
    const title = questions[tab]?.question ?? "Review your answers";
    // parseAsk finds the menu by the line with the arrows and ends its rows at the last one.
    // Without "Ask" in the bar it reports no row that ends the ticks.
    return ["←  ☐ Colour  ☐ Parts  ✔ Submit  →", "", title, "", ...labels.map(row), "", "Enter to select"].join("\n");
  }

  function press(keys: string) {
    const now = page();
    if (keys === "\x1b[A") cursor = Math.max(1, cursor - 1);
    else if (keys === "\x1b[B") cursor = Math.min((now?.options.length ?? 1) + 1, cursor + 1);
    else if (keys === "\x1b[C") go(tab + 1);
    else if (keys === "\x1b[D") go(tab - 1);
    else if (keys === " " && now?.multiSelect) {
      if (!now.ticked.delete(cursor)) now.ticked.add(cursor);
    } else if (keys === "\r") {
      // With 2, the third Enter is the first that counts.
      if (deaf-- > 0) return;
      // Row 1 sends whatever its label says, so an Enter pressed there in error would show as
      // "sent".
      if (!now) open = cursor !== 1;
      else {
        // What stands in the last row goes along with any other.
        const { label } = now.options[cursor - 1] ?? {};
        // The row for own words has no label, so there the typed text stands alone.
        answers[tab] = [label, now.typed].filter(Boolean).join(" and ");
        go(tab + 1);
      }
    } else if (now && keys === claudeKeys.clearInput) now.typed = "";
    else if (now && cursor > now.options.length) now.typed += keys;
  }

  const io: ScreenIo = { screen: () => shown(draw()), write: press, async sleep() {}, bound: usualKeys };
  // Ticks are row numbers in the order they were set: picks 0 and 2 become [1, 3].
  const chosen = () => [answers[0], [...pages[1]!.ticked], open ? "open" : "sent"];
  return { io, chosen };
}

describe("answering questions", () => {
  test.each([
    ["from the first tab", {}],
    ["when the person had gone to the second", { tab: 1 }],
    ["when the menu lets the first Enters fall through", { deaf: 2 }],
  ])("%s", async (_when, state) => {
    const { io, chosen } = menu(state);
    expect(await answerQuestions(io, questions, [{ picks: [1] }, { picks: [0, 2] }])).toBe(true);
    expect(chosen()).toEqual(["Blue", [1, 3], "sent"]);
  });

  test.each([
    ["late", 0, 1_300],
    ["very late", 0, 3_500],
    ["late, and not the first Enters", 2, 2_000],
  ])("as they were picked, also when the program takes keys %s", async (_how, deaf, byMs) => {
    // Red is where the cursor starts; Blue needs a move down first.
    for (const [first, colour] of ["Red", "Blue"].entries()) {
      const { io, chosen } = menu({ deaf });
      const slow = late(io, byMs);
      expect(await answerQuestions(slow, questions, [{ picks: [first] }, { picks: [0, 2] }])).toBe(true);
      // Time for a key that is still under way to land: one too many could change what was chosen.
      await slow.sleep(10_000);
      expect(chosen()).toEqual([colour, [1, 3], "sent"]);
    }
  });

  test("with words of one's own, in which no key can hide", async () => {
    const { io, chosen } = menu();
    // To a terminal the \r is Enter, and the escape sequence ends a bracketed paste.
    const other = " dark\r\x1b[201~green ";
    expect(await answerQuestions(io, questions, [{ picks: [], other }, { picks: [1] }])).toBe(true);
    expect(chosen()).toEqual(["dark green", [2], "sent"]);
  });

  test("without what stood there before: a message may have come into the question", async () => {
    for (const [answer, said] of [
      [{ picks: [1] }, "Blue"],
      [{ picks: [], other: "green" }, "green"],
    ] as const) {
      // Left in place, the old words would give "Blue and fix the door" or "fix the doorgreen".
      const { io, chosen } = menu({ begun: "fix the door" });
      expect(await answerQuestions(io, questions, [{ ...answer, picks: [...answer.picks] }, { picks: [0] }])).toBe(
        true,
      );
      expect(chosen()[0]).toBe(said);
    }
  });

  test.each([
    ["an answer is missing", {}, [{ picks: [0] }]],
    ["the typed answer is empty", {}, [{ picks: [], other: "\x07" }, { picks: [0] }]],
    ["no option was picked", {}, [{ picks: [] }, { picks: [0] }]],
  ])("presses no Enter when %s", async (_why, state, answers) => {
    const { io, chosen } = menu(state);
    expect(await answerQuestions(io, questions, answers)).toBe(false);
    expect(chosen()).toEqual([undefined, [], "open"]);
  });

  test("leaves a last page open that doesn't offer to submit", async () => {
    // The title still makes it a review, so only the label of row 1 holds Enter back.
    const { io, chosen } = menu({ submit: "Start over" });
    expect(await answerQuestions(io, questions, [{ picks: [0] }, { picks: [0] }])).toBe(false);
    expect(chosen()).toEqual(["Red", [1], "open"]);
  });
});
