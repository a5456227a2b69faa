/*
 * Lays out the top bar: the product's name and the parts other folders bring on the left, then a
 * gap that grows, then more parts and the buttons for panel and full screen. Whether the panel
 * shows is decided by the caller; the button here just asks for the switch.
 */
import { PixelWord } from "../pixel/PixelImage";
import { toggleBars, togglePanel, useLayout } from "../state/layout";
import { whole } from "../ui/device";
import { FullscreenButton, IconButton } from "../ui/Icons";
import { keysOf } from "../ui/shortcuts";
import { Toolbar } from "../ui/Toolbar";
import { Each } from "./Each";

/** The bar across the top. `panel` says whether the side panel shows, `panelStays` that it can't be hidden now. */
export function Header({ panel, panelStays }: { panel: boolean; panelStays: boolean }) {
  const barsOff = useLayout((layout) => layout.barsOff);
  // Names what a click would do, not how things stand.
  const panelLabel = panel ? "Hide panel" : "Show panel";
  return (
    <Toolbar as="header" label="Window">
      <span className="product">
        <PixelWord text="quillmoor" scale={whole(1.6)} />
      </span>
      <Each of="Header" />
      <span className="grow" />
      <Each of="HeaderEnd" />
      <IconButton icon="panel" label={panelLabel} expanded={panel} disabled={panelStays} onClick={togglePanel} />
      <FullscreenButton hidden={barsOff} keys={keysOf("full-screen")} onToggle={toggleBars} />
    </Toolbar>
  );
}
