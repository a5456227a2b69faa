/*
 * Lists the agents as rows under group headings, each row a button that selects its agent and can
 * be dragged. Roster takes the agents and the selection from the stores and orders them, while a
 * Row looks up the rest by the agent's id: standing, role, cost and budget. Three small hooks
 * decide whether program, login and folder are worth showing, and return undefined where they
 * would tell the agents apart from nobody.
 */
import { memo, useMemo } from "react";
import { accountColor, accountName } from "../../shared/accounts";
import type { ListedAgent } from "../../shared/agents";
import { dollars } from "../../shared/amounts";
import { DEFAULT_PROVIDER } from "../../shared/providers";
import { AGENT_DRAG, startDrag } from "../grid/drop";
import { select } from "../state/agentActions";
import { useAgentsHere, useTeam } from "../state/agents";
import { useStanding } from "../state/attention";
import { roleOf } from "../state/fold";
import { byGroup } from "../state/order";
import { useSetting } from "../state/preferences";
import { folderName, useFolder } from "../state/projects";
import { useProviders } from "../state/providers";
import { useWorld } from "../state/world";
import { Swatch } from "../ui/Swatch";

const ROLES = {
  senior: "A regular agent at its own desk. An agent that delegates becomes a boss; a subagent is an intern.",
  boss: "Has handed work to subagents.",
};

/** The name of an agent's program, when the agents run on more than one. */
function useProgram(agent: ListedAgent): { id: string; label: string } | undefined {
  const id = agent.provider ?? DEFAULT_PROVIDER;
  // Compares the others with this agent's own program, yet in a mixed team it comes out true for
  // every row: with two agents on one program and one on another, each finds somebody who differs.
  // An agent without a provider counts as one on the default.
  const mixed = useTeam(({ all }) => all.some((one) => (one.provider ?? DEFAULT_PROVIDER) !== id));
  const ready = useProviders((providers) => providers?.filter((one) => one.detection.state === "ready").length ?? 0);
  const label = useProviders((providers) => providers?.find((one) => one.id === id)?.label ?? "Claude Code");
  // More than one ready program is enough to show the mark, even while all agents still run on the
  // same one.
  return mixed || ready > 1 ? { id, label } : undefined;
}

/** The login that an agent runs on, where its program has several. */
function useLogin({ provider = DEFAULT_PROVIDER, account = "" }: ListedAgent) {
  const accounts = useSetting("accounts");
  const ownNames = useSetting("ownNames");
  // Accounts are listed per program. If none is listed for this agent's program, the row gets no
  // login dot.
  if (!accounts.some((one) => one.provider === provider)) return undefined;
  return { name: accountName(accounts, account, provider, ownNames), color: accountColor(accounts, account) };
}

/** Without a project of its own the window lists every project's agents, each with its folder. */
function useHomeFolder({ repoPath }: ListedAgent): string | undefined {
  const folder = useFolder();
  const several = useTeam(({ all }) => all.some((one) => one.repoPath !== repoPath));
  // Needs both: no folder chosen for the window, and at least one agent from another folder than
  // this one. If all share a folder, naming it would add nothing.
  return folder === null && several ? repoPath : undefined;
}

/**
 * Memoized, so a change to one agent leaves the other rows alone as long as their agent objects
 * stay the same. The values read through hooks inside still bring a new render of their own row.
 */
const Row = memo(({ agent, selected }: { agent: ListedAgent; selected: boolean }) => {
  const { word, activity, ask } = useStanding(agent.id);
  const role = useWorld(({ world }) => {
    const state = world.get(agent.id);
    return state ? roleOf(state) : "senior";
  });
  // Stays undefined until there are stats for the agent, and the cell is then left empty, while a
  // cost of zero is printed as an amount.
  const cost = useWorld(({ stats }) => stats.get(agent.id)?.costUsd);
  const budget = useWorld(({ budgets }) => budgets.get(agent.id));
  const program = useProgram(agent);
  const login = useLogin(agent);
  const home = useHomeFolder(agent);
  return (
    <button
      type="button"
      className="text-s text-quiet lifts roster-row"
      aria-pressed={selected}
      data-activity={activity}
      data-budget={budget}
      draggable
      onDragStart={(event) => startDrag(event, AGENT_DRAG, agent.id, "copy")}
      onClick={() => select(agent.id)}
    >
      <span className="dot" />
      <span className="across gap-s shrinks text-plain medium name">
        <span className="cut">{agent.name}</span>
        {program && <Swatch program={program.id} label={program.label} />}
        {login && (
          <span
            className="dot login"
            role="img"
            aria-label={`Runs on ${login.name}`}
            title={`Runs on ${login.name}`}
            style={{ color: login.color }}
          />
        )}
        {home && (
          <span className="faint text-s home cut" title={home}>
            {folderName(home)}
          </span>
        )}
      </span>
      {ask && (
        <span className="pill ask" title="Waiting for you: click to answer">
          {ask}
        </span>
      )}
      <span className="role" title={ROLES[role]}>
        {role}
      </span>
      {!ask && <span className="act">{word}</span>}
      <span className="num cost">{cost === undefined ? "" : dollars(cost)}</span>
    </button>
  );
});

/** The project's agents, a row each. */
export function Roster({ hidden }: { hidden: boolean }) {
  const agents = useAgentsHere();
  const selected = useTeam((team) => team.selected);
  // A heading is drawn where a row's group differs from that of the row before, so members of a
  // group have to be neighbours. Groups A, A, B give headings at the first and third row; A, B, A
  // would give A twice.
  const rows = useMemo(() => byGroup(agents), [agents]);
  return (
    <nav className="roster fade-below" aria-label="Agents" hidden={hidden}>
      {rows.map((agent, i) => (
        <div key={agent.id} className="roster-item">
          {agent.group && agent.group !== rows[i - 1]?.group && <h3 className="note">{agent.group}</h3>}
          <Row agent={agent} selected={agent.id === selected} />
        </div>
      ))}
    </nav>
  );
}
