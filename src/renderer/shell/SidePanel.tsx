/*
 * Lays out the side panel: the list of agents, then the selected agent's warnings, card, tasks and
 * tabs, and last the content of the chosen tab. The view name in the layout store ties the tabs to
 * the content: picking a tab changes it, and both Tabs and TabContents read it against the same
 * TABS list. Without a selected agent a hint or a welcome stands there instead. In the solo form
 * the edge and the agent's line are left out, and the row of tabs says who the agent is.
 */
import { type ComponentType, useEffect, useLayoutEffect, useRef } from "react";
import type { ListedAgent } from "../../shared/agents";
import { AskPill } from "../prompts/AskPill";
import { RemoteHead } from "../remote/RemoteHead";
import { Welcome } from "../setup/Welcome";
import { hireCrew, remove, wake } from "../state/agentActions";
import { useAgentsHere, useCurrent, useTeam } from "../state/agents";
import { useStanding } from "../state/attention";
import {
  chooseHome,
  foldsRoster,
  goHome,
  MIN_PANEL,
  setPanelWidth,
  showView,
  useLayout,
  widestPanel,
} from "../state/layout";
import { close, open, useOpen } from "../state/open";
import { pickFolder } from "../state/projectActions";
import { useFolder, useProjects } from "../state/projects";
import type { AnyTab } from "../state/views";
import { useWorld } from "../state/world";
import { moveFocus } from "../ui/arrowKeys";
import { SmallButton, SmallDangerButton } from "../ui/Controls";
import { focusedElement, intoSight } from "../ui/focus";
import { Grip } from "../ui/Grip";
import { focusOn } from "../ui/keyboard";
import { AgentLine, Group, Name } from "./AgentLine";
import { Roster } from "./Roster";
import { DockedCard } from "./StageCard";
import { ViewTab } from "./ViewTab";
import { VIEWS } from "./views";

/** The panel's left edge, which sets its width. */
function Edge() {
  const panelW = useLayout((layout) => layout.panelW);
  // The width is counted from the right side of the window: in one 1400 wide, a pointer at 1000
  // gives 400. This is also why ArrowLeft adds to it. After a reset no width is stored, so a step
  // by key starts from the width measured on the parent element, and adding to undefined is
  // avoided.
  return (
    <Grip
      className="panel-edge"
      label="Resize the panel"
      min={MIN_PANEL}
      max={Math.round(widestPanel())}
      value={panelW}
      steps={{ ArrowLeft: 40, ArrowRight: -40 }}
      onGrab={() => (at) => setPanelWidth(innerWidth - at.clientX, false)}
      onDrop={() => setPanelWidth(useLayout.getState().panelW)}
      onStep={(by, edge) => setPanelWidth((panelW ?? edge.parentElement!.getBoundingClientRect().width) + by)}
      onReset={() => setPanelWidth(undefined)}
    />
  );
}

/**
 * Views without a tab drop out here, since an empty array adds nothing in flatMap. The rest keep
 * the order of VIEWS, which is the order of the tabs on screen.
 */
const TABS = VIEWS.flatMap(({ tab }) => tab ?? []);

function pick({ name }: AnyTab): void {
  // Chat and terminal go through chooseHome and the other tabs through showView, so a new tab is
  // an ordinary view unless it is named here.
  if (name === "chat" || name === "terminal") chooseHome(name);
  else showView(name);
}

/**
 * Each tab has a component of its own because useFace is a hook: it runs once per component, in a
 * fixed order, however many tabs there are.
 */
function OneTab({ tab, agent }: { tab: AnyTab; agent: ListedAgent }) {
  const selected = useLayout((layout) => layout.view === tab.name);
  const face = tab.useFace(agent);
  // A tab without a face isn't drawn. If it is the selected one, as can happen on changing to
  // another agent, the view would have no tab to it, so the layout effect goes home before the
  // browser paints.
  const gone = selected && !face;
  useLayoutEffect(() => {
    if (gone) goHome();
  }, [gone]);
  return face && <ViewTab {...face} icon={tab.icon} selected={selected} onClick={() => pick(tab)} />;
}

/** Stands in for the agent's line while the office is hidden; the boxes for its name and group open here then. */
function WhoIsHere({ agent }: { agent: ListedAgent }) {
  const { word } = useStanding(agent.id);
  // Both boxes are tied to an agent's id, so a box opened for one agent doesn't appear on another.
  // If both are open for this agent, the name comes first.
  const renaming = useOpen("rename")?.agentId === agent.id;
  const grouping = useOpen("regroup")?.agentId === agent.id;
  return (
    <span className="stack who-here">
      {renaming ? (
        <Name agent={agent} />
      ) : grouping ? (
        <Group agent={agent} />
      ) : (
        <>
          <strong className="cut">{agent.name}</strong>
          <small className="cut">{[agent.branch, word].filter(Boolean).join(" · ")}</small>
        </>
      )}
    </span>
  );
}

/**
 * With the office hidden this row also carries the agent's name, the pill for its question and the
 * remote head. The pill is left out in the chat view.
 */
