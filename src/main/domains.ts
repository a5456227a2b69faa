// The start of the app from its desktop on, in order. This list is the only place where the domains meet: each exports its
// own step, which takes what it needs from the steps before it. What several add to (an agent's launch, a prompt) comes in
// this order, too.
import { startAgents, startRecords, startRounds, wakeRecent } from "./agents/start";
import { startPerformanceLog } from "./app/performance/start";
import { type DesktopUp, startWindows } from "./app/start";
import { startUp } from "./app/startUp";
import { startChats } from "./chat/start";
import { startDiagrams } from "./diagrams/start";
import { startFiles, type startPages } from "./files/start";
import { startCode, startGit, startSpecifications } from "./git/start";
import { startHandoffs } from "./handoffs/start";
import { startSkills } from "./library/skills/start";
import { startLibrary, startLibraryForAgents } from "./library/start";
import { startLooks } from "./looks/start";
import { startWidgets } from "./looks/widgets/start";
import { startMcp } from "./mcp/start";
import { startNotes } from "./notes/start";
import { startOffice } from "./office/start";
import { startPreviews } from "./preview/start";
import { startEnvironment, startPrograms } from "./programs/start";
import { openProjects, startProjects } from "./projects/start";
import { startServers } from "./servers/start";
import { startSubagents } from "./subagents/start";
import { startTerminals } from "./terminals/start";
import { startTodos, startTracking } from "./todos/start";
import { startUsage } from "./usage/start";
import { startStorage } from "./usage/storage/start";
import { startBuilder } from "./workflows/builder/start";
import { startFinish } from "./workflows/finish/start";
import { startWorkflows } from "./workflows/start";

/** What the start has made before it: with these the browser comes up. */
type Begun = DesktopUp & Awaited<ReturnType<typeof startPages>>;

/**
 * A step's function gets one object and picks from it by name: startDiagrams takes desktop, the
 * "first window" step takes dispatch, firstWindow, windows, lock and agents. So a step can't move
 * above the one that makes what it picks. A domain may stand here more than once, with its parts
 * far from each other: agents has its records near the top, its main step in the middle, and
 * wakeRecent and startRounds behind the first window. The names in quotes only label the steps.
 * What run() returns goes to the caller.
 */
export const startDomains = (begun: Begun) =>
  startUp(begun)
    .step("performance log", startPerformanceLog)
    .step("git", startGit)
    .step("environment", startEnvironment)
    .step("agent records", startRecords)
    .step("projects", startProjects)
    .step("windows", startWindows)
    .step("terminals", startTerminals)
    .step("agent programs", startPrograms)
    .step("usage", startUsage)
    .step("storage", startStorage)
    .step("files", startFiles)
    .step("chats", startChats)
    .step("diagrams", startDiagrams)
    .step("agents", startAgents)
    .step("dev servers", startServers)
    .step("office", startOffice)
    .step("previews", startPreviews)
    .step("library", startLibrary)
    .step("skills", startSkills)
    .step("subagents", startSubagents)
    .step("hand-offs", startHandoffs)
    .step("todos", startTodos)
    .step("workflows", startWorkflows)
    .step("landing", startFinish)
    .step("looks", startLooks)
    .step("widgets", startWidgets)
    .step("MCP servers", startMcp)
    .step("requests as todos", startTracking)
    .step("code", startCode)
    .step("notes", startNotes)
    .step("specifications", startSpecifications)
    .step("library for agents", startLibraryForAgents)
    .step("workflow builder", startBuilder)
    .step("projects' requests", openProjects)
    .step("first window", async ({ dispatch, firstWindow, windows, lock, agents }) => {
      // This isn't awaited; the step waits for the window on the next line instead.
      dispatch.open();
      // Nothing below runs before this promise is fulfilled. Should it reject, the step rejects
      // with it, and no handler for a second launch is set.
      await firstWindow;
      // The last notice is looked up at each further launch, not once here, so
      // windows.comeForward() gets the one that is current at that moment.
      lock.onSecondLaunch(() => windows.comeForward(agents.attention.lastNotice()));
    })
    .step("agents of a moment ago", wakeRecent)
    .step("rounds", startRounds)
    .run();
