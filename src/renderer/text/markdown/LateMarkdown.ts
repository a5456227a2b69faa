import { late } from "../../ui/late";

/** For what stands in the window from its start: no first screen shows a reply. */
export const LateMarkdown = late(() => import("./Markdown").then((text) => text.Markdown));
