import { useEffect, useState } from "react";
import type { ListedAgent } from "../../shared/agents";
import { dollars } from "../../shared/amounts";
import { modeInfo } from "../../shared/modes";
import { baseName } from "../../shared/paths";
import { showUnseen } from "../../shared/unseen";
import { inShort } from "../../shared/waits";
import { cssColor } from "../pixel/canvas";
import { fileAccess } from "../prompts/fileAccess";
import { select } from "../state/agentActions";
import { useAgentsHere, useMode, useTeam } from "../state/agents";
import { useStanding } from "../state/attention";
import { useNeeds } from "../state/held";
import { showPanel } from "../state/layout";
import { type Need, needWords } from "../state/needs";
import { useActivity, useWorld } from "../state/world";
import { CommandText } from "../ui/CommandText";
import { withKeyboard } from "../ui/keyboard";
import { lookUp } from "../ui/lookUp";
import { qm } from "../ui/qm";
import "./overview.css";

const PEEK_MS = 2000;
/** So many have room on a card. */
const LINES = 4;

type Lines = Readonly<Record<string, string[] | undefined>>;

/** The last lines of the agents' terminals. */
function useLines(ids: string): Lines {
  const [lines, setLines] = useState<Lines>({});
  useEffect(() => {
    if (!ids) return;
    return lookUp(() => qm.peek(ids.split(","), true), setLines, { everyMs: PEEK_MS });
  }, [ids]);
  return lines;
}

/** The permission mode, where it isn't the usual one. */
export function Mode({ agentId }: { agentId: string }) {
  const mode = useMode(agentId);
  if (!mode || mode === "default") return null;
  const { label, color } = modeInfo(mode);
  return (
    <span className="mode cut-whole" style={{ color: cssColor(color) }}>
      {label}
    </span>
  );
}

/** What it asks, in a line. A file's name says enough: its whole path would be cut off before that. */
function Asked({ need }: { need: Need }) {
  if (need.kind !== "permission" || need.request.title) return showUnseen(needWords(need));
  const { kind, tool, detail } = need.request;
  const path = kind === "file" ? fileAccess(tool, detail).path : tool !== "Bash" && /^\/.*$/.exec(detail)?.[0];
  const asked = showUnseen(path ? `${tool} ${baseName(path)}` : inShort(need.request) || tool);
  return (
    <>
      Allow{" "}
      <code>
        <CommandText text={asked} />
      </code>
      ?
    </>
  );
}

function Glance({ agent, lines }: { agent: ListedAgent; lines: string[] | undefined }) {
  const { id, name, branch } = agent;
  const { word, activity, ask } = useStanding(id);
  const need = useNeeds(id)[0];
  // It may sleep and wait for the person all the same.
  const asleep = useActivity(id) === "asleep";
  const detail = useWorld(({ world }) => world.get(id)?.detail);
  const cost = useWorld(({ stats }) => stats.get(id)?.costUsd);
  const selected = useTeam((team) => team.selected === id);
  const said = lines?.length ? lines.slice(-LINES) : [asleep ? "asleep: open to wake" : "…"];
  return (
    <button
      type="button"
      className="stack grow glance"
      data-activity={activity}
      data-needs={ask ? "" : undefined}
      aria-current={selected}
      aria-label={`${name}, ${word}`}
      onClick={({ detail }) => {
        // The panel that opens moves the tiles: the second half of a double click would meet another one.
        if (detail > 1) return;
        select(id);
        showPanel();
      }}
    >
      <span className="across glance-head">
        <span className="dot" />
        <b className="cut">{name}</b>
        <span className="firm at-end doing">{word}</span>
        {cost !== undefined && <span className="firm nums text-s text-quiet cost">{dollars(cost)}</span>}
      </span>
      {ask ? (
        <span className="cut-lines need" title={`${ask}: open to answer`}>
          {need ? <Asked need={need} /> : `${ask}: open to answer`}
        </span>
      ) : (
        <span className="across">
          <small className="grow cut">{[branch ?? "shared folder", detail].filter(Boolean).join(" · ")}</small>
          <Mode agentId={id} />
        </span>
      )}
      <pre className="stack">
        <span className="stack">
          {said.map((line, i) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: lines have nothing else to tell them apart
            <span key={i} className="cut">
              {line}
            </span>
          ))}
        </span>
      </pre>
    </button>
  );
}

/** Every agent of the project, with the last lines of its terminal. */
export function Overview() {
  const agents = useAgentsHere();
  const lines = useLines(agents.map(({ id }) => id).join());
  return (
    <nav ref={withKeyboard} className="stack tall">
      <ul className="overview" aria-label="All agents">
        {agents.map((agent) => (
          <li key={agent.id}>
            <Glance agent={agent} lines={lines[agent.id]} />
          </li>
        ))}
      </ul>
    </nav>
  );
}
