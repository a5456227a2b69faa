/*
 * Shows the window's current project as a button in the header and, while that is open, a panel of
 * projects to switch to. Opening it starts a fresh read of the project list and of the agents,
 * whose activity puts the items in order before the search words narrow them. The position in that
 * final list gives a tile its number, and Enter in the search takes the first one. A choice or a
 * footer action is reported to the hover menu first and then handed to the owner's callback, so
 * nothing here opens or forgets a project by itself.
 */
import { useEffect, useState } from "react";
import { baseName } from "../../shared/paths";
import type { WorkspaceItem, WorkspaceList } from "../../shared/projects";
import type { Mark, ProjectActivity } from "../state/finished";
import { activityByProject, projectsByRecent } from "../state/order";
import { reloadProjects } from "../state/projects";
import { agentCount, filterWorkspaces, gitTag, pathTip } from "../state/projectWords";
import { MenuItem, QuietButton } from "../ui/Controls";
import { OutlineIcon } from "../ui/Icons";
import { Identicon } from "../ui/Identicon";
import { lookUp } from "../ui/lookUp";
import { Popup } from "../ui/Popup";
import { useHoverMenu } from "../ui/popups";
import { QuickPanel } from "../ui/QuickPanel";
import { qm } from "../ui/qm";
import { keysOf } from "../ui/shortcuts";
import { ForgetButton } from "./ForgetButton";
import type { FloorProps } from "./WorkspacePicker";
import "./projects.css";

interface WorkspaceMenuProps {
  projects: WorkspaceList | undefined;
  /** By project folder. */
  activity: Readonly<Record<string, ProjectActivity>>;
  /** The mark for the other projects. */
  dot?: Mark;
  /** Projects with an agent that finished unseen. */
  finished: ReadonlySet<string>;
  onOpen(path: string): void;
  onPick(): void;
  onForget(path: string): void;
  onNewWindow(): void;
}

/**
 * Compared with the full number of projects, not with the matches: 8 projects get no search, 9 do,
 * and the search stays while typing narrows the list to one.
 */
const SEARCH_FROM = 9;
const NEWS: Record<Mark, string> = {
  need: " Another project needs you",
  done: " An agent in another project finished",
};

/** When each project was last worked in, read as the menu opens; their folders may have been moved meanwhile, too. */
function useActiveAt(shown: boolean): ReadonlyMap<string, number> {
  const [activeAt, setActiveAt] = useState<ReadonlyMap<string, number>>(new Map());
  useEffect(() => {
    // Nothing is read while the menu is closed; each opening starts both reads again.
    if (!shown) return;
    // A reload that fails is swallowed, as the menu can go on with the list its props already
    // hold.
    reloadProjects().catch(() => {});
    const stop = lookUp(qm.listAgents, (agents) => setActiveAt(activityByProject(agents)));
    return () => {
      stop();
      // Emptied after the lookup is stopped, so the next opening doesn't start from the times of
      // the last one. Until the new answer is in, the projects are ordered with no times at all.
      setActiveAt(new Map());
    };
  }, [shown]);
  return activeAt;
}

/**
 * Shows one mark at most, by urgency: with 2 waiting, 3 working and an agent finished it is the
 * count "2"; with none waiting the finished mark hides the working one. All zero and not done
 * gives nothing.
 */
function ProjectMark({ waiting, working, done }: { waiting: number; working: number; done: boolean }) {
  if (waiting)
    return (
      <span className="count" title={`${waiting} waiting for you`}>
        {waiting}
      </span>
    );
  if (done) return <span className="mark done" title="An agent here finished" />;
  return working ? <span className="mark live" title={`${working} working`} /> : null;
}

interface TileProps extends Pick<FloorProps, "item" | "number" | "onOpen" | "onForget"> {
  current: boolean;
  activity?: ProjectActivity;
  done: boolean;
}

/**
 * A missing folder disables the entry itself, but the forget button is its sibling and stays
 * usable, which is how such a project can still be removed. From the tenth tile on there is
 * neither `data-n` nor a digit, since one key press can't name it.
 */
