import type { SwitchAgent, SwitchReport } from "../../shared/accounts";
import type { GitInfo } from "../../shared/code";
import type { AccountLimits } from "../../shared/events";
import type { LimitWindow } from "../../shared/limitWindows";
import type { Preferences } from "../../shared/preferences";
import type { AccountRow } from "../../shared/projects";
import type { MailPlan, MailState, ProviderSummary, StaleMail } from "../../shared/providers";
import { ask, texts, type } from "../kinds";

// Agent programs and their accounts.
export const programs = {
  "list-providers": ask("listProviders", type<(refresh?: boolean) => ProviderSummary[]>),
  "git:info": ask("gitInfo", type<() => GitInfo | null>),
  "provider:sign-in": ask("openSignIn", texts<(id: string, account?: string) => string>),
  "provider:install": ask("installProvider", texts<(id: string) => string>),
  "provider:mail-plan": ask("mailPlan", texts<(id: string) => MailPlan | null>),
  "provider:mail-set": ask("setMail", type<(id: string, on: boolean) => MailState>),
  "provider:mail-stale": ask("mailStale", texts<(id: string) => StaleMail[]>),
  "provider:mail-forget": ask("forgetMail", texts<(id: string, name: string) => StaleMail[]>),
  "accounts:list": ask("listAccounts", type<() => AccountRow[]>),
  "accounts:needing-sign-in": ask("accountsNeedingSignIn", type<() => number>),
  "accounts:add": ask("addAccount", texts<(provider: string, name: string) => string>),
  "accounts:rename": ask("renameAccount", texts<(id: string, name: string, provider: string) => Preferences>),
  "accounts:remove": ask("removeAccount", texts<(id: string) => Preferences>),
  /** Moves one agent; an empty account is the program's own login. */
  "agent-set-account": ask("setAccount", texts<(id: string, account: string) => void>),
  "accounts:agents": ask("accountAgents", type<() => SwitchAgent[]>),
  "accounts:switch-all": ask(
    "switchAllAgents",
    type<(account: string, stopWorking: boolean, ids?: string[]) => SwitchReport[]>,
  ),
  "accounts:switch-stop": ask("stopSwitch", type<() => void>),
  "get-usage": ask("getUsage", type<() => AccountLimits>),
  /** What is left of every login's allowances. With `refresh` the programs are asked anew. */
  "limits:get": ask("getLimits", type<(refresh?: boolean) => LimitWindow[]>),
};
