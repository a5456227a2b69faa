/*
 * Edits the rules text and saves it on every change. What is typed lies over the saved value until
 * its own save succeeds; then the field shows the shared preference again.
 */
import { useState } from "react";
import { patchPrefs, useSetting } from "../state/preferences";
import { TextField } from "../ui/Controls";
import { SettingLine } from "../ui/Setting";

const LONGEST = 4_000;

export function HouseRules() {
  const saved = useSetting("houseRules");
  /** Until it is saved. Then the field follows what other windows save, so nothing old is written over that. */
  const [typed, setTyped] = useState<string>();
  const type = async (text: string) => {
    setTyped(text);
    // Saves can overlap. If "a" is saved after "ab" was typed, the latest text differs and stays
    // in the field until "ab" is saved. A save that reports no success leaves the typed text there
    // too.
    if (await patchPrefs({ houseRules: text })) setTyped((latest) => (latest === text ? undefined : latest));
  };
  return (
    <>
      <h3>House rules</h3>
      <p>What every agent is told first, in every project.</p>
      <SettingLine name="Rules" about="Agents that are running hear of a change when they start again">
        <TextField
          className="house-rules"
          aria-label="House rules"
          placeholder="Commit in small steps. Write comments in plain English."
          maxLength={LONGEST}
          value={typed ?? saved}
          onChange={(text) => void type(text)}
        />
      </SettingLine>
    </>
  );
}
