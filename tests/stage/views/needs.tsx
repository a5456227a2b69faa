import { useState } from "react";
import { InputDialog } from "../../../src/renderer/prompts/InputDialog";
import { NeedPanel } from "../../../src/renderer/prompts/NeedPanel";
import { type Need, type NeedActions, needKey } from "../../../src/renderer/state/needs";
import type { AskQuestion } from "../../../src/shared/events";
import type { Scene } from "../stage";

/** What was answered, for a test to look at. */
const answers: unknown[] = [];
/**
 * Gives a callback that records its call and returns nothing: `note("close")()` adds `["close"]`.
 * The list is never emptied here, so the entries of one page add up in the order of the calls.
 */
const note =
  (name: string) =>
  (...args: unknown[]) =>
    void answers.push([name, ...args]);
/**
 * The same record for actions that must return a promise. The entry is added during the call
 * itself, before the promise is awaited.
 */
const later =
  (name: string) =>
  async (...args: unknown[]) =>
    note(name)(...args);
/**
 * Being async, it rejects instead of throwing at the caller, so the prompt meets the failure where
 * it awaits the answer.
 */
const refuse = async () => {
  throw new Error("Could not answer the plan menu; answer it in the terminal.");
};

const actions: NeedActions = {
  trust: later("trust"),
  decide: note("decide"),
  plan: later("plan"),
  answer: later("answer"),
  menu: later("menu"),
  cancelMenu: later("cancelMenu"),
  cancelNeed: later("cancelNeed"),
};

/**
 * Spread into the permission requests below, which therefore share one id and differ in what they
 * ask.
 */
const card = { id: "card-1", agentId: "agent-0", sessionId: "s" };
/**
 * The doubled backslash yields a single one at the end of the first line, so the shown command is
 * one shell command continued over two lines.
 */
const command = `cd /home/kim/shop-worktrees/ann && npm test -- cart --run --reporter=verbose 2>&1 | tee /tmp/cart.log && \\
  grep -c "✓" /tmp/cart.log`;

export const QUESTIONS: AskQuestion[] = [
  {
    question: "Where should a discounted total be rounded?",
    header: "Rounding",
    multiSelect: false,
    options: [
      {
        label: "Once, at the end (Recommended)",
        description: "Matches the invoices; old carts change by at most a cent",
      },
      { label: "Per line", description: "As today, with the tax computed on the rounded lines" },
      { label: "Never", description: "Keep fractions of a cent until payment" },
    ],
  },
  {
    question: "Which parts should the new tests cover?",
    header: "Tests",
    multiSelect: true,
    options: [
      { label: "Discounts", description: "" },
      { label: "Taxes", description: "" },
      { label: "Refunds", description: "" },
    ],
  },
];

const plan = `## Round once, at the end

1. Drop the per-line rounding in \`cart/total.ts\`
2. Round the sum of net and tax once
3. Add a test with a **10 % discount** over three lines

Old carts are recomputed when they are opened.`;

export const NEEDS: Record<string, Need> = {
  trust: { kind: "trust", path: "/home/kim/shop-worktrees/ann" },
  permission: { kind: "permission", request: { ...card, tool: "Bash", detail: command } },
  hidden: {
    kind: "permission",
    request: { ...card, tool: "Bash", detail: `echo hi${"\n".repeat(25)}rm -r important` },
  },
  long: {
    kind: "permission",
    request: {
      ...card,
      tool: "Bash",
      detail: `${Array.from({ length: 60 }, (_, n) => `touch file-${n}.txt && \\`).join("\n")}\n  rm -r important`,
    },
  },
  file: {
    kind: "permission",
    request: {
      ...card,
      kind: "file",
      tool: "Edit",
      detail: "Edit: /srv/app/notes.txt\nReason: outside the workspace\n12 - old line\n12 + new line",
      options: ["Yes", "Yes, and don't ask again for this folder", "No"],
    },
  },
  plan: {
    kind: "plan",
    text: plan,
    options: ["Yes, and use auto mode", "Yes, manually approve edits", "Tell Claude what to change"],
  },
  question: { kind: "question", questions: QUESTIONS },
  menu: {
    kind: "menu",
    title: "You've hit your usage limit",
    context: "It resets at 3 pm.",
    options: ["Stop and wait for the limit to reset", "Switch to extra usage"],
    hint: "Enter to confirm · Esc to cancel",
  },
  panel: {
    kind: "menu",
    title: "Settings",
    context: `Estimated cost:         $0.0056
Total duration (API):   12s
Total code changes:     14 lines added, 2 lines removed
Usage by model:
claude-opus-5-6:        1.2k input, 40 output, 0 cache read, 0 cache write ($0.0056)`,
    options: [],
    hint: "←/→ to switch · esc to close",
  },
  ticks: {
    kind: "menu",
    title: "2 new MCP servers found in this project",
    context: "Select any you wish to enable.",
    options: ["[✔] shop-db", "[ ] deploy", "Enable selected"],
    hint: "Space to select · Enter to confirm · Esc to reject all",
  },
};

