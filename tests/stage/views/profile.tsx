// An agent's profile card: over the office in both sizes, in the side panel, and with long names.

import type { CardForm } from "../../../src/renderer/profile/cardPlace";
import { ProfileCard } from "../../../src/renderer/profile/ProfileCard";
import { App } from "../../../src/renderer/shell/App";
import { select, showCard } from "../../../src/renderer/state/agentActions";
import { showPanel, togglePanel } from "../../../src/renderer/state/layout";
import { queueReading } from "../../../src/renderer/state/world";
import type { AgentProfile } from "../../../src/shared/agents";
import { crew, makeAgents, reading, stir } from "../crew";
import type { Answers, Scene, Stage } from "../stage";
import { ACCOUNTS } from "../usage";

/**
 * Milliseconds in a day, so that 12 * DAY below is 1,036,800,000.
 */
const DAY = 86_400_000;
/**
 * hiredAt is counted back from the moment the module loads, so the agent was hired twelve days ago
 * whenever the scenes run. workedMs is 63.4 hours, or 228,240,000 ms.
 */
const done: AgentProfile = {
  hiredAt: Date.now() - 12 * DAY,
  hiredEstimated: false,
  workedMs: 63.4 * 3_600_000,
  turns: 214,
  tools: [
    ["Bash", 1204],
    ["Edit", 861],
    ["mcp__browser__take_a_screenshot_of_the_page", 77],
  ],
  files: 143,
  subagents: 9,
  commits: 38,
};

/**
 * The odd scene gives this one string to both answers and Forms, so the crew's data and the drawn
 * cards agree on the name.
 */
const ODD = "Żółć <b>&amp; 漢字 🦊";

/**
 * The crew is spread first, so the entries after it win. prefs:get calls the crew's own handler
 * and replaces only accounts; a crew without that handler would make the call throw.
 */
function answers(names?: string[]): Answers {
  const base = crew({ count: 3, names });
  return {
    ...base,
    "agent:profile": () => done,
    "prefs:get": async () => ({
      ...(await base["prefs:get"]!()),
      accounts: ACCOUNTS,
    }),
  };
}

const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));

/**
 * A scene's memory is spread after the default, so it can choose another agent than agent-0.
 */
const whole = (memory: Record<string, string> = {}, names?: string[], before = () => {}): Scene => ({
  answers: answers(names),
  memory: { "qm.selected": "agent-0", ...memory },
  view: () => <App />,
  async play(stage: Stage) {
    stir(stage, 3);
    await pause(2500);
    select("agent-0");
    showPanel();
    // Runs after showPanel and before showCard. For panel-closed this is togglePanel, which has to
    // find the panel open: called earlier, it would be undone by showPanel.
    before();
    showCard();
  },
});

/** All forms side by side. */
function Forms({ names }: { names?: string[] }) {
  const [agent] = makeAgents(1, undefined, names);
  const forms: CardForm[] = ["full", "compact", "docked"];
  return (
    <div style={{ display: "flex", flexWrap: "wrap", gap: 24, padding: 24, alignItems: "start" }}>
      {forms.map((form) => (
        // The cards over something keep their width, as in the app; the docked one fills its panel.
        <div
          key={form}
          style={{
            display: "flex",
            flex: form === "docked" ? "1 1 400px" : "none",
            maxHeight: form === "compact" ? 440 : 640,
          }}
        >
          <ProfileCard
            agent={agent!}
            variant={form}
            onClose={() => {}}
            onSize={form === "docked" ? undefined : () => {}}
          />
        </div>
      ))}
    </div>
  );
}

/**
 * The first three scenes run the whole app and reach the card through its state; forms and odd
 * draw the cards directly, without the app around them.
 */
export const scenes: Record<string, Scene> = {
  office: whole(),
  "office-hidden": whole({ "qm.officeHidden": "1" }),
  "panel-closed": whole({}, undefined, togglePanel),
  forms: {
    answers: answers(),
    view: () => <Forms />,
    // tokens comes after the spread, so it replaces the token counts of reading(4) and leaves its
    // other fields as they are.
    play: () => queueReading("agent-0", { ...reading(4), tokens: { input: 184_000, output: 9_300 } }),
  },
  odd: { answers: answers([ODD]), view: () => <Forms names={[ODD]} /> },
};
