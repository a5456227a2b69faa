/*
 * Draws the tiling tree as panes next to a list of agents and terminals to add. The tree lives in
 * the store: clicks, drops and gutters compute a new one from rootNow() and hand it to setRoot,
 * and the panes are then placed by the shares in it. Only the drop mark and the opened profile
 * card are state in here. The agent in the side panel keeps its tile in the tree, but the pane is
 * hidden and its space collapsed.
 */
import { type CSSProperties, type DragEvent, memo, type RefObject, useCallback, useRef, useState } from "react";
import type { ListedAgent } from "../../shared/agents";
import { gridCardSpot } from "../profile/cardPlace";
import { ProfileCard } from "../profile/ProfileCard";
import { useStanding } from "../state/attention";
import { folderName, useFolder } from "../state/projects";
import { isShell } from "../text/terminal/shells";
import { followPointer } from "../ui/Grip";
import { SideSizer, useSideWidth } from "../ui/SideSizer";
import { AGENT_DRAG, droppedOf, isForGrid, NEW_TERMINAL_DRAG, startDrag, zoneAt } from "./drop";
import type { GridLayout, Views } from "./slots";
import { addShell, present, rootNow, setRoot } from "./store";
import { AgentTile, ShellTile } from "./Tile";
import {
  add,
  addAll,
  collapse,
  type PlacedSplit,
  place,
  type Rect,
  rectsOf,
  resizeAt,
  splitsOf,
  type Tree,
  tilesOf,
  type Zone,
} from "./tiling";

/**
 * Left free on each side of a tile, so two neighbours stand 8 pixels apart.
 */
const GAP = 4;
/**
 * Wider than the 8 pixels between two tiles, so the handle reaches one pixel over each of them.
 */
const GUTTER = 10;
/**
 * What one arrow key moves, as a share of the split: from 0.5 to 0.52.
 */
const STEP = 0.02;

const percent = (share: number) => `${share * 100}%`;
/** With its gap to each side. */
const boxOf = ({ x, y, w, h }: Rect): CSSProperties => ({
  left: `calc(${percent(x)} + ${GAP}px)`,
  top: `calc(${percent(y)} + ${GAP}px)`,
  width: `calc(${percent(w)} - ${2 * GAP}px)`,
  height: `calc(${percent(h)} - ${2 * GAP}px)`,
});

const Source = memo(({ agent, inGrid, hidden }: { agent: ListedAgent; inGrid: boolean; hidden: boolean }) => {
  const { id, name } = agent;
  const { word, activity } = useStanding(id);
  const hint = inGrid
    ? `${name} is in the grid${hidden ? ", and open in the side panel for now" : ""}`
    : `Add ${name} to the grid, or drag it in`;
  const onClick = () => {
    // An agent that has a tile isn't added again: the click brings that tile into view instead.
    // The id is escaped because it becomes part of a selector.
    if (!inGrid) return setRoot(addAll(rootNow(), [id]));
    const tile = document.querySelector<HTMLElement>(`.pane[data-tile="${CSS.escape(id)}"]`);
    tile?.scrollIntoView({ block: "nearest" });
  };
  return (
    <button
      type="button"
      className="across lifts source"
      data-activity={activity}
      aria-pressed={inGrid}
      title={hint}
      draggable
      onDragStart={(event) => startDrag(event, AGENT_DRAG, id, "copyMove")}
      onClick={onClick}
    >
      <span className="dot" />
      <span className="cut grow">{name}</span>
      <small className="at-end">{inGrid ? (hidden ? "in panel" : "in grid") : word}</small>
    </button>
  );
});

interface SourcesProps {
  agents: readonly ListedAgent[];
  tiles: readonly string[];
  /**
   * The agent in the side panel. It may have no tile at all, so a source counts as hidden only if
   * it is in the grid too.
   */
  hidden?: string;
  style?: CSSProperties;
}

