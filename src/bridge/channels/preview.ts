import { ask, tell, type } from "../kinds";

// The preview browser and the agents' browser tool.
export const preview = {
  "preview:certs-allowed": ask("previewCertsAllowed", type<() => unknown>),
  "preview:allow-cert": ask("allowPreviewCert", type<(host?: unknown) => unknown>),
  "preview:page": tell("previewPage", type<(agentId?: unknown, id?: unknown) => void>),
  "preview:sites-allowed": tell("previewSitesAllowed", type<(sites?: unknown) => void>),
  "preview:ask-answer": tell("previewAskAnswer", type<(agentId?: unknown, url?: unknown, ok?: unknown) => void>),
  "browser:disconnect": tell("browserDisconnect", type<(agentId?: unknown) => void>),
  "preview:sites": ask("previewSites", type<(current?: unknown) => unknown>),
  "preview:clear-site": ask("clearPreviewSite", type<(site?: unknown) => unknown>),
  "preview:clear-all": ask("clearPreviewSites", type<() => unknown>),
};
