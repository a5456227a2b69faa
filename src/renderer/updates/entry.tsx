/*
 * Tells of an update in a notice line and offers the release notes in a window that is loaded on
 * demand. The banner waits for the version last seen, from the preferences, and the running one,
 * from the app. It compares them, stores the running one as seen, and keeps the news in its own
 * state.
 */
import { useEffect, useState } from "react";
import type { AppInfo, ReleaseNotes } from "../../shared/providers";
import { open } from "../state/open";
import { patchPrefs, usePrefs } from "../state/preferences";
import type { View } from "../state/views";
import { LinkButton } from "../ui/Controls";
import { late } from "../ui/late";
import { NoticeLine } from "../ui/NoticeLine";
import { qm } from "../ui/qm";
import { justUpdated, learnsVersion } from "./versions";
import "./updates.css";

declare module "../state/open" {
  interface Openable {
    /** What is new in the running version. */
    whatsNew: { notes: ReleaseNotes };
  }
}

const WhatsNew = late(() => import("./WhatsNew").then((file) => file.WhatsNew));

/** Says once that the app is a newer one than the person knew. */
function UpdateBanner() {
  const seen = usePrefs((prefs) => prefs?.seenVersion);
  const [running, setRunning] = useState<AppInfo>();
  const [news, setNews] = useState(false);
  useEffect(() => {
    // If the app's info can't be had, no version is compared and no line shows.
    qm.appInfo().then(setRunning, () => {});
  }, []);
  useEffect(() => {
    if (seen === undefined || !running) return;
    const { version } = running;
    const updated = justUpdated(seen, version);
    // The news needs a flag of its own: the patch below makes both versions equal, so the next run
    // of this effect finds no update. Going back from 1.0.0 to 0.16.0 stores the version without
    // any news.
    if (updated) setNews(true);
    if (updated || learnsVersion(seen, version)) void patchPrefs({ seenVersion: version });
  }, [seen, running]);
  if (!news || !running) return null;
  const { version, notes } = running;
  return (
    <NoticeLine onDismiss={() => setNews(false)}>
      <span>Updated to Quillmoor {version}.</span>
      {notes && <LinkButton onClick={() => open("whatsNew", { notes })}>See what's new</LinkButton>}
    </NoticeLine>
  );
}

export const updates: View = { Notice: UpdateBanner, windows: { whatsNew: WhatsNew } };
