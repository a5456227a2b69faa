import { type ComponentType, Fragment } from "react";
import { close, type OpenName, useAllOpen } from "../state/open";
import { Opening } from "../ui/Modal";
import { Each } from "./Each";
import { VIEWS } from "./views";

type Window = ComponentType<{ onClose(): void }>;

// A dialog that moves in the page closes: they are drawn in this order, and lie over each other in that of their opening.
const WINDOWS = VIEWS.flatMap(({ windows = {} }) => Object.entries(windows)) as [OpenName, Window][];

/** Everything that opens over the window. */
export function Dialogs() {
  const all = useAllOpen();
  return (
    <>
      <Each of="Over" />
      {WINDOWS.map(([name, Window]) => {
        const opened = all.find((one) => one.name === name);
        if (!opened) return <Fragment key={name} />;
        return (
          <Opening key={name} value={opened}>
            <Window {...opened.data} onClose={() => close(name)} />
          </Opening>
        );
      })}
    </>
  );
}
