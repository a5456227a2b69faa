/*
 * Joins the library to the views: a tab whose content is imported on demand, and two parts for the
 * chat, a reader that sorts the uses by row and a margin that draws them.
 */
import { useLayout } from "../../state/layout";
import type { View } from "../../state/views";
import { late } from "../../ui/late";
import { ABOUT, hasLibrary } from "./about";
import { SlipsMargin, SlipsReader } from "./ChatSlips";
import { useLibraryUses } from "./uses";

declare module "../../state/layout" {
  interface Tabs {
    library: object;
  }
}

const AgentLibrary = late(() => import("./AgentLibrary").then((file) => file.AgentLibrary));

export const agentLibrary: View = {
  tab: {
    name: "library",
    icon: "library",
    // Giving undefined means that there is no face to show.
    useFace({ id }) {
      const has = hasLibrary(useLibraryUses(id));
      // Nothing closes it over what is being read.
      const shown = useLayout(({ view }) => view === "library");
      return has || shown ? { label: "Library", about: ABOUT } : undefined;
    },
    Content: AgentLibrary,
  },
  chat: { Reads: SlipsReader, Margin: SlipsMargin },
};