function Tabs({ agent, noOffice }: { agent: ListedAgent; noOffice: boolean }) {
  const view = useLayout((layout) => layout.view);
  const row = useRef<HTMLDivElement>(null);

  // biome-ignore lint/correctness/useExhaustiveDependencies: another view is another selected tab
  useEffect(() => {
    // Runs after the render, when aria-selected already marks the new tab. The row can be wider
    // than its place, so the tab is scrolled only as far as needed to be seen.
    const tab = row.current?.querySelector<HTMLElement>("[aria-selected=true]");
    tab?.scrollIntoView({ block: "nearest", inline: "nearest" });
    // What had the keyboard went out of sight with the view before; the new one may take it from here.
    if (focusedElement()?.checkVisibility() === false) focusOn(tab);
  }, [view]);

  return (
    <div className="ruled across view-tabs">
      {noOffice && <WhoIsHere agent={agent} />}
      {noOffice && view !== "chat" && <AskPill agentId={agent.id} />}
      {noOffice && <RemoteHead agent={agent} />}
      <div
        ref={row}
        className="tabs"
        role="tablist"
        aria-label="Agent view"
        onKeyDown={(event) => moveFocus(event, "[role=tab]")}
      >
        {TABS.map((tab) => (
          <OneTab key={tab.name} tab={tab} agent={agent} />
        ))}
      </div>
    </div>
  );
}

/** An agent that was not removed: what nobody committed or saved would be lost. */
function Dirty({ agent }: { agent: ListedAgent }) {
  const refused = useOpen("dirty");
  // The refusal belongs to one agent. While another is selected nothing is drawn, but the refusal
  // stays open and shows again on coming back.
  if (refused?.agentId !== agent.id) return null;
  // The lists fall back to empty, so the code below can map and count them without checks. With
  // only unsaved edits there is no worktree to keep, and that button is left out.
  const { dirty, subagents = [], unsaved = [] } = refused.losses;
  const keepIt = () => {
    close("dirty");
    // The agent is woken only if the refusal says that it ran; one that didn't is left as it is.
    if (refused.ran) void wake(agent.id);
  };
  return (
    <section className="stack dirty" aria-label="Uncommitted changes" role="alert">
      <div className="stack losses fade-below">
        {dirty && <Lost what="This worktree has uncommitted changes:" files={dirty} />}
        {subagents.map(({ name, dirty }) => (
          <Lost key={name} what={`Its subagent ${name}, which goes with it, has uncommitted changes:`} files={dirty} />
        ))}
        {unsaved.length > 0 && (
          <Lost what="Edits that were never saved in the file editor go in any case:" files={unsaved.join("\n")} />
        )}
      </div>
      <div className="gap-s choices">
        <SmallButton onClick={keepIt}>Cancel (commit in terminal)</SmallButton>
        {(dirty || subagents.length > 0) && (
          <SmallButton onClick={() => remove(agent.id, "keep-worktree")}>Remove, keep worktree</SmallButton>
        )}
        <SmallDangerButton onClick={() => remove(agent.id, "discard", refused.losses)}>
          Discard changes
        </SmallDangerButton>
      </div>
    </section>
  );
}

const Lost = ({ what, files }: { what: string; files: string }) => (
  <>
    <p>{what}</p>
    <pre className="text-muted">{files}</pre>
  </>
);

function Tasks({ id }: { id: string }) {
  const tasks = useWorld(({ world }) => world.get(id)?.tasks);
  if (!tasks?.length) return null;
  const first = (wanted: string) => tasks.find(({ status }) => status === wanted);
  // The task in progress wins, else the first pending one; just that item gets the ref that brings
  // it into sight. With completed, pending, in_progress it is the third. When all are completed
  // there is none, and the list isn't scrolled.
  const present = first("in_progress") ?? first("pending");
  return (
    <ul className="text-s text-muted stack ring-in tasks" aria-label="Tasks">
      {tasks.map((task) => (
        <li className="across" key={task.id} ref={task === present ? intoSight : undefined} data-status={task.status}>
          <span className="tick" aria-hidden="true" />
          <span className="cut">{task.subject}</span>
          <span className="sr">({task.status.replace("_", " ")})</span>
        </li>
      ))}
    </ul>
  );
}

/** What the tabs show: lasting views of all the project's agents, and the selected agent's own one. */
function TabContents({ agents, current }: { agents: ListedAgent[]; current?: ListedAgent }) {
  const view = useLayout((layout) => layout.view);
  const place = useLayout((layout) => layout.place);
  const shown = TABS.find(({ name }) => name === view);
  // The table ties a tab to the places in it.
  const Content = shown?.Content as ComponentType<{ agent: ListedAgent; place?: object }> | undefined;
  // Lasting views stay mounted whatever tab or agent is chosen, and learn from `shown` whose turn
  // it is; undefined means not now. The plain content is keyed by agent and view, so changing
  // either mounts it afresh and no local state passes from one agent to the next. A hidden panel
  // passes no current agent: the content goes, the lasting views remain.
  return (
    <>
      {TABS.map(
        ({ name, Lasting }) =>
          Lasting && <Lasting key={name} agents={agents} shown={view === name ? current?.id : undefined} />,
      )}
      {current && Content && <Content key={`${current.id} ${view}`} agent={current} place={place} />}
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
  const projectsKnown = useProjects((projects) => projects !== undefined);
  // Both stores have to be loaded first. Otherwise an empty list at the start would look like
  // having no agents, and the welcome would flash up.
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
            <Welcome
              folder={folder}
              onPick={pickFolder}
              onHire={() => open("hire")}
              onCrew={hireCrew}
              onHistory={() => open("history")}
            />
          )
        ))}
      {current && (
        <>
          <Dirty agent={current} />
          {!solo && <AgentLine agent={current} />}
          <DockedCard />
          <Tasks key={current.id} id={current.id} />
          <Tabs agent={current} noOffice={solo} />
        </>
      )}
      <TabContents agents={agents} current={shown ? current : undefined} />
    </aside>
  );
}
