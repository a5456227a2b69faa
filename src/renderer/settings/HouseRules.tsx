import { useState } from "react";
import { patchPrefs, useProjects } from "../state/projects";
import { SettingLine } from "../ui/Setting";

const LONGEST = 4_000;

export function HouseRules() {
  const saved = useProjects(({ prefs }) => prefs?.houseRules ?? "");
  const [typed, setTyped] = useState(saved);
  return (
    <>
      <h3>House rules</h3>
      <p>What every agent is told first, in every project.</p>
      <SettingLine name="Rules" about="Agents that are running hear of a change when they start again">
        <textarea
          className="field house-rules"
          aria-label="House rules"
          placeholder="Commit in small steps. Write comments in plain English."
          maxLength={LONGEST}
          value={typed}
          onChange={({ target }) => {
            setTyped(target.value);
            void patchPrefs({ houseRules: target.value });
          }}
        />
      </SettingLine>
    </>
  );
}
