/*
 * Fetches a preview of what a new agent would be told for a folder and program, and shows it as
 * counts with an expandable text. The preview is fetched again when the setting, folder or program
 * changes, and on each playbook event while the library is enabled.
 */
import { useEffect, useState } from "react";
import type { OpeningPreview, RuleMode } from "../../shared/library/playbook";
import { useSetting } from "../state/preferences";
import { folderName } from "../state/projects";
import { LinkButton } from "../ui/Controls";
import { qm } from "../ui/qm";

/** What the project's playbook tells a new agent. */
export function PlaybookNote({ folder, program }: { folder: string; program: string }) {
  const enabled = useSetting("libraryEnabled");
  const [preview, setPreview] = useState<OpeningPreview>();
  const [open, setOpen] = useState(false);
  useEffect(() => {
    let current = true;
    // Once the cleanup has run, a late answer for the previous folder or program is dropped here
    // instead of overwriting the newer one.
    const take = (told?: OpeningPreview) => current && setPreview(told);
    // A failed request clears the preview, so the note disappears rather than showing old rules.
    const look = () => void qm.library.preview(folder, program).then(take, () => take());
    if (enabled) look();
    else take();
    const stop = enabled ? qm.onPlaybook(look) : undefined;
    return () => {
      current = false;
      stop?.();
    };
  }, [enabled, folder, program]);

  const { rules = [], core, coreTokens } = preview ?? {};
  // Also covers the time before an answer: no preview gives an empty `rules`, and `every` is true
  // for an empty list.
  if (rules.every(({ mode }) => mode === "off")) return null;
  const count = (mode: RuleMode) => rules.filter((rule) => rule.mode === mode).length;
  return (
    <section className="playbook-note" aria-label="The library for this agent">
      <p>
        <b>Uses the {folderName(folder)} playbook.</b> {count("always")} told every time, {count("on-demand")} pointed
        at. About {coreTokens} tokens at the start.{" "}
        <LinkButton aria-expanded={open} onClick={() => setOpen(!open)}>
          {open ? "Hide what it is told" : "See what it is told"}
        </LinkButton>
      </p>
      {open && <pre className="printed">{core || "(nothing: no rules apply here)"}</pre>}
    </section>
  );
}
