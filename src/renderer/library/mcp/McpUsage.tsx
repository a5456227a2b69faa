import { type ReactNode, useEffect, useState } from "react";
import type { CallCount } from "../../../shared/mcp/tools";
import { parseMcpName } from "../../../shared/mcp/tools";
import { counted } from "../../../shared/words";
import { ago } from "../../ui/ages";
import { DayStrip, Heads } from "../SkillBits";
import { load, switchOff, useMcp } from "./known";
import { colourOf, unusedServers } from "./serverList";
import { byAgentCalls, byProjectCalls, plain, ranked, totalDays } from "./toolList";

const MOST_TOOLS = 10;
const OWN_TOOL = "#6ad0e0";

/** What agents called in the last 30 days, and what nobody called. */
export function McpUsage() {
  const { report, usage, fail } = useMcp();
  const [busy, setBusy] = useState(false);
  useEffect(() => void load(), []);

  const total = Object.values(usage.tools).reduce((sum, { n }) => sum + n, 0);
  const servers = ranked(usage.servers);
  const tools = ranked(usage.tools).slice(0, MOST_TOOLS);
  const watched = report?.servers.filter(({ where }) => where === "global" || where === "project").length || 0;
  const dusty = report ? unusedServers(report.servers, report.off, usage) : [];
  const colour = (name: string) => colourOf(name, report?.servers);
  const turnOff = async (names: readonly string[]) => {
    setBusy(true);
    await switchOff([...new Set(names)]);
    setBusy(false);
  };

  return (
    <div className="room-main mcp-usage" role="region" aria-label="MCP servers and tools in the last 30 days">
      <header>
        <h3>Last 30 days</h3>
        <span className="faint">
          {counted(total, "call")} · {servers.length} of {watched || servers.length} servers called
        </span>
        <DayStrip days={totalDays(usage)} />
      </header>
      {fail && (
        <p className="wrong" role="alert">
          {fail}
        </p>
      )}
      <div className="columns">
        <div>
          <Group label="MCP servers called" title="Servers most called">
            {servers.length === 0 && (
              <p className="faint">
                {total === 0
                  ? "No tool call has been noted yet. The count starts when an agent next calls a tool."
                  : "No MCP server was called in the last 30 days."}
              </p>
            )}
            {servers.map(([key, calls], at) => (
              <Ranked
                key={key}
                at={at}
                name={key}
                colour={colour(key)}
                calls={calls}
                most={servers[0]![1].n}
                projects
              />
            ))}
          </Group>
          <Group label="Tools called" title="Tools most called">
            {tools.length === 0 && <p className="faint">No tool was called in the last 30 days.</p>}
            {tools.map(([key, calls], at) => {
              const server = parseMcpName(key)?.server;
              const of = server === undefined ? OWN_TOOL : colour(server);
              return <Ranked key={key} at={at} name={plain(key)} colour={of} calls={calls} most={tools[0]![1].n} />;
            })}
          </Group>
          <Group label="Not called in 30 days" title={`Gathering dust · ${dusty.length}`}>
            {dusty.length === 0 && (
              <p className="faint">
                {report ? "Every server on for Claude agents was called." : "Reading the servers…"}
              </p>
            )}
            {dusty.map(({ id, name, fact }) => (
              <div key={id} className="ranked">
                <span className="faint">—</span>
                <span className="spine" style={{ background: colour(name) }} />
                <span className="words">
                  <strong className="cut">{name}</strong>
                  <small className="cut">never called{fact && ` · ${fact}`}</small>
                </span>
                <button type="button" className="btn small" disabled={busy} onClick={() => void turnOff([name])}>
                  Turn off for Claude
                </button>
              </div>
            ))}
            {dusty.length > 0 && (
              <div className="box dust">
                <p>
                  Turn off {dusty.length === 1 ? "it" : `all ${dusty.length}`} for Claude: each one adds its tool list
                  to what an agent starts with. Each can be turned back on.
                </p>
                <button
                  type="button"
                  className="btn primary"
                  disabled={busy}
                  onClick={() => void turnOff(dusty.map(({ name }) => name))}
                >
                  Clear the dust
                </button>
              </div>
            )}
          </Group>
        </div>
        <div>
          <Group label="Used in each project" title="Used in each project">
            {total === 0 && <p className="faint">No tool was called in a project in the last 30 days.</p>}
            {byProjectCalls(usage).map(({ id, name, top, n }) => (
              <Caller key={id} name={name} top={top} n={n} />
            ))}
          </Group>
          <Group label="Who called what" title="Who called what">
            {total === 0 && <p className="faint">No agent called a tool in the last 30 days.</p>}
            {byAgentCalls(usage).map(({ id, name, top, n }) => (
              <Caller key={id} name={name} top={top} n={n} head={<Heads who={[{ id, name }]} />} />
            ))}
          </Group>
        </div>
      </div>
    </div>
  );
}

const Group = ({ label, title, children }: { label: string; title: string; children: ReactNode }) => (
  <section role="group" aria-label={label}>
    <h4>{title}</h4>
    {children}
  </section>
);

const SHORTEST = 4;

interface RankedProps {
  at: number;
  name: string;
  colour: string;
  calls: CallCount;
  /** The calls of the first one. */
  most: number;
  /** Tells in how many projects it was called. */
  projects?: boolean;
}

function Ranked({ at, name, colour, calls, most, projects }: RankedProps) {
  const { n, last, agents } = calls;
  const places = counted(Object.keys(calls.projects).length, "project");
  return (
    <div className={`ranked ${at === 0 ? "first" : ""}`}>
      <span className="num faint">#{at + 1}</span>
      <span className="spine" style={{ background: colour }} />
      <span className="words">
        <strong className="cut" title={name}>
          {name}
        </strong>
        <small>
          <Heads who={Object.entries(agents).map(([id, agent]) => ({ id, name: agent.name }))} />
          last called {ago(last, Date.now())}
          {projects && ` · ${places}`}
        </small>
      </span>
      <span className="track">
        <i style={{ width: `${Math.max(SHORTEST, Math.round((n / most) * 100))}%` }} />
      </span>
      <span className="num" role="img" aria-label={`${name} called ${n} times`}>
        {n}×
      </span>
    </div>
  );
}

const Caller = ({ name, top, n, head }: { name: string; top: readonly string[]; n: number; head?: ReactNode }) => (
  <div className="ranked">
    {head}
    <span className="words">
      <strong className="cut" title={name}>
        {name}
      </strong>
      <small className="cut">{top.join(" · ")}</small>
    </span>
    <span className="num">{n}×</span>
  </div>
);
