import { join } from "node:path";
import { createWebPages } from "../../desktop";
import { isOffices } from "../../shared/workflows/workflowMessage";
import { isFile, writeJson } from "../base/files";
import type { With } from "../made";
import { createAccess, createCertGate, isLocal } from "./access";
import { browserEnv, startEndpoint } from "./endpoint";
import { previewRequests } from "./requests";
import { createPreviews } from "./service";
import { createSiteCards } from "./siteCards";
import { createToolProcesses } from "./toolProcesses";
import { unaskedForm } from "./unasked";

/** The agents' Previews, which the person sees and uses, and their browser tools drive. */
export async function startPreviews(app: With<"agents" | "records" | "services">): Promise<void> {
  const { agents, home, desktop, dispatch, prefs, push, quit, records, services, windows } = app;
  const pages = createWebPages({ home, browser: process.env.QM_BROWSER });
  quit.onEnd(pages.close);
  /** Cut off by the person, until their next request. */
  const stopped = new Set<string>();
  const mayUse = (agentId: string) =>
    prefs.get().agentBrowser && !stopped.has(agentId) && records.byId(agentId) !== undefined;

  const previews = createPreviews({
    ...{ pages, push, mayUse },
    access: createAccess(join(home, "preview-sites.json")),
    certificates: createCertGate(join(home, "preview-certificates.json")),
    copy: desktop.clipboard.writeText,
    windowWith: windows.withId,
    asks: createSiteCards({
      byId: records.byId,
      ask: agents.permissions.ask,
      settled: agents.permissions.settled,
      answer: (agentId, question, ok) =>
        void previews
          .known(agentId)
          ?.answer(question, ok)
          .catch(() => {}),
    }),
    isOwn: (url) => isLocal(new URL(url).hostname) && new URL(url).port === String(desktop.port),
  });
  const neutral = join(home, "browser-tool");
  const tools = createToolProcesses(neutral);
  // npx looks for a project from there upwards, and finds this one.
  if (!isFile(join(neutral, "package.json"))) writeJson(join(neutral, "package.json"), {});
  // Of an app that was killed.
  void tools.endAll();
  quit.onEnd(tools.endAll);
  const endpoint = await startEndpoint({
    mayUse,
    connect(id, ...line) {
      tools.seal(id);
      return previews.connect(id, ...line);
    },
  });
  quit.onEnd(endpoint.close);

  // Also while they may not use it: the person can change that at any time, and a tool without an address would start a
  // browser of its own.
  services.addToLaunch(({ id }) => ({ env: { ...browserEnv(endpoint.urlFor(id), id), ...tools.env() } }));
  services.answer({
    approvedCommand(id, command, folder) {
      const agent = prefs.get().agentBrowser ? records.byId(id) : undefined;
      return agent && !agent.builder ? unaskedForm(command, { folder, own: agent.cwd, neutral }) : null;
    },
  });
  services.addToPrompt(async (id, prompt, { fromProgram }) => {
    // Neither another agent nor the end of its own task in the background gives it back.
    const isPersons = !isOffices(prompt) && !prompt.startsWith("<task-notification");
    if (stopped.has(id) && isPersons && (await fromProgram())) stopped.delete(id);
    return undefined;
  });
  services.on("asleep", ({ id }) => {
    void tools.end(id);
    endpoint.disconnect(id);
    return previews.rest(id);
  });
  services.on("removed", (id) => {
    void tools.end(id);
    endpoint.forget(id);
    return previews.close(id);
  });
  prefs.onChange(({ agentBrowser }) => {
    if (!agentBrowser) endpoint.disconnect();
  });

  dispatch.handle(
    previewRequests({
      previews,
      isAgent: (id) => records.byId(id) !== undefined,
      disconnect(agentId) {
        stopped.add(agentId);
        endpoint.disconnect(agentId);
      },
    }),
  );
}
