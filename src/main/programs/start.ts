/*
 * Builds the parts that find, run and sign in to agent programs, and hands their request handlers
 * to the dispatcher. The environment comes first and on its own; the rest takes it along with the
 * records and terminals. Detection, login runs and the asker are built around one keep of answers,
 * so refreshing it in one place counts for them all.
 */
import { delimiter } from "node:path";
import { userHome } from "../app/home";
import type { Frame } from "../app/start";
import { gitProgram } from "../git/git";
import { elsewhere, withGitOnPath } from "../git/program";
import { startGit } from "../git/start";
import type { With } from "../made";
import type { AgentProvider } from "../providers/provider";
import { providerById, providerOf, providers } from "../providers/registry";
import { commandRequests } from "../providers/requests";
import { createAccounts } from "./accounts";
import { accountsRequests } from "./accountsRequests";
import { createAsker } from "./ask";
import { createEnvironment } from "./environment";
import { loginPathReader } from "./loginPath";
import { binFor, createDetector, createLoginRunner, programKeep } from "./programs";
import { programsRequests } from "./requests";
import { toolRequests } from "./toolRequests";

/**
 * Returns without waiting for the login shell. If Git was not found, it is started once the whole
 * environment is there.
 */
export function startEnvironment({ desktop }: Pick<Frame, "desktop">) {
  // The person's start-up files would slow the window down, and nobody needs them before it is there.
  const environment = createEnvironment(loginPathReader({ after: desktop.loaded }), (env) =>
    withGitOnPath(elsewhere(providerById(undefined).env(env)), gitProgram(), delimiter),
  );
  // Git may lie where only the login shell looks.
  if (!gitProgram()) void environment.whole().then(startGit);
  return { environment };
}

type Needs = With<"environment" | "records" | "terminals">;

/** The agent programs, and the logins under which they run. */
export function startPrograms({ home, prefs, push, dispatch, environment, records, terminals }: Needs) {
  // Must stay a single instance: with a second one, a refresh would leave old answers with whoever
  // holds the other.
  const keep = programKeep();
  // Reads the preferences at every call, so a changed program path counts without building
  // anything again.
  const programPath = (provider: AgentProvider) => binFor(provider, prefs.get().providers);
  const accounts = createAccounts({
    home,
    userHome: userHome(),
    providers: providers(),
    prefs,
    binFor: programPath,
    environment: environment.whole,
  });
  // The order of these constants matters: the runner needs the accounts, and the detector needs
  // both.
  const runAs = createLoginRunner({ keep, binFor: programPath, accounts, cwd: home });
  const detect = createDetector({ keep, binFor: programPath, signedIn: accounts.signedIn, runAs });
  dispatch.handle(accountsRequests({ accounts, agents: records.all }));
  dispatch.handle(commandRequests(records.byId));
  dispatch.handle(
    toolRequests({ agentOf: records.byId, providerOf, binFor: programPath, environment: environment.whole }),
  );
  dispatch.handle(
    programsRequests({
      home,
      providers: providers(),
      detect,
      keep,
      binFor: programPath,
      accounts,
      // Only the name of the topic is pushed; a window has to ask for the new list itself.
      changed: () => push("programs"),
      openTerminal: terminals.start,
    }),
  );
  const asker = createAsker({
    providers: providers(),
    detect,
    lookAgain: keep.refresh,
    binFor: programPath,
    accounts,
    dial: () => prefs.get().workflows.dial,
  });
  // `forgetAnswers` clears only the keep. Unlike the refresh after a sign-in, it neither looks
  // again at the accounts nor tells the windows.
  return { programPath, accounts, detect, asker, runAs, forgetAnswers: keep.refresh };
}
