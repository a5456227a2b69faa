/*
 * Answers the windows' requests to list the agent programs, sign in to one and install one.
 * Signing in and installing follow the same path: an id becomes a provider, detection decides
 * whether the request makes sense, and a terminal opens on the command. When that terminal ends,
 * the same refresh runs as when a window asks for one, so the next listing starts afresh. Whatever
 * can't be done is thrown as a refusal with words for the person.
 */
import { mkdirSync } from "node:fs";
import { homedir } from "node:os";
import { join } from "node:path";
import type { Handlers } from "../../bridge/table";
import type { ProviderSummary } from "../../shared/providers";
import { Refusal } from "../../shared/refusal";
import { resolveCommand } from "../base/command";
import type { AgentProvider, Environment } from "../providers/provider";
import { mailState } from "../providers/reachesOffice";
import type { Accounts } from "./accounts";
import { type Detector, installCommand, installLaunch, type ProgramKeep } from "./programs";

interface ProgramsRequestsDeps {
  /** The app's home folder. */
  home: string;
  providers: readonly AgentProvider[];
  detect: Detector;
  keep: ProgramKeep;
  binFor(provider: AgentProvider): string;
  accounts: Pick<Accounts, "signIn" | "lookAgain">;
  /** All windows look again at the programs and logins. */
  changed(): void;
  /** Opens a terminal on a program, which ends with it; gives the terminal's id. */
  openTerminal(program: { file: string; args: string[]; folder: string; env?: Environment; onEnd(): void }): string;
}

/** The agent programs: which are there, and the terminals in which a person installs them and signs in. */
export function programsRequests(deps: ProgramsRequestsDeps): Handlers {
  const { home, providers, detect, keep, binFor, accounts, changed, openTerminal } = deps;

  function known(id: string): AgentProvider {
    const provider = providers.find((each) => each.id === id);
    if (!provider) throw new Refusal("That program is not known.");
    return provider;
  }

  const summary = async (provider: AgentProvider): Promise<ProviderSummary> => {
    const { id, label, capabilities, models, modes, liveModes, relaunchModes, hireModes, autonomy } = provider;
    const { handbook, remoteNote } = provider;
    const words = { id, label, handbook, remoteNote };
    const lists = { models, modes, liveModes, relaunchModes, hireModes, autonomy };
    // Mail is looked at only once detection has answered, because the fields are worked out in
    // order.
    return { ...words, ...lists, capabilities, detection: await detect(provider), mail: mailState(provider) };
  };

  /** The person acted on a program: whatever was known of it may be wrong now. */
  const lookAgain = () => {
    // The windows are told last: one that lists again on hearing it comes after both refreshes
    // were called.
    keep.refresh();
    accounts.lookAgain();
    changed();
  };

  return {
    "list-providers": (_, refresh) => {
      if (refresh) lookAgain();
      // The summaries run side by side but keep the order of the providers; if one fails, the
      // whole list fails.
      return Promise.all(providers.map(summary));
    },

    "provider:sign-in": async (_, id, account = "") => {
      const provider = known(id);
      const signIn = accounts.signIn(id, account);
      // Waiting for detection comes after the account was looked up, so an error from that lookup
      // is the one that shows.
      if ((await detect(provider)).state === "not-installed") throw new Refusal(`${provider.label} is not installed.`);
      // The command may need arguments of its own before any others, so the prefix goes ahead of
      // those for signing in.
      const { file, prefix } = resolveCommand(binFor(provider));
      const folder = join(home, "sign-in");
      // With `recursive`, a folder left by an earlier sign-in is no error.
      mkdirSync(folder, { recursive: true });
      return openTerminal({ file, args: [...prefix, ...signIn.args], folder, env: signIn.env, onEnd: lookAgain });
    },

    "provider:install": async (_, id) => {
      const provider = known(id);
      const detection = await detect(provider);
      if (detection.state !== "not-installed") throw new Refusal(`${provider.label} is installed already.`);
      const command = installCommand(detection);
      if (!command) throw new Refusal(`${provider.label} has to be installed by hand.`);
      const launch = installLaunch(command, process.platform, process.env.SHELL);
      // Without a launch for this platform and shell, the person gets the command itself to run.
      if (!launch) throw new Refusal(`Copy this into PowerShell to install it: ${command}`);
      return openTerminal({ ...launch, folder: homedir(), onEnd: lookAgain });
    },
  };
}
