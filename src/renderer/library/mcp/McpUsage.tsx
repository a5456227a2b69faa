/*
 * Builds the usage page from two parts of the shared useMcp state: the calls counted per server
 * and tool, and the report of which servers are set up. Calls are ranked for the left column and
 * regrouped by project and by agent for the right one. Servers in the report that had no calls are
 * listed with a button to turn them off for Claude, singly or all together. Until the report
 * arrives, the groups on the left and the header avoid claiming that nothing was called.
 */
import { useEffect } from "react";
import { grouped } from "../../../shared/amounts";
import { type CallCount, parseMcpName } from "../../../shared/mcp/tools";
import { ago } from "../../../shared/times";
import { counted } from "../../../shared/words";
import { SmallButton, Wrong } from "../../ui/Controls";
import { useAttempt } from "../../ui/useAttempt";
import { DayStrip, Heads } from "../skills/SkillBits";
import { Dust, Times, UsageGroup, UsageLine } from "../usage/UsageBits";
import { followMcp, switchOff, useMcp } from "./known";
import { colourOf, unusedServers } from "./serverList";
import { byAgentCalls, byProjectCalls, plain, ranked, totalDays } from "./toolList";

/**
 * Shortens the displayed list only; the total in the header still covers every tool.
 */
const MOST_TOOLS = 10;
/**
 * For tools whose key names no MCP server, which therefore have no server colour to take.
 */
const OWN_TOOL = "#6ad0e0";

/** What agents called in the last 30 days, and what nobody called. */
export function McpUsage() {
  const { report, usage, fail } = useMcp();
  const { busy, attempt } = useAttempt();
  // The page follows the data itself, so it also fills when it is opened without the server list.
  useEffect(followMcp, []);

  // Adds up tools of all kinds, including those that belong to no MCP server. The total can
  // therefore be above zero while the servers list is empty, which is why that list has two
  // different messages.
  const total = Object.values(usage.tools).reduce((sum, { n }) => sum + n, 0);
  const servers = ranked(usage.servers);
  const tools = ranked(usage.tools).slice(0, MOST_TOOLS);
  // Counts entries in Claude Code's global and project lists. When it is 0, the header falls back
  // to the number of called servers, so 3 called reads "3 of 3" and not "3 of 0".
  const watched = report?.servers.filter(({ where }) => where === "global" || where === "project").length || 0;
  // Stays empty until there is a report, so the text below checks report again to tell "still
  // reading" from "all were called".
  const dusty = report ? unusedServers(report.servers, report.off, usage) : [];
  const colour = (name: string) => colourOf(name, report?.servers);
  // The same server name can stand in several rows, and the Set sends it once. Single and bulk
  // clicks both come through here, and busy disables their buttons while a change is running.
  const turnOff = (names: readonly string[]) => attempt(() => switchOff([...new Set(names)]));

  return (
    <div className="room-main usage-page" role="region" aria-label="MCP servers and tools in the last 30 days">
      <header>
        <h3>Last 30 days</h3>
        <span className="faint">
          {report
            ? `${grouped(total)} ${total === 1 ? "call" : "calls"} · ${servers.length} of ${watched || servers.length} servers called`
            : "Reading the calls…"}
        </span>
        <span className="end">
          <DayStrip days={totalDays(usage)} />
        </span>
      </header>
      <Wrong>{fail}</Wrong>
      <div className="columns">
        <div>
          <UsageGroup label="MCP servers called" title="Servers most called">
            {report && servers.length === 0 && (
              <p className="faint">
                {total === 0
                  ? "No tool call has been noted yet. The count starts when an agent next calls a tool."
                  : "No MCP server was called in the last 30 days."}
              </p>
            )}
            {servers.map(([key, calls], at) => (
              <Called
                key={key}
                at={at}
                name={key}
                colour={colour(key)}
                calls={calls}
                most={servers[0]![1].n}
                projects
              />
            ))}
          </UsageGroup>
          <UsageGroup label="Tools called" title="Tools most called">
            {report && tools.length === 0 && <p className="faint">No tool was called in the last 30 days.</p>}
            {tools.map(([key, calls], at) => {
              // Undefined for a tool that is not from an MCP server, which then takes OWN_TOOL.
              // The server name is needed for its colour, as the key covers server and tool
              // together.
              const server = parseMcpName(key)?.server;
              const of = server === undefined ? OWN_TOOL : colour(server);
              return <Called key={key} at={at} name={plain(key)} colour={of} calls={calls} most={tools[0]![1].n} />;
            })}
          </UsageGroup>
          <UsageGroup label="Not called in 30 days" title={`Gathering dust · ${dusty.length}`}>
            {dusty.length === 0 && (
              <p className="faint">
                {report ? "Every server on for Claude agents was called." : "Reading the servers…"}
              </p>
            )}
            {dusty.map(({ id, name, fact }) => (
              <UsageLine
                key={id}
                rank={null}
                colour={colour(name)}
                name={name}
                about={`never called${fact && ` · ${fact}`}`}
                end={
                  <SmallButton disabled={busy} onClick={() => void turnOff([name])}>
                    Turn off for Claude
                  </SmallButton>
                }
              />
            ))}
            {dusty.length > 0 && (
              <Dust
                count={dusty.length}
                gain=": each one adds its tool list to what an agent starts with."
                busy={busy}
                onClear={() => void turnOff(dusty.map(({ name }) => name))}
              />
            )}
          </UsageGroup>
        </div>
        <div>
          <UsageGroup label="Used in each project">
            {report && total === 0 && <p className="faint">No tool was called in a project in the last 30 days.</p>}
            {byProjectCalls(usage).map(({ id, name, top, n }) => (
              <UsageLine key={id} name={name} about={top.join(" · ")} end={<Times n={n} of={`${name} called`} />} />
            ))}
          </UsageGroup>
          <UsageGroup label="Who called what">
            {report && total === 0 && <p className="faint">No agent called a tool in the last 30 days.</p>}
            {byAgentCalls(usage).map(({ id, name, top, n }) => (
              <UsageLine
                key={id}
                head={<Heads who={[{ id, name }]} />}
                name={name}
                about={top.join(" · ")}
                end={<Times n={n} of={`${name} called`} />}
              />
            ))}
          </UsageGroup>
        </div>
      </div>
    </div>
  );
}

/**
 * One ranked entry, used for servers and tools alike. The place at counts from 0 and is shown from
 * 1.
 */
interface CalledProps {
  at: number;
  name: string;
  colour: string;
  calls: CallCount;
  /** The calls of the first one. */
  most: number;
  /** Tells in how many projects it was called. */
  projects?: boolean;
}

/**
 * The calls carry a projects record and the props have a projects flag, so the record is renamed
 * places here. The bar is measured against most: with 20 calls for the first entry, one with 5 is
 * given as 5 of 20. The "last called" text is worked out at render time and does not tick on by
 * itself.
 */
const Called = ({ at, name, colour, calls: { n, last, agents, projects: places }, most, projects }: CalledProps) => (
  <UsageLine
    rank={at + 1}
    colour={colour}
    name={name}
    about={
      <>
        <Heads who={Object.entries(agents).map(([id, agent]) => ({ id, name: agent.name }))} />
        <span className="cut">
          last called {ago(last, Date.now())}
          {projects && ` · ${counted(Object.keys(places).length, "project")}`}
        </span>
      </>
    }
    bar={{ n, most }}
    end={<Times n={n} of={`${name} called`} />}
  />
);
