/*
 * Holds the office picture, or the agent grid in its place, with the terminals under or beside it.
 * Stage makes the office once, when it is first to be seen, and keeps it in state; after that,
 * effects only tell it whether it is shown and how much the terminals cover. The tip, the card and
 * the controls get the same office object, which is null until openOffice hands it over. The grid
 * leaves the office in existence and merely counts as a reason not to show it.
 */
import { type ComponentProps, type DragEvent, useEffect, useRef, useState } from "react";
import { select, showCard, showChat } from "../state/agentActions";
import { useAgentsHere, useCurrent } from "../state/agents";
import {
  countTerminals,
  hideOffice,
  setDrawerHeight,
  setTerminals,
  setTermSideWidth,
  showPanel,
  toggleTerminals,
  useLayout,
  useTerminalsOpen,
} from "../state/layout";
import { folderName, useFolder } from "../state/projects";
import { sideWidth, TerminalDrawer } from "../terminals/TerminalDrawer";
import { OutlineIcon } from "../ui/Icons";
import * as keyboard from "../ui/keyboard";
import { late } from "../ui/late";
import { keysOf } from "../ui/shortcuts";
import { Toolbar } from "../ui/Toolbar";
import type { OfficeWorld } from "../world/OfficeWorld";
import { openOffice } from "./office";
import { PlantTip } from "./PlantTip";
import { StageCard } from "./StageCard";

const GridArea = late(() => import("../grid/GridArea").then((grid) => grid.GridArea));

/**
 * The props are spread last, so a className given by a caller replaces these classes and isn't
 * added to them.
 */
const StageButton = (props: ComponentProps<"button">) => (
  <button type="button" className="lifts brightens sinks" {...props} />
);

/**
 * The zoom and fit buttons are drawn before the office exists, and do nothing until then. `bottom`
 * lifts the bar above the open terminals.
 */
function Controls({ office, bottom }: { office: OfficeWorld | null; bottom: number }) {
  const agents = useAgentsHere();
  const folder = useFolder();
  const terminals = useLayout((layout) => layout.termCount);
  const termOpen = useTerminalsOpen();
  return (
    <Toolbar label="Office and terminals" className="stage-ctl" style={{ bottom }}>
      <div className="group" role="group" aria-label="View">
        <StageButton aria-label="Zoom out" data-hint="Zoom out" onClick={() => office?.zoomBy(-1)}>
          −
        </StageButton>
        <StageButton aria-label="Zoom in" data-hint="Zoom in" onClick={() => office?.zoomBy(1)}>
          +
        </StageButton>
        <StageButton data-hint="Fill the window with the office" onClick={() => office?.fitOffice()}>
          Fit office
        </StageButton>
        <StageButton data-hint="Back to the default view with the grounds" onClick={() => office?.resetView()}>
          Reset
        </StageButton>
      </div>
      {agents.length > 0 && (
        <div className="group" role="group" aria-label="Office">
          <StageButton
            data-hint={`Stops the picture and gives the chat the whole window; a button on the left brings it back (${keysOf("office")})`}
            onClick={() => {
              hideOffice(true);
              keyboard.open();
            }}
          >
            <OutlineIcon name="hide" size={14} />
            Hide office
          </StageButton>
        </div>
      )}
      {folder && (
        <div className="group" role="group" aria-label="Terminals">
          <StageButton
            aria-pressed={termOpen}
            aria-controls="terminal-drawer"
            data-hint={`Show or hide the terminals in this project (${keysOf("terminals")})`}
            onClick={toggleTerminals}
          >
            <span className="mono" aria-hidden="true">
              {">_"}
            </span>
            Terminal
            {terminals > 0 && (
              <span className="count plain">
                {terminals}
                <span className="sr">{terminals === 1 ? " terminal" : " terminals"}</span>
              </span>
            )}
          </StageButton>
        </div>
      )}
    </Toolbar>
  );
}

