// Whether a program's agents reach the office's tools.
import type { MailState } from "../../shared/providers";
import type { AgentProvider } from "./provider";

type Reaching = Pick<AgentProvider, "capabilities" | "mail">;

export function mailState({ capabilities, mail }: Reaching): MailState {
  if (capabilities.mail) return "yes";
  // Without the capability the mail's own status decides; a provider that has no `mail` at all
  // counts as "no".
  return mail?.status() ?? "no";
}

export const reachesOffice = (provider: Reaching): boolean => ["yes", "connected"].includes(mailState(provider));