function Sources({ agents, tiles, hidden, style }: SourcesProps) {
  const name = folderName(useFolder());
  return (
    <nav className="stack sources" aria-label="Agents and terminals to add" style={style}>
      <button
        type="button"
        className="across lifts source"
        title={`A terminal in ${name}: click to add, or drag it into the grid`}
        draggable
        onDragStart={(event) => startDrag(event, NEW_TERMINAL_DRAG, "1", "copy")}
        onClick={() => void addShell(add)}
      >
        <span className="note mono" aria-hidden="true">
          {">_"}
        </span>
        <span>Terminal</span>
        <small className="at-end cut">{name}</small>
      </button>
      <h3 className="note">Agents</h3>
      {agents.map((agent) => (
        <Source
          key={agent.id}
          agent={agent}
          inGrid={tiles.includes(agent.id)}
          hidden={agent.id === hidden && tiles.includes(agent.id)}
        />
      ))}
    </nav>
  );
}

/** The line between two sides of a split. */
function Gutter({ split, area }: { split: PlacedSplit; area: RefObject<HTMLDivElement | null> }) {
  const { path, dir, at, rect } = split;
  const across = dir === "row";
  // While a drag goes on, settled is false; a key press settles at once. The root is read anew
  // each time, since the rendered one may be out of date.
  const resize = (share: number, settled = true) => {
    const root = rootNow();
    if (root) setRoot(resizeAt(root, path, share), settled);
  };
  // Where the line lies in the whole grid: a split that begins at 0.5, is 0.5 wide and divided at
  // 0.4 has it at 0.5 + 0.5 * 0.4 = 0.7.
  const line = across ? rect.x + rect.w * at : rect.y + rect.h * at;
  // The line runs along the other axis, as far as the split's own area and not the whole grid.
  const [from, extent] = across ? [rect.y, rect.h] : [rect.x, rect.w];
  const [start, run] = [`calc(${percent(from)} + ${GAP}px)`, `calc(${percent(extent)} - ${2 * GAP}px)`];
  const near = `calc(${percent(line)} - ${GUTTER / 2}px)`;
  const keys = across ? { ArrowLeft: -STEP, ArrowRight: STEP } : { ArrowUp: -STEP, ArrowDown: STEP };
  return (
    <div
      className={`gutter ${dir}`}
      role="separator"
      aria-orientation={across ? "vertical" : "horizontal"}
      aria-label="Resize the tiles on either side"
      aria-valuenow={Math.round(at * 100)}
      tabIndex={0}
      style={
        across
          ? { left: near, top: start, width: GUTTER, height: run }
          : { top: near, left: start, height: GUTTER, width: run }
      }
      onPointerDown={(event) => {
        const box = area.current!.getBoundingClientRect();
        // The path names a split only as long as the tree keeps its shape, so the tiles and their
        // order at the press are remembered and compared with every move.
        const grabbed = tilesOf(rootNow()).join();
        const isSame = () => tilesOf(rootNow()).join() === grabbed;
        // The moves store shares that aren't settled. The last callback sets the same root once
        // more without that flag, which settles it.
        followPointer(
          event,
          ({ clientX, clientY }) => {
            // The pointer as a share of this split, not of the grid. With the grid at 100 and 1000
            // pixels wide, and a split from 0.5 with width 0.5, a pointer at 800 gives (800 - 100
            // - 500) / 500 = 0.4.
            const share = across
              ? (clientX - box.left - rect.x * box.width) / (rect.w * box.width)
              : (clientY - box.top - rect.y * box.height) / (rect.h * box.height);
            // A tile that came or went meanwhile made other splits.
            if (isSame()) resize(share, false);
          },
          () => setRoot(rootNow()),
        );
      }}
      onKeyDown={(event) => {
        const by = (keys as Record<string, number | undefined>)[event.key];
        // Other keys, and arrows along the line, keep what they do in the page.
        if (by === undefined) return;
        event.preventDefault();
        resize(at + by);
      }}
    />
  );
}

