import type { HireOptions } from "../../shared/agents";
import type { Preferences, PreferencesPatch, WorkspaceList } from "../../shared/projects";
import type { ProviderSummary } from "../../shared/providers";

interface SetupProps {
  providers: ProviderSummary[];
  prefs: Preferences;
  onPrefs(patch: PreferencesPatch): void;
  workspaces: WorkspaceList | undefined;
  folder: string | null;
  onPick(): void;
  onOpen(path: string): void;
  /** Looks for the programs again. */
  onRescan(): Promise<void>;
  /** Fails with the refusal. */
  onHire(options: HireOptions, name: string, crew: boolean): Promise<void>;
  onClose(): void;
  /** It was asked for again; the first time it can't be closed without a choice. */
  reopened: boolean;
  /** The program to begin with. */
  program?: string;
}

/** The first steps: a program, a folder, the first agent. */
export function Setup({ onPrefs, prefs, onClose }: SetupProps) {
  return (
    <section aria-label="Set up" style={{ display: "grid", placeItems: "center", height: "100%" }}>
      <button
        type="button"
        className="btn primary"
        onClick={() => {
          onPrefs({ setup: { ...prefs.setup, done: true } });
          onClose();
        }}
      >
        Begin
      </button>
    </section>
  );
}
