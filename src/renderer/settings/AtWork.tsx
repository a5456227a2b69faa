/*
 * Settings for agents at work: keeping the computer awake, sleep after quiet minutes, limits on
 * subagents, and tidying up at the end. It keeps no state of its own; values come from the shared
 * preferences, and each change goes straight back as a patch. The two flags are given just the
 * name of their preference, while the number fields get a value and a handler from here.
 */
import { Flag } from "../state/Flag";
import { patchGroup, patchPrefs, usePrefs } from "../state/preferences";
import { SettingLine } from "../ui/Setting";
import { WholeNumber } from "./WholeNumber";

/** What holds for all agents while they run, and when the app ends. */
export function AtWork() {
  const prefs = usePrefs();
  // Without preferences there are no values to put into the fields, so the whole section stays
  // away.
  if (!prefs) return null;
  // Sleep takes up to 1,440 minutes, which is one day, and 0 turns it off. The subagent limits
  // start at 1, so neither can be set to none here. Each of those two fields patches its own key
  // in the `subagents` group and doesn't send the other.
  const { sleepIdleMinutes, subagents } = prefs;
  return (
    <>
      <h3>At work</h3>
      <p>What holds for all agents while they run.</p>
      <Flag
        of="keepAwake"
        name="Keep the computer awake"
        about="It doesn't go to sleep by itself while an agent works"
      />
      <SettingLine
        name="Put quiet agents to sleep"
        about="A sleeping agent needs no memory. Wake it, and it goes on with its conversation."
      >
        <WholeNumber
          label="Minutes of quiet"
          note="0 lets them run on."
          most={1_440}
          value={sleepIdleMinutes}
          onChange={(minutes) => patchPrefs({ sleepIdleMinutes: minutes })}
        />
      </SettingLine>
      <SettingLine name="Subagents" about="How far agents may share their work out to helpers">
        <div className="side-by-side">
          <WholeNumber
            label="At once under one agent"
            least={1}
            most={10}
            value={subagents.maxRunning}
            onChange={(maxRunning) => patchGroup("subagents", { maxRunning })}
          />
          <WholeNumber
            label="Levels of helpers"
            least={1}
            most={4}
            value={subagents.maxDepth}
            onChange={(maxDepth) => patchGroup("subagents", { maxDepth })}
          />
        </div>
      </SettingLine>
      <Flag
        of="wrapUp"
        name="Tidy up when Quillmoor ends"
        about="Commands that agents left running are stopped, and what they changed on their branches is committed"
      />
    </>
  );
}
