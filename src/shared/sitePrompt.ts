// What a Preview asks about a site, as it stands over the page and where permissions stand.
import type { PreviewQuestion } from "./preview";
import { showUnseen } from "./unseen";

export type SiteQuestion = Extract<PreviewQuestion, { kind: "site" | "certificate" }>;

interface SitePrompt {
  title: string;
  /** What comes with a yes. */
  means: string;
  /** The address, or what is wrong with it. */
  about: string;
  yes: string;
  no: string;
}

export const isSiteQuestion = (question: PreviewQuestion): question is SiteQuestion =>
  question.kind === "site" || question.kind === "certificate";

export function sitePrompt(question: SiteQuestion, agentName: string): SitePrompt {
  const no = "Don't open";
  if (question.kind === "site")
    return {
      title: `Open ${showUnseen(question.site)}?`,
      means: `It isn't on this computer. What you sign in to there, ${agentName} can see and use, too.`,
      about: showUnseen(question.url),
      yes: "Open site",
      no,
    };
  return {
    title: `Trust ${showUnseen(question.host)}?`,
    means:
      "Its certificate can't be checked, so somebody else may answer in its name. A server of your own is often so.",
    about: showUnseen(question.reason),
    yes: "Trust it here",
    no,
  };
}