function Drawer({ noOffice, windowWidth }: { noOffice: boolean; windowWidth: number }) {
  const folder = useFolder();
  const open = useTerminalsOpen();
  const termH = useLayout((layout) => layout.termH);
  const termSideW = useLayout((layout) => layout.termSideW);
  const current = useCurrent();
  return (
    <TerminalDrawer
      folder={folder}
      folderName={folderName(folder)}
      open={open}
      height={termH}
      onHeight={setDrawerHeight}
      side={noOffice}
      sideW={sideWidth(termSideW, windowWidth)}
      onSideW={setTermSideWidth}
      onHide={() => setTerminals(false)}
      onShow={() => setTerminals(true)}
      onCount={countTerminals}
      ask={current && { agentId: current.id, onAttached: showChat }}
    />
  );
}

interface StageProps {
  /** Only the terminals are left. */
  noOffice: boolean;
  /** Something lies over the whole window. */
  behind: boolean;
  windowWidth: number;
  /** The agent that the side panel shows. */
  inPanel?: string;
}

/** The office with its controls or the grid in its place, and the terminals under it. */
export function Stage({ noOffice, behind, windowWidth, inPanel }: StageProps) {
  const stage = useRef<HTMLDivElement>(null);
  const [office, setOffice] = useState<OfficeWorld | null>(null);
  const termH = useLayout((layout) => layout.termH);
  const termOpen = useTerminalsOpen();
  const grid = useLayout((layout) => layout.grid);
  // Only terminals that lie under the office take height from it; with the office hidden they
  // stand at the side and this is 0. When they are open at 240, the grid ends 240 above the bottom
  // and the controls sit at 250.
  const covered = termOpen && !noOffice ? termH : 0;
  const away = noOffice || behind || grid;

  // It takes longer than the rest of the window, so it is made when it is first seen.
  const [begun, setBegun] = useState(!away);
  // Setting state while rendering makes React render again at once, before any effect. The check
  // on `begun` stops that from looping. It is never set back, so hiding the office later doesn't
  // tear it down.
  if (!away && !begun) setBegun(true);

  useEffect(() => {
    if (!begun) return;
    // Whoever clicks a figure wants to see that agent, also after hiding the panel.
    const meet = (id: string) => {
      // The card is drawn for whichever agent is current, so the clicked one is selected as well
      // as shown.
      select(id);
      showPanel();
      showCard();
    };
    // The cleanup that openOffice returns is run by React on unmount. As `begun` changes just
    // once, from false to true, the office isn't opened again on other renders.
    return openOffice(stage.current!, meet, setOffice);
  }, [begun]);
  useEffect(() => office?.setShown(!away), [office, away]);
  useEffect(() => office?.setInset(covered), [office, covered]);

  const onDrop = (event: DragEvent) => {
    // Without this, and the same call on dragover, the browser would refuse the drop or open the
    // file itself.
    event.preventDefault();
    // The event counts from the window's corner and the office from the stage's: with the stage at
    // left 60, a drop at 500 is 440 in the office.
    const { left, top } = stage.current!.getBoundingClientRect();
    const agent = office?.agentAt(event.clientX - left, event.clientY - top) ?? null;
    // Copied before the import is awaited, since the browser empties dataTransfer once the event
    // handler has returned.
    const files = [...event.dataTransfer.files];
    void import("../chat/handFiles").then(({ handFiles }) => handFiles(agent, files));
  };

  // On the first render stage.current is still null, because refs are filled after it; later
  // renders pass the element. PlantTip gets no office while that is out of view, which also clears
  // a tip left open.
  return (
    <div className={`stack stage-wrap ${noOffice ? "off" : ""}`}>
      <div ref={stage} className="stage" onDragOver={(event) => event.preventDefault()} onDrop={onDrop} />
      <PlantTip office={away ? null : office} stage={stage.current} />
      <StageCard office={office} stage={stage} noOffice={noOffice || grid} drawerH={covered} />
      {grid ? (
        <div className="stage-grid" style={{ bottom: covered }}>
          <GridArea inPanel={inPanel} />
        </div>
      ) : (
        !noOffice && <Controls office={office} bottom={covered + 10} />
      )}
      <Drawer noOffice={noOffice} windowWidth={windowWidth} />
    </div>
  );
}
