// What stands in a tile of the grid: an agent's chat or its terminal, or a shell.
import {
  type KeyboardEvent,
  memo,
  type ReactNode,
  type SyntheticEvent,
  useCallback,
  useContext,
  useMemo,
  useState,
} from "react";
import type { ListedAgent } from "../../shared/agents";
import { ChatPane } from "../chat/ChatPane";
import { AskPill } from "../prompts/AskPill";
import { select, wake } from "../state/agentActions";
import { setSelected, useIsPicked, useTeam } from "../state/agents";
import { useStanding } from "../state/attention";
import { showPanel, useLayout } from "../state/layout";
import { folderName, useFolder } from "../state/projects";
import { useActivity } from "../state/world";
import { TerminalView } from "../text/terminal/lateTerminal";
import { isShell } from "../text/terminal/shells";
import { AskContext } from "../ui/AskContext";
import { MainButton } from "../ui/Controls";
import { isKeyboardBeside } from "../ui/focus";
import { IconButton } from "../ui/Icons";
import * as keyboard from "../ui/keyboard";
import { PANE_DRAG, startDrag } from "./drop";
import { endShells } from "./endShells";
import { Mode } from "./Overview";
import { rootNow, setRoot, showTerminalOf, takeFresh, useGrid } from "./store";
import { neighbour, place, remove, tilesOf } from "./tiling";
import "./tile.css";
import "./tile-content.css";

/**
 * `as const` keeps the values as literal types, so a looked-up side can go to `neighbour` and
 * `place` without a cast of its own.
 */
const SIDES = { ArrowLeft: "left", ArrowRight: "right", ArrowUp: "top", ArrowDown: "bottom" } as const;

/** Moves a tile to its neighbour's place, or with Shift to the neighbour's far side. */
function moveByKey(event: KeyboardEvent, tile: string): void {
  // The cast hides that a key other than the four arrows gives undefined here; the test of `side`
  // below lets such a key through untouched.
  const side = SIDES[event.key as keyof typeof SIDES];
  const root = rootNow();
  const beside = side && neighbour(root, tile, side);
  if (!side || event.ctrlKey || event.metaKey || event.altKey) return;
  // From here on the arrow is used up, even when no tile lies on that side and nothing moves.
  event.preventDefault();
  event.stopPropagation();
  // ArrowRight alone passes "center", so the tile goes to its right neighbour's place.
  // Shift+ArrowRight passes "right", so it lands beyond that neighbour.
  if (beside) setRoot(place(root, tile, beside, event.shiftKey ? side : "center"));
}

/**
 * The header takes no focus itself, so arrow keys reach `moveByKey` by bubbling up from the
 * buttons inside it. `more` is spread first, so it can't replace the drag and key handlers.
 */
function Head({ tile, children, ...more }: { tile: string; children: ReactNode; "data-activity"?: string }) {
  return (
    <header
      className="tile-head"
      {...more}
      draggable
      title="Drag onto the edge of another tile to put it there, or onto its middle to swap"
      onDragStart={(event) => startDrag(event, PANE_DRAG, tile, "move")}
      onKeyDown={(event) => moveByKey(event, tile)}
    >
      {children}
    </header>
  );
}

/**
 * The cross has `endShells` ask first if a command runs. What it then does is only take the tile
 * out of the tree: `setRoot` compares the shells before and after, and closes the one that is
 * gone. The root is read inside the callback, since the grid may have changed while the question
 * was open.
 */
export function ShellTile({ id }: { id: string }) {
  const folder = useFolder();
  const name = folderName(folder);
  const ask = useContext(AskContext);
  // Until then nobody knows whether there is still a program behind it.
  const ready = useGrid(({ revived }) => revived === folder);
  return (
    <>
      <Head tile={id}>
        <span className="note mono" aria-hidden="true">
          {">_"}
        </span>
        <b>terminal</b>
        <small className="cut grow">{name}</small>
        <IconButton
          icon="cross"
          className="small"
          label={`Close the terminal in ${name}`}
          tip="Close this terminal"
          onClick={() => void endShells([id], ask, () => setRoot(remove(rootNow(), id)))}
        />
      </Head>
      {ready && <Shell id={id} />}
    </>
  );
}

/**
 * This is a component of its own so that it mounts only once the shells are revived, when the ids
 * of new ones have been noted for `takeFresh`.
 */
function Shell({ id }: { id: string }) {
  // `takeFresh` forgets the id as it answers, so asking on every render would turn true into
  // false. The state's initializer holds on to the first answer; a later mount of the same shell
  // gets false.
  const [fresh] = useState(() => takeFresh(id));
  return <TerminalView ptyId={id} visible picked={false} fresh={fresh} />;
}

/**
 * Sleep doesn't unmount the terminal: the notice and its button are added beside it.
 */