function Hint({
  tiles,
  hidden,
  agents,
}: {
  tiles: readonly string[];
  hidden?: string;
  agents: readonly ListedAgent[];
}) {
  if (!tiles.length)
    return (
      <div className="grid-hint">
        <b>Drag an agent or a terminal here</b>
        <p>
          or click one in the list on the left. Drop one on the edge of another to put it beside it, and drag the gap
          between two to resize them.
        </p>
      </div>
    );
  // The second hint is for a grid whose only tile is the one in the side panel, which would
  // otherwise look empty.
  if (tiles.length > 1 || tiles[0] !== hidden) return null;
  return (
    <div className="grid-hint">
      <b>{agents.find(({ id }) => id === hidden)?.name ?? "This agent"} is open in the side panel</b>
      <p>It comes back here when the panel closes or moves on to another agent.</p>
    </div>
  );
}

/** Where something that is dragged would land. */
interface Mark {
  tile: string;
  zone: Zone;
}

/**
 * Handles drags over the panes. A drop on a tile puts the new one into the marked zone beside it;
 * a drop on free space adds it without a zone. The root passed in tells which tiles there are, but
 * the change is made to the tree as it is then.
 */
function useDrops(root: Tree, agents: readonly ListedAgent[]) {
  const [mark, setMark] = useState<Mark>();
  const drop = (event: DragEvent, at?: Mark) => {
    event.preventDefault();
    // Without this a drop on a tile would go on to the free area around it and be handled a second
    // time.
    event.stopPropagation();
    setMark(undefined);
    const ids = agents.map(({ id }) => id);
    const dropped = droppedOf(event, tilesOf(root), ids);
    // A function and not a finished tree: a new terminal has no tile id yet, so addShell gets this
    // to put it in place once there is one.
    const put = (to: Tree, tile: string) => (at ? place(to, tile, at.tile, at.zone) : add(to, tile));
    if (dropped === "new-terminal") void addShell(put);
    else if (dropped) setRoot(at ? put(rootNow(), dropped.tile) : addAll(rootNow(), [dropped.tile]));
  };
  const zoneOf = (event: DragEvent<HTMLElement>) =>
    zoneAt(event.currentTarget.getBoundingClientRect(), event.clientX, event.clientY);
  /** Heard before the view in the tile hears them. */
  const onTile = (tile: string) => ({
    onDragOverCapture(event: DragEvent<HTMLElement>) {
      if (!isForGrid(event)) return;
      // The browser allows a drop only where the drag over it was prevented.
      event.preventDefault();
      event.stopPropagation();
      const zone = zoneOf(event);
      // This event repeats for as long as the drag hovers, so state changes only with the tile or
      // the zone.
      if (mark?.tile !== tile || mark.zone !== zone) setMark({ tile, zone });
    },
    onDragLeave(event: DragEvent<HTMLElement>) {
      // Leaving is also reported when the pointer goes on to something inside the tile. The mark
      // goes only if it is still this tile's, as the next one may have set its own already.
      if (!event.currentTarget.contains(event.relatedTarget as Node | null))
        setMark((now) => (now?.tile === tile ? undefined : now));
    },
    onDropCapture(event: DragEvent<HTMLElement>) {
      if (isForGrid(event)) drop(event, { tile, zone: zoneOf(event) });
    },
  });
  const onFree = {
    onDragOver: (event: DragEvent) => event.preventDefault(),
    onDrop: (event: DragEvent) => drop(event),
  };
  return { mark, onTile, onFree };
}

interface OpenedCard {
  id: string;
  /** The grid's size when it was opened: the card stays where it is. */
  area: { w: number; h: number };
}

