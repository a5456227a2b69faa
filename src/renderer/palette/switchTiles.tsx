/*
 * Turns the ids of a switch under way into tiles for the bar, one kind of tile for agents and one
 * for projects. tilesOf looks each id up in the current stores, so names and standings are as
 * fresh as the last render, while the order stays the one fixed when the switch began. Each tile
 * carries a line of text for the status beside its drawn body.
 */
import type { ListedAgent } from "../../shared/agents";
import type { WorkspaceItem } from "../../shared/projects";
import { agentOf } from "../state/agents";
import { standingOf, useAttention } from "../state/attention";
import { useProjects } from "../state/projects";
import { agentCount, gitTag } from "../state/projectWords";
import { Identicon } from "../ui/Identicon";
import type { Flight, SwitchTile } from "./Switcher";

function agentTile({ id, name, group }: ListedAgent, here: string): SwitchTile {
  // What the agent asks for, if anything, takes the place of the word in the tile; the spoken line
  // uses the word in both cases.
  const { word, activity, ask } = standingOf(id);
  return {
    id,
    group,
    line: `${name} · ${word}${here}`,
    cls: `agent-tile is-${activity}`,
    body: (
      <>
        <span className="face-box">
          <Identicon name={name} />
          <span className={`mark ${ask ? "need" : ""}`} data-activity={activity} />
        </span>
        <strong className="cut">{name}</strong>
        {ask ? <span className="pill ask">{ask}</span> : <small className="cut to-fit">{word}</small>}
      </>
    ),
  };
}

function projectTile(item: WorkspaceItem, here: string): SwitchTile {
  const { projects, finished } = useAttention.getState();
  // A project without an entry has nobody waiting and nobody working.
  const { waiting, working } = projects[item.path] ?? { waiting: 0, working: 0 };
  const count = agentCount(item.agents);
  // The face has room for one mark, chosen by urgency: the number waiting, then finished work,
  // then work going on. With 2 waiting and 3 working, only the 2 is shown.
  return {
    id: item.path,
    line: `${item.name} · ${count}${here}`,
    body: (
      <>
        <span className="face-box">
          <Identicon name={item.name} />
          {waiting > 0 ? (
            <span className="count">{waiting}</span>
          ) : finished.includes(item.path) ? (
            <span className="mark done" />
          ) : (
            working > 0 && <span className="mark live" />
          )}
        </span>
        <strong className="cut">{item.name}</strong>
        <small className="cut to-fit">
          {count} · {gitTag(item)}
        </small>
      </>
    ),
  };
}

/** The tiles of a switch under way, in its order. */
export function tilesOf({ kind, ids, start }: Flight): SwitchTile[] {
  const items = useProjects.getState()?.items ?? [];
  // An id whose agent or project has disappeared since the switch began gives an empty array,
  // which flatMap leaves out.
  return ids.flatMap((id) => {
    const here = id === start ? " · here now" : "";
    const agent = kind === "agents" ? agentOf(id) : undefined;
    const item = kind === "projects" ? items.find((one) => one.path === id) : undefined;
    return agent ? agentTile(agent, here) : item ? projectTile(item, here) : [];
  });
}
