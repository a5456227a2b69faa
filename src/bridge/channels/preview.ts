import type {
  PreviewAnswer,
  PreviewElement,
  PreviewInput,
  PreviewMove,
  PreviewPoint,
  PreviewSight,
  PreviewSite,
  PreviewState,
} from "../../shared/preview";
import { ask, tell, texts, type } from "../kinds";

// The agents' Previews and their browser tool.
export const preview = {
  /** Null while the agent has no page yet. */
  "preview:state": ask("previewState", texts<(agentId: string) => PreviewState | null>),
  /** This window shows the Preview, and gets its pictures until it says null. */
  "preview:watch": tell("watchPreview", type<(agentId: string, sight: PreviewSight | null) => void>),
  /** What the person typed or clicked: no scheme is needed, and a site outside is asked about. */
  "preview:load": ask("loadPreview", texts<(agentId: string, address: string) => void>),
  "preview:move": tell("movePreview", type<(agentId: string, move: PreviewMove) => void>),
  "preview:input": tell("previewInput", type<(agentId: string, input: PreviewInput) => void>),
  "preview:answer": tell("answerPreview", type<(agentId: string, question: string, answer: PreviewAnswer) => void>),
  /** The element at that place; with its picture once it is picked. */
  "preview:element": ask(
    "previewElement",
    type<(agentId: string, at: PreviewPoint, picked: boolean) => PreviewElement | null>,
  ),
  /** Cuts the agent's browser tool off; it is told so when it tries again. */
  "browser:disconnect": tell("browserDisconnect", texts<(agentId: string) => void>),
  "preview:sites": ask("previewSites", type<() => PreviewSite[]>),
  /** Forgets what the person answered about it, and all that it keeps: also its sign-ins. */
  "preview:clear-site": ask("clearPreviewSite", texts<(site: string) => void>, "sites"),
  "preview:clear-all": ask("clearPreviewSites", type<() => void>, "sites"),
};
