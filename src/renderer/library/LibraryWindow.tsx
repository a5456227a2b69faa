/*
 * Shows the library window: tabs above one section, or a notice in their place while the library
 * is turned off. The section is kept in the showing store, so a tab press writes it there and the
 * window draws again from it. The close button, Esc and the way to the settings all go through one
 * close function, which asks about an unsaved draft first. While the library is on, the pane below
 * the tabs loads items and playbooks for the current folder.
 */
import { type ComponentType, useEffect, useRef } from "react";
import { open } from "../state/open";
import { useSetting } from "../state/preferences";
import { useFolder } from "../state/projects";
import { useProviders } from "../state/providers";
import { Tabs } from "../ui/Controls";
import { useEsc } from "../ui/popups";
import { Room } from "../ui/Room";
import { AgyChip } from "./AgyChip";
import { RemoveCallout } from "./item/RemoveCallout";
import { loadAll, loadHolders, startLibrary, useLibrary } from "./known";
import { LibraryOff } from "./LibraryOff";
import { McpTab } from "./mcp/McpTab";
import { ToolsTab } from "./mcp/ToolsTab";
import { PlaybookSection } from "./playbook/PlaybookSection";
import { followPlaybooks, usePlaybookVersion } from "./playbook/playbooks";
import { RestartChip } from "./playbook/RestartChip";
import { SkillsSection } from "./SkillsSection";
import { show, showAfresh, useLeaveDraft, useShowing } from "./showing";
import { UsageSection } from "./usage/UsageSection";
import "./library.css";

interface Section {
  /**
   * The name kept in the showing store for the section. With a name that no entry has, the pane
   * would show no section.
   */
  value: string;
  label: string;
  View: ComponentType;
  /** It goes on while another one shows: something in it may be under way. */
  lasts?: boolean;
}

/**
 * The tabs come in this order. Only Skills is mounted from the start and merely hidden, so its
 * component state outlives a change of tab; the others are mounted when picked and lose theirs
 * when left.
 */
const SECTIONS: readonly Section[] = [
  { value: "skills", label: "Skills", View: SkillsSection, lasts: true },
  { value: "mcp", label: "MCP servers", View: McpTab },
  { value: "tools", label: "Tools", View: ToolsTab },
  { value: "playbook", label: "Playbook", View: PlaybookSection },
  { value: "reach", label: "Usage", View: UsageSection },
];

/** Where the person looks after what agents are told, and may use. */
export function LibraryWindow({ onClose }: { onClose(): void }) {
  const enabled = useSetting("libraryEnabled");
  // Until the providers are known this is undefined, and no chip is drawn.
  const agyMissing = useProviders((providers) =>
    providers?.some(({ id, detection, mail }) => id === "agy" && detection.state === "ready" && mail === "missing"),
  );
  const section = useShowing((showing) => showing.section);
  const body = useRef<HTMLDivElement>(null);
  const leave = useLeaveDraft();
  // The function is returned, not called: React runs it as the clean-up when the window goes.
  useEffect(() => showAfresh, []);

  // Resolves to whether the window was closed. If the person stays with the draft, leave gives
  // false, onClose isn't called and openSettings opens nothing.
  const close = async () => {
    const left = await leave();
    if (left) onClose();
    return left;
  };
  // The browser would close the dialog over what is being written.
  useEsc(body, () => void close());
  const openSettings = async () => {
    if (await close()) open("settings");
  };

  return (
    <Room
      title="Playbook and tools"
      className="library"
      lead="Skills, instructions and prompts kept once, for every program. A playbook says which an agent is told and when."
      closeLabel="Close Playbook and tools"
      onClose={() => void close()}
      bar={
        enabled && (
          <>
            <Tabs
              label="Library sections"
              value={section}
              choices={SECTIONS}
              onChange={(value) => show({ section: value })}
            />
            <span className="end">
              <RestartChip />
              {agyMissing && <AgyChip onOpen={() => void openSettings()} />}
            </span>
          </>
        )
      }
    >
      <div ref={body} className="grow stack library-body">
        {enabled ? <LibraryPane section={section} /> : <LibraryOff onOpenSettings={() => void openSettings()} />}
      </div>
    </Room>
  );
}

function LibraryPane({ section }: { section: string }) {
  const folder = useFolder() ?? undefined;
  const version = usePlaybookVersion();
  useEffect(() => startLibrary(folder), [folder]);
  useEffect(() => followPlaybooks(folder), [folder]);
  const before = useRef(section);
  // Skills stays mounted behind other tabs, so coming back to it doesn't mount it again and the
  // loading has to be started here. The ref holds the section of the run before: at first both are
  // equal and nothing is loaded. From skills to mcp and back, only the second change loads.
  useEffect(() => {
    if (before.current !== section && section === "skills") void loadAll();
    before.current = section;
  }, [section]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another playbook leaves agents behind
  useEffect(() => void loadHolders(), [version]);
  return (
    <>
      <SilentPlugins />
      <RemoveCallout />
      {SECTIONS.map(
        ({ value, View, lasts }) =>
          (lasts || value === section) && (
            <div key={value} className="library-section" hidden={value !== section}>
              <View />
            </div>
          ),
      )}
    </>
  );
}

/** Agents that went on without the library, because their program couldn't reach it. */
function SilentPlugins() {
  const silent = useLibrary((known) => known.silent);
  return (
    <section className="library-notices" aria-label="Things to know">
      {silent.length > 0 && (
        <p role="status">
          <strong>
            The library plugin could not reach the office for {silent.map(({ name }) => name).join(", ")}.
          </strong>{" "}
          agy carried on without a library line, and what it reads is not counted. Check that the plugin is installed
          under Message box, and that Quillmoor was running when the agent started.
        </p>
      )}
    </section>
  );
}
