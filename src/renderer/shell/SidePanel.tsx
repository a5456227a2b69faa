import { useEffect, useRef } from "react";
import type { ListedAgent } from "../../shared/agents";
import { Welcome } from "../setup/Welcome";
import { useAgentsHere, useCurrent, useTeam } from "../state/agents";
import { close, open, useDialogs } from "../state/dialogs";
import { isAtWork } from "../state/fold";
import {
  chooseTalk,
  clampPanel,
  foldsRoster,
  MIN_PANEL,
  setFileTab,
  setPanelWidth,
  showView,
  useLayout,
  type View,
} from "../state/layout";
import { folderName, useFolder, useProjects } from "../state/projects";
import { useActivity, useWorld } from "../state/world";
import { TerminalView } from "../text/terminal/lateTerminal";
import { Grip } from "../ui/Grip";
import type { IconName } from "../ui/icons";
import { late } from "../ui/late";
import { moveFocus } from "../ui/Popup";
import { AgentLine, Group, Name } from "./AgentLine";
import { hireCrew, pickFolder, remove, showChat } from "./actions";
import { ChatPane } from "./ChatPane";
import { Roster } from "./Roster";
import { ViewTab } from "./ViewTab";

const CodePanel = late(() => import("../code/CodePanel").then((code) => code.CodePanel));
const FileView = late(() => import("../files/FileView").then((file) => file.FileView));

/** The panel's left edge, which sets its width. */
function Edge() {
  const panelW = useLayout((layout) => layout.panelW);
  return (
    <Grip
      className="panel-edge"
      label="Resize the panel"
      min={MIN_PANEL}
      max={clampPanel(Number.POSITIVE_INFINITY)}
      value={panelW}
      steps={{ ArrowLeft: 40, ArrowRight: -40 }}
      onGrab={() => (at) => setPanelWidth(clampPanel(innerWidth - at.clientX), false)}
      onDrop={() => setPanelWidth(useLayout.getState().panelW)}
      onStep={(by, edge) =>
        setPanelWidth(clampPanel((panelW ?? edge.parentElement!.getBoundingClientRect().width) + by))
      }
      onReset={() => setPanelWidth(undefined)}
    />
  );
}

interface Tab {
  id: View;
  icon: IconName;
  label: string;
  about: string;
  /** A right click offers to show this path. */
  reveal?: string;
  named?: boolean;
  onClick(): void;
}

/** The views of an agent, in the order of the row; their places are also their keys. */
function tabsOf(agent: ListedAgent, file: string | undefined): Tab[] {
  const tabs: Tab[] = [
    {
      id: "chat",
      icon: "chat",
      label: "Chat",
      about: "Talk with the agent",
      onClick: () => chooseTalk("chat"),
    },
    {
      id: "terminal",
      icon: "terminal",
      label: "Terminal",
      about: "The agent's own terminal",
      reveal: agent.cwd,
      onClick: () => chooseTalk("terminal"),
    },
    {
      id: "code",
      icon: "code",
      label: "Code",
      about: "Changes and files in this branch",
      reveal: agent.cwd,
      onClick: () => showView("code"),
    },
  ];
  if (file)
    tabs.push({
      id: "file",
      icon: "file",
      label: folderName(file),
      about: file,
      named: true,
      onClick: () => showView("file"),
    });
  return tabs;
}

/** Stands in for the agent's line while the office is hidden; the boxes for its name and group open here then. */
function WhoIsHere({ agent }: { agent: ListedAgent }) {
  const activity = useActivity(agent.id);
  const renaming = useDialogs((dialogs) => dialogs.renaming === agent.id);
  const grouping = useDialogs((dialogs) => dialogs.grouping === agent.id);
  return (
    <span className="who-here">
      {renaming ? (
        <Name agent={agent} />
      ) : grouping ? (
        <Group agent={agent} />
      ) : (
        <>
          <strong className="cut">{agent.name}</strong>
          <small className="cut">{[agent.branch, activity].filter(Boolean).join(" · ")}</small>
        </>
      )}
    </span>
  );
}

function Tabs({ agent, noOffice }: { agent: ListedAgent; noOffice: boolean }) {
  const view = useLayout((layout) => layout.view);
  const file = useLayout((layout) => layout.fileTab[agent.id]);
  const row = useRef<HTMLDivElement>(null);

  // biome-ignore lint/correctness/useExhaustiveDependencies: another view is another selected tab
  useEffect(() => {
    row.current?.querySelector("[aria-selected=true]")?.scrollIntoView({ block: "nearest", inline: "nearest" });
  }, [view]);

  return (
    <div className="view-tabs">
      {noOffice && <WhoIsHere agent={agent} />}
      <div
        ref={row}
        className="tabs"
        role="tablist"
        aria-label="Agent view"
        onKeyDown={(event) => moveFocus(event, "[role=tab]")}
      >
        {tabsOf(agent, file).map((tab, i) => (
          <ViewTab key={tab.id} {...tab} number={i + 1} selected={view === tab.id} />
        ))}
      </div>
    </div>
  );
}

