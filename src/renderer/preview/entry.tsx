/*
 * Plugs the preview into the window through two views: one brings a settings pane, the other a
 * tab, a chat fold for browser calls and a start hook. The tab's face is computed from the page
 * and wait stores, and followPages, begun in start, feeds the servers it looks at.
 */
import type { ListedAgent } from "../../shared/agents";
import type { View } from "../state/views";
import { useWaits } from "../state/waits";
import { late } from "../ui/late";
import { onPreview } from "../ui/links";
import { together } from "../ui/together";
import { groupBrowser } from "./cards/runs";
import { followPages, loadPage, showPreview, usePages } from "./page";

declare module "../state/layout" {
  interface Tabs {
    preview: object;
  }
}

const PreviewTab = late(() => import("./PreviewTab").then((file) => file.PreviewTab));
const BrowserCard = late(() => import("./cards/BrowserCard").then((file) => file.BrowserCard));
const PreviewSettings = late(() => import("./PreviewSettings").then((file) => file.PreviewSettings));

function useFace({ id }: ListedAgent) {
  const serves = usePages(({ servers }) => servers[id]?.some(({ alive }) => alive));
  const asks = useWaits((waits) => waits.some((one) => one.agentId === id && one.kind === "site" && !one.subagentId));
  // A request that waits for an answer outranks a running server; those of subagents don't count.
  const dot = asks ? "asks" : serves ? "live" : undefined;
  return { label: "Preview", about: "The page this agent is serving", dot };
}

/** It stands below the pages about agents themselves. */
export const previewPage: View = {
  settings: [{ id: "preview", label: "Preview", group: "Agents", icon: "desktop", Pane: PreviewSettings }],
};

export const preview: View = {
  tab: { name: "preview", icon: "desktop", useFace, Content: PreviewTab },
  chat: { foldFirst: (rows) => groupBrowser(rows, BrowserCard) },
  start() {
    return together(
      followPages(),
      onPreview(({ agentId, url }) => {
        // The tab is brought forward before the load begins, so it doesn't wait for the page.
        showPreview(agentId);
        return loadPage(agentId, url);
      }),
    );
  },
};
