/*
 * Shows the settings pages with a list at the side and the picked page beside it. The panes come
 * from a shared registry and are put in group order; one picked id decides both the marked row and
 * the page shown. The `pane` prop sets that id at first and again whenever it changes, while
 * clicks change it in between.
 */
import { useEffect, useState } from "react";
import { LastingModal } from "../guard/GuardedModal";
import { open } from "../state/open";
import { PANE_GROUPS, type SettingsPane, settingsPanes } from "../state/settingsPanes";
import { moveFocus } from "../ui/arrowKeys";
import { OutlineIcon } from "../ui/Icons";
import { Room } from "../ui/Room";
import "./settings.css";

/**
 * Stands in for a pane's missing `useWaits`, so that PageRow can call the hook on every render
 * without a condition.
 */
const never = () => false;

function PageRow({ pane, shown, onShow }: { pane: SettingsPane; shown: boolean; onShow(): void }) {
  // `useWaits` is a hook that belongs to the pane. Rows are keyed by pane id, so a row keeps its
  // pane and with it the same hook.
  const { label, icon, useWaits = never } = pane;
  const waits = useWaits();
  return (
    <button type="button" className="list-row" aria-current={shown || undefined} onClick={onShow}>
      <OutlineIcon name={icon} />
      <span className="cut grow">{label}</span>
      {waits && <span className="text-ask dot waits" role="img" aria-label="Needs you" />}
    </button>
  );
}

/** The pages of all folders, by their groups. It opens at `pane`, else at the first. */
export function SettingsWindow({ pane, onClose }: { pane?: string; onClose(): void }) {
  // Order comes from PANE_GROUPS first and the registry second. A pane whose group isn't listed
  // there doesn't appear.
  const panes = PANE_GROUPS.flatMap((group) => settingsPanes().filter((one) => one.group === group));
  const [picked, setPicked] = useState(pane);
  // Open already, it is asked for another page.
  useEffect(() => setPicked(pane), [pane]);
  // An unknown or missing id falls back to the first page. With no panes at all this is undefined,
  // and the main area stays empty.
  const shown = panes.find(({ id }) => id === picked) ?? panes[0];
  // The page area is keyed by the pane's id, so another page mounts afresh and takes over no
  // scroll position or state.
  return (
    // Here the person gets rid of a look that makes the window unusable.
    <Room title="Settings" slim Frame={LastingModal} onClose={onClose}>
      <nav
        className="room-side pages"
        aria-label="Settings pages"
        onKeyDown={(event) => moveFocus(event, ".list-row:enabled")}
      >
        {PANE_GROUPS.map((group) => {
          // A group without panes gets no caption.
          const mine = panes.filter((one) => one.group === group);
          return (
            mine.length > 0 && [
              <span key={group} className="caption">
                {group}
              </span>,
              ...mine.map((one) => (
                <PageRow key={one.id} pane={one} shown={one === shown} onShow={() => setPicked(one.id)} />
              )),
            ]
          );
        })}
        <button
          type="button"
          className="list-row again"
          onClick={() => {
            onClose();
            open("setup");
          }}
        >
          Set up again…
        </button>
      </nav>
      <div key={shown?.id} className="room-main settings">
        {shown && <shown.Pane />}
      </div>
    </Room>
  );
}
