/*
 * Puts the library into the app as a header button and the window that it opens. The button stays
 * when the library is off, only dimmed, because the window then leads to the setting that turns it
 * on.
 */
import { OpenButton } from "../state/OpenButton";
import { useSetting } from "../state/preferences";
import type { View } from "../state/views";
import { late } from "../ui/late";

/**
 * Adds a name to what open accepts. The button's opens and the key under windows have to be this
 * same name.
 */
declare module "../state/open" {
  interface Openable {
    /** Skills, instructions, prompts, and the playbooks that say which agents are told them. */
    library: object;
  }
}

const LibraryWindow = late(() => import("./LibraryWindow").then((file) => file.LibraryWindow));

function LibraryButton() {
  const enabled = useSetting("libraryEnabled");
  return (
    <OpenButton
      opens="library"
      icon="library"
      label={enabled ? "Playbook and tools" : "Playbook and tools (off)"}
      tip={
        enabled
          ? "Skills, instructions and the playbook that says what agents are told"
          : "The library and playbook are turned off. Open to turn them on in Settings."
      }
      dim={!enabled}
    />
  );
}

export const library: View = { Header: LibraryButton, windows: { library: LibraryWindow } };
