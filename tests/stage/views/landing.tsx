/*
 * Shows the card for moving a branch onto its base, at each stage a move can reach. plan() makes
 * the commits to move, move() mounts the card with that plan as its answer, and the play step
 * presses the named buttons in turn.
 */
import { MoveBranch, type MovedBranch } from "../../../src/renderer/workflows/landing/MoveBranch";
import type { MovePlan, MoveResult } from "../../../src/shared/move";
import type { Scene } from "../stage";

const SUBJECTS = ["Round the total once, at the end", "Show discounts on the receipt", "Test carts with several taxes"];

/**
 * Each sha starts with a hex count from 161: i = 0 gives "a1c0ffee" and i = 1 gives "a2c0ffee",
 * padded with zeros to 40 characters. Subjects repeat after three.
 */
const plan = (count = SUBJECTS.length, more: Partial<MovePlan> = {}): MovePlan => ({
  branch: "qm/ann",
  base: "main",
  head: "f".repeat(40),
  already: 4,
  mine: Array.from({ length: count }, (_, i) => ({
    sha: `${(i + 161).toString(16)}c0ffee`.padEnd(40, "0"),
    subject: SUBJECTS[i % SUBJECTS.length]!,
  })),
  ...more,
});

/**
 * Blames the second commit, whose short sha is the a2c0ffe in the message, so the plan needs at
 * least two.
 */
const conflict = ({ mine }: MovePlan): MoveResult => ({
  ok: false,
  kind: "conflict",
  message: "a2c0ffe does not apply on main.",
  sha: mine[1]!.sha,
  subject: mine[1]!.subject,
  files: ["cart/total.ts", "cart/total.test.ts"],
});

/** The card as the end of a conversation holds it. */
function move(of: MovePlan, steps: string[] = [], answer: () => unknown = () => new Promise(() => {})): Scene {
  // Collects what onMoved reports; play puts it on window for a driver to read. By default the
  // move's answer never settles, which holds the "moving" scene in progress.
  const told: MovedBranch[] = [];
  return {
    answers: { "finish:move-plan": () => of, "finish:move": answer as () => MoveResult, "chat:send": () => {} },
    view: () => (
      <main style={{ width: Math.min(innerWidth, 620), padding: 16 }}>
        <MoveBranch
          agentId="agent-0"
          agentName="ann"
          branch="qm/ann"
          base="main"
          tag="NOT LANDABLE"
          title="This branch does not come from main's history: reset it onto main before landing"
          onMoved={(moved) => void told.push(moved)}
        />
      </main>
    ),
    async play() {
      Object.assign(window, { told });
      for (const step of steps) {
        // The answers wait until they are read.
        await new Promise((resolve) => setTimeout(resolve, 700));
        const all = [...document.querySelectorAll<HTMLElement>(".landing-card button")];
        // Matches the start of the button's text, so "Move 3" depends on a plan of three commits.
        // A step with no matching button is passed over.
        all.find(({ textContent }) => textContent?.startsWith(step))?.click();
      }
    },
  };
}

export const scenes: Record<string, Scene> = {
  unrelated: move(plan()),
  plan: move(plan(), ["Move onto"]),
  long: move(plan(45), ["Move onto"]),
  over: move(plan(0), ["Move onto"]),
  moving: move(plan(), ["Move onto", "Move 3"]),
  stopped: move(plan(), ["Move onto", "Move 3"], () => conflict(plan())),
  blocked: move(plan(1, { blocked: { kind: "uncommitted", count: 1 } }), ["Move onto"]),
};
