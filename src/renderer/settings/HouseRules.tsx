import { useState } from "react";
import { patchPrefs, useProjects } from "../state/projects";
import { SettingLine } from "../ui/Setting";

const LONGEST = 4_000;

export function HouseRules() {
  const saved = useProjects(({ prefs }) => prefs?.houseRules ?? "");
  /** While the keyboard is here. Otherwise the field follows what other windows save, so nothing old is written over it. */
  const [typed, setTyped] = useState<string>();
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
          value={typed ?? saved}
          onChange={({ target }) => {
            setTyped(target.value);
            void patchPrefs({ houseRules: target.value });
          }}
          onBlur={() => typed === saved && setTyped(undefined)}
        />
      </SettingLine>
    </>
  );
}
