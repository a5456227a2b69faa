import type { AppInfo } from "../../shared/providers";
import { ask, type } from "../kinds";

// Updates of the app.
export const updates = {
  "updates:check": ask("checkUpdates", type<(channel?: unknown) => unknown>),
  "updates:state": ask("updateState", type<() => unknown>),
  "app:info": ask("appInfo", type<() => AppInfo>),
  "updates:download": ask("downloadUpdate", type<(channel?: unknown) => unknown>),
  "updates:cancel": ask("cancelUpdateDownload", type<(channel?: unknown) => unknown>),
  "updates:install": ask("installUpdate", type<(channel?: unknown) => unknown>),
  "updates:reveal": ask("revealUpdate", type<(kind?: unknown, channel?: unknown) => unknown>),
};