/** An agent's profile card, under its tile's head. */
function TileCard({
  agent,
  area,
  rect,
  onClose,
}: Omit<OpenedCard, "id"> & { agent: ListedAgent; rect: Rect; onClose(): void }) {
  // The mode picks the card's variant, and everything else in the spot is used as its style.
  const { mode, ...spot } = gridCardSpot(area, rect);
  return (
    <div className={`tile-card ${spot.maxHeight < 400 ? "low" : ""}`} style={spot}>
      <ProfileCard agent={agent} variant={mode} onClose={onClose} />
    </div>
  );
}

interface PaneGridProps {
  layout: GridLayout;
  views?: Views;
  agents: readonly ListedAgent[];
  /** The agent in the side panel: its tile waits out of sight. */
  inPanel?: string;
}

/** Conversations and terminals side by side. */
export function PaneGrid({ layout, views = {}, agents, inPanel }: PaneGridProps) {
  const area = useRef<HTMLDivElement>(null);
  const side = useSideWidth();
  const folder = folderName(useFolder());
  // Every tile left here that isn't a shell must have its agent in the list: the panes below read
  // agent! without a check.
  const root = present(layout.root, agents);
  const tiles = tilesOf(root);
  const { mark, onTile, onFree } = useDrops(root, agents);
  // The full root still serves the list and the drops, so the agent in the panel counts as being
  // in the grid. Only the drawing uses the collapsed tree, where splits at 0 or 1 get no gutter.
  const drawn = root && collapse(root, inPanel);
  const [card, setCard] = useState<OpenedCard>();
  // Stays the same function between renders, so it reads the size from the ref at the click. A
  // second click on the same name closes the card.
  const onName = useCallback((id: string) => {
    const { clientWidth: w, clientHeight: h } = area.current!;
    setCard((now) => (now?.id === id ? undefined : { id, area: { w, h } }));
  }, []);
  // A view that changes its place among the others in the page would lose where it was scrolled to.
  const placed = rectsOf(drawn)
    .map((one, order) => ({ ...one, order }))
    .sort((a, b) => (a.tile < b.tile ? -1 : 1));

  return (
    <div className="tall pane-grid">
      <Sources agents={agents} tiles={tiles} hidden={inPanel} style={side.style} />
      <SideSizer {...side.sizer} />
      <div ref={area} className="panes" {...onFree}>
        <Hint tiles={tiles} hidden={inPanel} agents={agents} />
        {placed.map(({ tile, rect, order }) => {
          const agent = agents.find(({ id }) => id === tile);
          const hidden = tile === inPanel;
          const terminal = views[tile] === "terminal";
          const shell = isShell(tile);
          const name = shell ? `Terminal in ${folder}` : `${agent!.name}'s ${terminal ? "terminal" : "conversation"}`;
          return (
            <section
              key={tile}
              className="pane"
              data-tile={tile}
              hidden={hidden}
              data-drop={mark?.tile === tile ? mark.zone : undefined}
              style={{ ...boxOf(rect), "--order": order } as CSSProperties}
              aria-label={name}
              {...onTile(tile)}
            >
              {shell ? (
                <ShellTile id={tile} />
              ) : (
                <AgentTile agent={agent!} terminal={terminal} hidden={hidden} onName={onName} />
              )}
            </section>
          );
        })}
        {placed.map(({ tile, rect }) => {
          // Cards come after all panes, as their siblings and not inside them. While its agent is
          // in the side panel a card isn't drawn, but it stays opened and shows again afterwards.
          const agent = tile === card?.id && tile !== inPanel && agents.find(({ id }) => id === tile);
          return (
            agent && (
              <TileCard key={tile} agent={agent} area={card!.area} rect={rect} onClose={() => setCard(undefined)} />
            )
          );
        })}
        {splitsOf(drawn)
          .filter(({ at }) => at > 0 && at < 1)
          .map((split) => (
            <Gutter key={split.path.join("") || "root"} split={split} area={area} />
          ))}
      </div>
    </div>
  );
}