function Tile({ item, number, current, activity, done, onOpen, onForget }: TileProps) {
  const { path, name, exists } = item;
  return (
    <div className="project-cell">
      <MenuItem
        data-n={number <= 9 ? number : undefined}
        data-reveal={exists ? path : undefined}
        aria-current={current || undefined}
        disabled={!exists}
        title={pathTip(item)}
        onClick={onOpen}
      >
        <span className="face-box">
          <Identicon name={name} size={28} />
          {activity && <ProjectMark {...activity} done={done} />}
        </span>
        <span className="grow stack words">
          <span className="cut">{name}</span>
          <small className="cut">{exists ? `${agentCount(item.agents)} · ${gitTag(item)}` : "folder is missing"}</small>
        </span>
        {number <= 9 && <span className="digit">{number}</span>}
      </MenuItem>
      <ForgetButton item={item} onForget={onForget} />
    </div>
  );
}

/** The header's project switcher: the one worked in last comes first. */
export function WorkspaceMenu(props: WorkspaceMenuProps) {
  const { projects, activity, dot, finished, onOpen, onPick, onForget, onNewWindow } = props;
  const { open, menu, wrap, onKeyDown } = useHoverMenu<HTMLSpanElement>();
  const [search, setSearch] = useState("");
  const activeAt = useActiveAt(open);
  const items = projects?.items ?? [];
  const active = projects?.active ?? null;
  const here = items.find((item) => item.path === active);
  // A folder can be active without being in the list, also while the list is still loading its
  // items; then the name comes from the path.
  const name = here?.name ?? (active ? baseName(active) : "Choose a project");
  // Ordered first and filtered second, so matches keep their recent-first order and are numbered
  // from 1 again. Closed, the work is skipped.
  const shown = open ? filterWorkspaces(projectsByRecent(items, activeAt), search) : [];

  const choose = ({ path, exists }: WorkspaceItem) => {
    // The tile of a missing folder is disabled, but Enter in the search comes here without a tile
    // and needs this check.
    if (!exists) return;
    menu.chosen();
    setSearch("");
    // Choosing the project that is already active only ends the menu and clears the search.
    if (path !== active) onOpen(path);
  };
  // Returns a handler rather than running the action, so `act(onPick)` is fine to call while
  // rendering.
  const act = (action: () => void) => () => {
    menu.chosen();
    action();
  };

  const footer = (
    <>
      <QuietButton role="menuitem" onClick={act(onPick)}>
        Open another folder…
      </QuietButton>
      <QuietButton
        role="menuitem"
        title="Another window onto the same agents, to work in a different project"
        onClick={act(onNewWindow)}
      >
        New window
      </QuietButton>
    </>
  );

  // The pointer handlers are on the span around both the button and the panel, so the panel counts
  // as part of what is hovered. Which panel opens depends on `items`, not on `shown`: a search
  // without matches keeps its field and says so, and only a list with no projects gets the plain
  // popup.
  return (
    <span className="pop-anchor projects-menu" ref={wrap} onPointerEnter={menu.enter} onPointerLeave={menu.leave}>
      <QuietButton
        aria-haspopup="menu"
        aria-expanded={open}
        title={active ?? "Choose a project folder"}
        onClick={menu.click}
        onKeyDown={onKeyDown}
      >
        <strong className="text-plain cut">{name}</strong>
        {here && <span className="tag">{here.exists ? gitTag(here) : "missing"}</span>}
        <OutlineIcon name="chevron" size={12} />
        {dot && <span className="sr">{NEWS[dot]}</span>}
      </QuietButton>
      {dot && <span className={`news ${dot}`} aria-hidden="true" />}
      {open && items.length > 0 && (
        <QuickPanel
          label="Projects"
          title="Projects"
          count={items.length}
          search={search}
          onSearch={items.length >= SEARCH_FROM ? setSearch : undefined}
          onSearchEnter={() => shown[0] && choose(shown[0])}
          footer={
            <>
              {footer}
              <span className="note">{keysOf("workspace-switch")} to step</span>
            </>
          }
        >
          {shown.map((item, i) => (
            <Tile
              key={item.path}
              item={item}
              number={i + 1}
              current={item.path === active}
              activity={activity[item.path]}
              done={finished.has(item.path)}
              onOpen={() => choose(item)}
              onForget={() => onForget(item.path)}
            />
          ))}
          {!shown.length && <p className="note group">No project matches.</p>}
        </QuickPanel>
      )}
      {open && !items.length && (
        <Popup label="Projects" role="menu" className="no-projects">
          <p className="note">Projects you work in appear here.</p>
          {footer}
        </Popup>
      )}
    </span>
  );
}
