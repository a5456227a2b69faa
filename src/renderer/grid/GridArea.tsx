/*
 * Draws a toolbar and below it either the overview of all agents or the pane grid: the grid stands
 * there while the slot has a layout. The component keeps no state of its own. Its buttons read the
 * store at the click, through slotNow and rootNow, and write a new tree back with setRoot, so a
 * change since the last render isn't lost. The two actions that clear the grid go through
 * endShells first.
 */
import { useContext } from "react";
import { useAgentsHere, useTeam } from "../state/agents";
import { AskContext } from "../ui/AskContext";
import { SmallButton } from "../ui/Controls";
import { Toolbar } from "../ui/Toolbar";
import { endShells } from "./endShells";
import { Overview } from "./Overview";
import { PaneGrid } from "./PaneGrid";
import { conversationsRoot, shellsIn } from "./slots";
import { addShell, rootBefore, rootNow, setRoot, showOverview, slotNow, useSlot } from "./store";
import { add, addAll, even, tilesOf } from "./tiling";
import "./grid.css";

/** What stands in the office's place: all agents at a glance, or conversations and terminals side by side. */
export function GridArea({ inPanel }: { inPanel?: string }) {
  const agents = useAgentsHere();
  const { layout, views } = useSlot();
  const ask = useContext(AskContext);
  // The act is handed over, not called, so it runs only when endShells calls it. The shells are
  // looked up at the click, so one added after the last render counts too.
  const ending = (act: () => void) => () => void endShells(shellsIn(slotNow().layout), ask, act);
  const toConversations = () => {
    // Read without subscribing, as the selection matters only at the click. If the selected agent
    // isn't among those here, the first one is opened, and without agents none.
    const { selected } = useTeam.getState();
    const open = agents.find(({ id }) => id === selected) ?? agents[0];
    // A layout that is already there stays, so pressing the button again doesn't rebuild the grid.
    if (!layout) setRoot(conversationsRoot(rootBefore(), open?.id));
  };
  return (
    <section className="grid-area" aria-label="Grid">
      <Toolbar label="Grid layout" className="grid-bar">
        <div className="seg">
          <button
            type="button"
            aria-pressed={!layout}
            title="Every agent as a tile with the last lines of its terminal"
            onClick={ending(() => slotNow().layout && showOverview())}
          >
            Overview
          </button>
          <button
            type="button"
            aria-pressed={layout !== null}
            title="Conversations and terminals side by side: drag them in from the list, and the grid fits itself to them"
            onClick={toConversations}
          >
            Conversations
          </button>
        </div>
        <span className="grow" />
        {layout && (
          <>
            <SmallButton
              title="Put every agent in the grid"
              onClick={() =>
                setRoot(
                  addAll(
                    rootNow(),
                    agents.map(({ id }) => id),
                  ),
                )
              }
            >
              Add all
            </SmallButton>
            <SmallButton title="A terminal in the project folder" onClick={() => void addShell(add)}>
              + Terminal
            </SmallButton>
            <SmallButton
              title="Give every tile an equal share of the space again"
              onClick={() => setRoot(even(tilesOf(rootNow())))}
            >
              Even out
            </SmallButton>
            <SmallButton
              title="Take everything out of the grid (agents keep working)"
              onClick={ending(() => setRoot(null))}
            >
              Empty grid
            </SmallButton>
          </>
        )}
      </Toolbar>
      {layout ? <PaneGrid layout={layout} views={views} agents={agents} inPanel={inPanel} /> : <Overview />}
    </section>
  );
}
