/*
 * Puts the hire button and the hire dialog into one view, linked by the open state under "hire".
 * The button toggles that state and reads it back for `aria-expanded`; the dialog gathers folder,
 * preferences, providers and roles from the shared stores and hands them to the form. Hiring and
 * saving a role are passed through as functions from the state modules.
 */
import { useEffect } from "react";
import { DEFAULT_PREFS } from "../../shared/preferences";
import { hire as hireAgent } from "../state/agentActions";
import { close, open, toggle, useOpen } from "../state/open";
import { usePrefs } from "../state/preferences";
import { useFolder } from "../state/projects";
import { useProviders } from "../state/providers";
import { reloadRoles, saveRole, useRoles } from "../state/roles";
import type { View } from "../state/views";
import { SmallMainButton } from "../ui/Controls";
import { DialogHead, Modal } from "../ui/Modal";
import { HireForm } from "./HireForm";

/**
 * Merges the "hire" key into the store's own interface, so that `toggle`, `useOpen` and `close`
 * accept it with types checked.
 */
declare module "../state/open" {
  interface Openable {
    hire: object;
  }
}

function HireButton() {
  const folder = useFolder();
  const hiring = useOpen("hire") !== undefined;
  return (
    <SmallMainButton aria-expanded={hiring} aria-haspopup="dialog" disabled={!folder} onClick={() => toggle("hire")}>
      + Agent
    </SmallMainButton>
  );
}

function HireDialog({ onClose }: { onClose(): void }) {
  const folder = useFolder();
  // Until the preferences are there, the form gets the defaults, and in the same way an empty
  // provider list.
  const prefs = usePrefs() ?? DEFAULT_PREFS;
  const providers = useProviders() ?? [];
  const roles = useRoles();
  // `void` discards the promise, because React takes what an effect returns for its cleanup
  // function.
  useEffect(() => void reloadRoles(), []);
  return (
    <Modal label="Hire an agent dialog" className="stack hire" onClose={onClose}>
      <DialogHead title="Hire an agent" onClose={onClose} />
      <HireForm
        folder={folder ?? ""}
        providers={providers.filter((one) => one.detection.state === "ready")}
        unready={providers.filter((one) => one.detection.state !== "ready")}
        onSetUp={(program) => {
          // The hire dialog goes first, then setup opens for the chosen program.
          close("hire");
          open("setup", { program });
        }}
        defaultProvider={prefs.defaults.provider || prefs.setup.defaultProvider}
        roles={roles}
        defaults={prefs.defaults}
        roleModels={prefs.roleModels}
        accounts={prefs.accounts}
        own={prefs.ownNames}
        onHire={hireAgent}
        onCancel={onClose}
        onSaveRole={saveRole}
      />
    </Modal>
  );
}

export const hire: View = { Header: HireButton, windows: { hire: HireDialog } };
