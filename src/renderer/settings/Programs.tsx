/*
 * Shows each agent program and git with their state and version, and lets the person enter where a
 * program is. The providers come from shared state, while the git result and the busy mark are
 * local to the page. Opening the page looks for git only; the button scans the providers again as
 * well.
 */
import { useEffect, useState } from "react";
import type { GitInfo } from "../../shared/code";
import type { ProviderSummary } from "../../shared/providers";
import { close, open } from "../state/open";
import { useSetting } from "../state/preferences";
import { placeProgram, scanProviders, useProviders } from "../state/providers";
import { Button, Labelled } from "../ui/Controls";
import { qm } from "../ui/qm";
import { SettingLine } from "../ui/Setting";
import { useTyped } from "./useTyped";

/**
 * As a Record over the state type, this table must name every state, so a new one won't compile
 * without its words.
 */
const STATES: Record<ProviderSummary["detection"]["state"], string> = {
  ready: "Ready",
  "needs-sign-in": "Not signed in",
  "not-installed": "Not installed",
};

/** Where an agent program is, and whether it can be used. */
function Program({ program }: { program: ProviderSummary }) {
  const { id, label, detection } = program;
  const saved = useSetting("providers")[id]?.path ?? "";
  // Edits start from the saved path, and a typed one goes to placeProgram. The result is spread
  // onto the input below.
  const field = useTyped(saved, (typed) => placeProgram(id, typed));
  // The hint is shown only while the program isn't ready. Missing parts are filtered out, so no
  // stray separator remains. The detected path is only the placeholder, so it isn't taken for a
  // path that the person entered.
  const { state, version, hint, path } = detection;
  return (
    <SettingLine
      name={label}
      about={[STATES[state], version, state === "ready" ? undefined : hint].filter(Boolean).join(" · ")}
      control={
        state !== "ready" && (
          <Button
            onClick={() => {
              // Settings closes first, then setup opens at this very program.
              close("settings");
              open("setup", { program: id });
            }}
          >
            Set up…
          </Button>
        )
      }
    >
      <Labelled
        label={`Where ${label} is`}
        note="Empty: Quillmoor looks for it. Agents take a change at their next start."
      >
        <input className="field mono" spellCheck={false} placeholder={path} maxLength={500} {...field} />
      </Labelled>
    </SettingLine>
  );
}

/** The programs that the app runs. */
export function Programs() {
  const providers = useProviders();
  // Undefined means not yet looked, and the git line stays hidden; null means not found, and the
  // line says so.
  const [git, setGit] = useState<GitInfo | null>();
  const [looking, setLooking] = useState(false);
  // A failed call counts as not found, so this promise doesn't reject and can be awaited with the
  // scan.
  const lookForGit = () => qm.gitInfo().then(setGit, () => setGit(null));
  // biome-ignore lint/correctness/useExhaustiveDependencies: once, and when asked to
  useEffect(() => void lookForGit(), []);
  const look = async () => {
    setLooking(true);
    // Both searches run side by side, and the button stays disabled until the slower one is done.
    await Promise.all([scanProviders(true), lookForGit()]);
    setLooking(false);
  };
  return (
    <>
      <h3>Programs</h3>
      <p>What agents run on. They work on your own logins there.</p>
      {providers?.map((program) => (
        <Program key={program.id} program={program} />
      ))}
      {git !== undefined && (
        <SettingLine
          name="git"
          about={git ? [git.version, git.bin].filter(Boolean).join(" · ") : "Not found: agents get no branches"}
        />
      )}
      <Button disabled={looking} onClick={() => void look()}>
        {looking ? "Looking…" : "Look again"}
      </Button>
    </>
  );
}