/** An agent that was not removed: git would lose what nobody committed. */
function Dirty({ agent }: { agent: ListedAgent }) {
  const dirty = useDialogs((dialogs) => dialogs.dirty);
  if (dirty?.id !== agent.id) return null;
  return (
    <section className="dirty" aria-label="Uncommitted changes" role="alert">
      <p>This worktree has uncommitted changes:</p>
      <pre>{dirty.status}</pre>
      <div className="choices">
        <button type="button" className="btn small" onClick={() => close("dirty")}>
          Cancel (commit in terminal)
        </button>
        <button type="button" className="btn small" onClick={() => remove(agent.id, "keep-worktree")}>
          Remove, keep worktree
        </button>
        <button type="button" className="btn small danger" onClick={() => remove(agent.id, "discard")}>
          Discard changes
        </button>
      </div>
    </section>
  );
}

function Tasks({ id }: { id: string }) {
  const tasks = useWorld(({ world }) => world.get(id)?.tasks);
  if (!tasks?.length) return null;
  return (
    <ul className="tasks" aria-label="Tasks">
      {tasks.map((task) => (
        <li key={task.id} data-status={task.status}>
          <span className="tick" aria-hidden="true" />
          <span className="cut">{task.subject}</span>
          <span className="sr">({task.status.replace("_", " ")})</span>
        </li>
      ))}
    </ul>
  );
}

/** The views that are made afresh for every agent. */
function FreshViews({ agent }: { agent: ListedAgent }) {
  const { id, name } = agent;
  const view = useLayout((layout) => layout.view);
  const file = useLayout((layout) => layout.fileTab[id]);
  const openFile = useLayout((layout) => layout.openFile);
  const workDone = useWorld(({ world }) => world.get(id)?.workDone ?? 0);
  const working = useWorld(({ world }) => isAtWork(world.get(id)));
  if (view === "file" && file)
    return (
      <FileView
        key={`${id} ${file}`}
        agentId={id}
        path={file}
        onClose={() => {
          setFileTab(id, undefined);
          showView("chat");
        }}
        onAttached={() => chooseTalk("chat")}
      />
    );
  if (view === "code")
    return (
      <CodePanel
        key={id}
        agentId={id}
        agentName={name}
        workDone={workDone}
        working={working}
        inPlace={agent.branch ? undefined : { path: agent.cwd }}
        openFile={openFile}
        onOpenChat={() => chooseTalk("chat")}
      />
    );
  return null;
}

/** The chats and terminals of all the project's agents stay, so that nothing is lost by looking elsewhere. */
function TalkViews({ agents, current }: { agents: ListedAgent[]; current?: ListedAgent }) {
  const view = useLayout((layout) => layout.view);
  const focusTick = useLayout((layout) => layout.focusTick);
  return (
    <>
      {agents.map((agent) => (
        <ChatPane key={agent.id} agent={agent} visible={view === "chat" && agent.id === current?.id} />
      ))}
      <div className="terminals" hidden={view !== "terminal" || !current}>
        {agents.map(({ id }) => (
          <TerminalView
            key={id}
            ptyId={id}
            visible={view === "terminal" && id === current?.id}
            focusTick={focusTick}
            ask={{ agentId: id, onAttached: showChat }}
          />
        ))}
      </div>
    </>
  );
}

interface SidePanelProps {
  shown: boolean;
  form: "column" | "drawer" | "solo";
  width?: number;
}

/** Where the person works with one agent at a time. Hidden, it keeps its views. */
export function SidePanel({ shown, form, width }: SidePanelProps) {
  const agents = useAgentsHere();
  const current = useCurrent();
  const folder = useFolder();
  // Before that nobody knows whether there is anyone to welcome.
  const projectsKnown = useProjects(({ workspaces }) => workspaces !== undefined);
  const known = useTeam(({ loaded }) => loaded) && projectsKnown;
  const solo = form === "solo";
  return (
    <aside className={form} hidden={!shown} style={solo ? undefined : { width }} aria-label="Agent">
      {!solo && <Edge />}
      {agents.length > 0 && <Roster hidden={current !== undefined && foldsRoster()} />}
      {!current &&
        (agents.length > 0 ? (
          <p className="hint-line">Pick an agent from the list above, or click its character.</p>
        ) : (
          known && (
            <Welcome folder={folder} onPick={pickFolder} onHire={() => open({ hiring: true })} onCrew={hireCrew} />
          )
        ))}
      {current && (
        <>
          <Dirty agent={current} />
          {!solo && <AgentLine agent={current} />}
          <Tasks id={current.id} />
          <Tabs agent={current} noOffice={solo} />
        </>
      )}
      <TalkViews agents={agents} current={shown ? current : undefined} />
      {current && shown && <FreshViews agent={current} />}
    </aside>
  );
}
