// Claude Code, as the app drives it.
import { USUAL_MODELS } from "../../../shared/models";
import type { AgentProvider } from "../provider";
import { claudeAccounts } from "./accounts";
import { boundKeys } from "./boundKeys";
import { claudeCalls } from "./calls";
import { listCommands } from "./commands";
import { detectClaude } from "./detect";
import { startHookServer } from "./hookServer";
import { claudeKeys } from "./keys";
import { agentEnv, launchArgs, prepare } from "./launch";
import { readLimits } from "./limits";
import { claudeModes } from "./modes";
import { claudeScreen } from "./screen";
import { tools } from "./tools";
import { claudeTranscript } from "./transcript";

/**
 * Gathers the parts of Claude Code's support into one AgentProvider. Functions such as
 * startHookServer and prepare are handed over uncalled, so building the object opens no ports and
 * writes no launch files. The order of the spreads matters: a key in claudeModes replaces the same
 * key above it and yields to one below. claudeKeys is typed without "bound", which is therefore
 * added here. The models are copied into an array of their own, so that a change to this list
 * leaves USUAL_MODELS as it was.
 */
export const claudeProgram: AgentProvider = {
  id: "claude",
  label: "Claude Code",
  bin: "claude",
  capabilities: {
    permissionsInWorld: true,
    liveModeSwitch: true,
    subagents: true,
    rewind: true,
    compact: true,
    limits: true,
    accounts: true,
    liveLimits: true,
    tools: true,
    mail: true,
    clone: true,
    changeRole: true,
    chrome: true,
    budget: true,
    sideQuestion: true,
    nativeSkills: true,
    remote: true,
  },
  detect: detectClaude,
  accounts: claudeAccounts,
  limits: { read: readLimits },
  calls: claudeCalls,
  transcript: claudeTranscript,
  screen: claudeScreen,
  keys: { ...claudeKeys, bound: boundKeys },
  models: [...USUAL_MODELS],
  ...claudeModes,
  countsRequests: true,
  handbook: "CLAUDE.md",
  remoteNote: "The account has to be signed in with a claude.ai login.",
  // Its plan mode tells the model to write a plan and ask for approval, and a yes there would let it edit.
  reading: { mode: "manual", deny: ["Edit", "Write", "NotebookEdit", "EnterPlanMode"] },
  commands: { list: listCommands },
  tools,
  events: { start: startHookServer },
  env: agentEnv,
  prepare,
  args: launchArgs,
};
