import { MainButton } from "../ui/Controls";
import { Empty } from "../ui/Room";

/** In place of all that the library shows while it is off. */
export const LibraryOff = ({ onOpenSettings }: { onOpenSettings(): void }) => (
  <section className="library-off" aria-label="The library is off">
    <Empty
      icon="library"
      title="The library and playbook are turned off"
      action={<MainButton onClick={() => onOpenSettings()}>Open Settings → Features</MainButton>}
    >
      Agents are told nothing from them, and they can't be changed here until you turn them on. Your items and playbooks
      are kept as they are.
    </Empty>
  </section>
);
