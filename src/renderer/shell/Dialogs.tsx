import { useContext } from "react";
import { DEFAULT_PREFS } from "../../shared/preferences";
import { DEFAULT_PROVIDER } from "../../shared/providers";
import { HireForm } from "../hire/HireForm";
import { Palette } from "../palette/Palette";
import { ShortcutsSheet } from "../palette/ShortcutsSheet";
import { Switcher, useSwitcher } from "../palette/Switcher";
import { WorkspacePicker } from "../projects/WorkspacePicker";
import { InputDialog } from "../prompts/InputDialog";
import { agentsHere, useAgent, useCurrent, useTeam } from "../state/agents";
import { close, open, useDialogs } from "../state/dialogs";
import { useHeld, useNeeds } from "../state/held";
import { takeFocus } from "../state/layout";
import { folderNow, useFolder, useInLobby, useProjects } from "../state/projects";
import { AskContext } from "../ui/AskContext";
import { DialogHead, Modal } from "../ui/Modal";
import { qm } from "../ui/qm";
import { run } from "../ui/toasts";
import {
  finishInTerminal,
  forgetProject,
  hire,
  needActions,
  openProject,
  pickFolder,
  saveRole,
  select,
} from "./actions";
import { tilesOf } from "./switchTiles";

function Hire() {
  const folder = useFolder();
  const { prefs, providers = [], roles } = useProjects();
  const onClose = () => close("hiring");
  return (
    <Modal label="Hire an agent dialog" className="hire" onClose={onClose}>
      <DialogHead title="Hire an agent" onClose={onClose} />
      <HireForm
        folder={folder ?? ""}
        providers={providers.filter((one) => one.detection.state === "ready")}
        unready={providers.filter((one) => one.detection.state !== "ready")}
        onSetUp={(setupFor) => open({ hiring: false, setupAgain: true, setupFor })}
        defaultProvider={prefs?.defaults.provider || prefs?.setup.defaultProvider || ""}
        roles={roles}
        defaults={prefs?.defaults ?? DEFAULT_PREFS.defaults}
        roleModels={prefs?.roleModels ?? {}}
        accounts={prefs?.accounts ?? []}
        own={prefs?.ownNames ?? {}}
        onHire={hire}
        onCancel={onClose}
        onSaveRole={saveRole}
      />
    </Modal>
  );
}

function Lobby() {
  const ask = useContext(AskContext);
  const workspaces = useProjects((store) => store.workspaces);
  const shown = useInLobby();
  if (!workspaces || !shown) return null;
  return (
    <WorkspacePicker
      workspaces={workspaces}
      onOpen={openProject}
      onPick={pickFolder}
      onForget={(path) => forgetProject(path, ask)}
    />
  );
}

function Waiting({ id }: { id: string }) {
  const needs = useNeeds(id);
  const name = useAgent(id)?.name ?? "agent";
  if (!needs[0]) return null;
  return (
    <InputDialog
      agentName={name}
      need={needs[0]}
      more={needs.length - 1}
      actions={needActions(id)}
      onClose={() => close("dialogFor")}
      onFinishInTerminal={() => finishInTerminal(id)}
    />
  );
}

function Commands() {
  const agent = useCurrent();
  const remote = useHeld(({ remotes }) => remotes[agent?.id ?? ""]);
  const canRemote = useProjects(
    ({ providers }) =>
      providers?.find((one) => one.id === (agent?.provider ?? DEFAULT_PROVIDER))?.capabilities.remote === true,
  );
  if (!agent) return null;
  return (
    <Palette
      agentId={agent.id}
      agentName={agent.name}
      remote={canRemote ? (remote ?? { state: "off" }) : undefined}
      onClose={() => {
        close("palette");
        takeFocus();
      }}
      onRun={(name, args) => run(() => qm.runCommand(agent.id, name, args))}
    />
  );
}

const live = () => ({
  agents: agentsHere(),
  workspaces: useProjects.getState().workspaces?.items ?? [],
  selected: useTeam.getState().selected,
  folder: folderNow(),
});
const go = { agent: select, space: openProject };

function SwitchBar() {
  const { flight, pick } = useSwitcher(live, go);
  if (!flight?.shown) return null;
  const title = flight.kind === "agents" ? "Switch agent" : "Switch project";
  return <Switcher kind={flight.kind} title={title} tiles={tilesOf(flight)} at={flight.at} onPick={pick} />;
}

/** Everything that opens over the window. */
export function Dialogs() {
  const { hiring, palette, shortcuts, dialogFor } = useDialogs();
  return (
    <>
      <SwitchBar />
      <Lobby />
      {dialogFor && <Waiting id={dialogFor} />}
      {shortcuts && <ShortcutsSheet onClose={() => close("shortcuts")} />}
      {palette && <Commands />}
      {hiring && <Hire />}
    </>
  );
}