function AgentTerminal({ agent, shown }: { agent: ListedAgent; shown: boolean }) {
  const { id, name } = agent;
  const asleep = useActivity(id) === "asleep";
  const isPicked = useIsPicked(id, true);
  // Memoized so that the view gets the same object on each render while the id stays. Its
  // `onAttached` puts the chat back in the tile.
  const target = useMemo(() => ({ agentId: id, onAttached: () => showTerminalOf(id, false) }), [id]);
  return (
    <div className="tall holds">
      <TerminalView ptyId={id} visible={shown} picked={isPicked} ask={target} />
      {asleep && (
        <div className="stack tile-asleep">
          <p>{name} is asleep</p>
          <MainButton onClick={() => void wake(id)}>Wake</MainButton>
        </div>
      )}
    </div>
  );
}

/**
 * `terminal` and `hidden` are independent: with both set, the terminal stays mounted but isn't
 * visible.
 */
interface AgentTileProps {
  agent: ListedAgent;
  /** It shows its terminal in place of its chat. */
  terminal: boolean;
  /** The side panel has it. */
  hidden: boolean;
  /** Its name was pressed, which opens and closes its profile card. */
  onName(id: string): void;
}

function openInPanel(id: string): void {
  showPanel();
  select(id);
}

/** Whoever worked with it goes on with the one beside it. */
function takeOut(id: string): void {
  // Read before the removal, because afterwards `indexOf` would give -1. Shells are left out, as
  // only an agent can be selected.
  const agents = tilesOf(rootNow()).filter((tile) => !isShell(tile));
  setRoot(remove(rootNow(), id));
  if (useLayout.getState().peek || useTeam.getState().selected !== id) return;
  const at = agents.indexOf(id);
  // Of x, y, z, taking out y goes on with z; taking out z finds nothing after it and falls back to
  // y. For a sole agent both are undefined, and the selection stays as it is.
  const next = agents[at + 1] ?? agents[at - 1];
  if (!next) return;
  setSelected(next);
  keyboard.open(next);
}

/** Whoever is worked with here is the selected agent, unless the side panel has one. */
function pick(id: string, { currentTarget, target }: SyntheticEvent): void {
  // Who closes another tile goes on with their own.
  if ((target as Element).closest(".leave")) return;
  // One press can bring both a pointer and a focus event. The second finds the agent selected
  // already and ends here.
  if (useLayout.getState().peek || useTeam.getState().selected === id) return;
  // The frame callback below uses the `currentTarget` taken from the event in the parameter list,
  // since React resets that property after the handler.
  setSelected(id);
  // Where the press puts the keyboard it stays.
  requestAnimationFrame(() => isKeyboardBeside(currentTarget) || keyboard.offer(id));
}

/**
 * Both capture handlers run before those of the buttons inside, so the agent is selected before a
 * button acts; the cross is exempt through its `leave` class, which `pick` looks for. The chat
 * stays mounted behind the terminal and is just told that it isn't visible, while the terminal is
 * mounted only when it is asked for. `memo` helps only as long as the parent passes the same
 * `onName`.
 */
export const AgentTile = memo(function AgentTile({ agent, terminal, hidden, onName }: AgentTileProps) {
  const { id, name } = agent;
  const { word, activity } = useStanding(id);
  const onTerminal = useCallback(() => showTerminalOf(id, true), [id]);
  return (
    <div
      className="tall stack tile-body"
      onPointerDownCapture={(event) => pick(id, event)}
      onFocusCapture={(event) => pick(id, event)}
    >
      <Head tile={id} data-activity={activity}>
        <span className="dot" />
        <button
          type="button"
          className="name cut"
          data-opens-card=""
          title={`${name}'s profile card`}
          onClick={() => onName(id)}
        >
          {name}
        </button>
        <span className="doing">{word}</span>
        <Mode agentId={id} />
        {terminal && <span className="tag">terminal</span>}
        <AskPill agentId={id} />
        <span className="grow" />
        <IconButton
          icon={terminal ? "chat" : "terminal"}
          className="small"
          label={`Show ${name}'s ${terminal ? "chat" : "terminal"}`}
          tip={`Show the ${terminal ? "chat" : "terminal"}`}
          onClick={() => showTerminalOf(id, !terminal)}
        />
        <IconButton
          icon="panel"
          className="small"
          label={`Open ${name} in the side panel`}
          tip="Open in the side panel"
          onClick={() => openInPanel(id)}
        />
        <IconButton
          icon="cross"
          className="small leave"
          label={`Remove ${name} from the grid`}
          tip="Take out of the grid (the agent keeps working)"
          onClick={() => takeOut(id)}
        />
      </Head>
      <ChatPane agent={agent} visible={!hidden && !terminal} onTerminal={onTerminal} />
      {terminal && <AgentTerminal agent={agent} shown={!hidden} />}
    </div>
  );
});