/** A need that a test exchanges for another one; questions and plans stay open meanwhile. */
function useNeed(need: Need): Need | undefined {
  const [shown, setShown] = useState<Need | undefined>(need);
  // One sheet for questions and one for plans, made at the first render and kept as long as the
  // component is mounted. A question that gives way to another need and comes back finds the same
  // object again.
  const [sheets] = useState({ question: {}, plan: {} });
  // Runs at each render, which does no harm as the setter stays the same. The clone gives the
  // prompt a new object each time and keeps the table unchanged. No name clears the prompt, and so
  // does an unknown one, since a clone of undefined is undefined.
  Object.assign(window, {
    setNeed: (name?: string) => setShown(name ? structuredClone(NEEDS[name]) : undefined),
    answers,
  });
  // Only these two kinds get a sheet. The need itself is copied, not changed.
  return shown?.kind === "question" || shown?.kind === "plan" ? { ...shown, sheet: sheets[shown.kind] } : shown;
}

/** A prompt as the chat shows it, under a message being typed. */
function Inline({ need }: { need: Need }) {
  // The text field is a sibling of the panel, so a draft in it outlives an exchanged or cleared
  // need. The panel is keyed, so React starts it afresh as soon as `needKey` gives another value.
  const shown = useNeed(need);
  return (
    <div
      style={{
        width: 620,
        maxWidth: "100%",
        margin: "0 auto",
        padding: 20,
        background: "var(--panel)",
        minHeight: "100%",
      }}
    >
      {shown && <NeedPanel key={needKey(shown)} need={shown} actions={actions} onFinishInTerminal={note("terminal")} />}
      <textarea className="field" aria-label="Message ann" defaultValue="" style={{ marginTop: 12 }} />
    </div>
  );
}

const inline = (need: Need): Scene => ({ view: () => <Inline need={need} /> });

function Dialog({ need, more, its }: { need: Need; more: number; its: NeedActions }) {
  const shown = useNeed(need);
  // Must come after the hook, as React needs the same hooks in each render, whether or not a need
  // is shown.
  if (!shown) return null;
  return (
    <InputDialog
      agentName="ann"
      need={shown}
      more={more}
      actions={its}
      onClose={note("close")}
      onFinishInTerminal={note("terminal")}
    />
  );
}

/**
 * `more` goes to the dialog as it is. `its` replaces the recording actions, as in the plan scene,
 * where sending an answer is refused.
 */
const dialog = (need: Need, more: number, its = actions): Scene => ({
  view: () => <Dialog need={need} more={more} its={its} />,
});

/**
 * The prefix keeps the dialogs from overwriting the inline scenes of the same needs, because later
 * keys win in an object.
 */
export const scenes: Record<string, Scene> = {
  ...Object.fromEntries(Object.entries(NEEDS).map(([name, need]) => [name, inline(need)])),
  "dialog-permission": dialog(NEEDS.permission!, 2),
  "dialog-question": dialog(NEEDS.question!, 0),
  "dialog-plan": dialog(NEEDS.plan!, 0, { ...actions, plan: refuse }),
};
