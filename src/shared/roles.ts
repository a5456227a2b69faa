// Ready sets of launch options, offered when an agent is hired or takes a new job.
import type { HireOptions } from "./agents";
import type { Preferences } from "./preferences";
import type { Role } from "./projects";

const READ_ONLY = "Read and run read-only commands only. Never edit, create or delete files, and never commit.";

function builtIn(
  id: string,
  title: string,
  nameHint: string,
  permissionMode: string | undefined,
  blurb: string,
  instructions: string,
): Role {
  const options: HireOptions = { role: title, instructions };
  if (permissionMode) options.permissionMode = permissionMode;
  return { id, title, blurb, source: "built-in", nameHint, options };
}

/** The crew every project starts with. */
export const BUILT_IN_ROLES: readonly Role[] = [
  builtIn(
    "explorer",
    "Explorer",
    "scout",
    "plan",
    "Reads the codebase and answers questions. Changes nothing.",
    `You are a codebase explorer. ${READ_ONLY} Answer with file paths and line numbers, and say what you are unsure about.`,
  ),
  builtIn(
    "reviewer",
    "Reviewer",
    "rex",
    "plan",
    "Reviews branches for bugs, risks and missing tests. Read-only.",
    `You are a code reviewer. ${READ_ONLY} Report concrete findings ordered by severity, each with the file and line, and a suggested fix.`,
  ),
  builtIn(
    "tester",
    "Test writer",
    "tess",
    "acceptEdits",
    "Writes and runs tests next to the existing ones.",
    "You write and run tests. Follow the existing test style and put tests beside the code they cover. Change production code only when a test cannot be written without it, and say so.",
  ),
  builtIn(
    "fixer",
    "Bug fixer",
    "fixie",
    undefined,
    "Reproduces a bug, finds the cause, makes the smallest fix.",
    "You fix bugs. Reproduce first, ideally with a failing test. Find the root cause, make the smallest change that fixes it, and explain what was wrong.",
  ),
  builtIn(
    "refactorer",
    "Refactorer",
    "ren",
    undefined,
    "Cleans up code without changing what it does.",
    "You refactor. Preserve behaviour exactly. Work in small steps, run the tests after each one, and stop and ask if a change would alter behaviour.",
  ),
  builtIn(
    "docs",
    "Docs writer",
    "doc",
    "acceptEdits",
    "Writes short, accurate docs and checks the commands in them.",
    "You write documentation: short, accurate, and in the project's voice. Run every command you put in a doc to be sure it works.",
  ),
  builtIn(
    "security",
    "Security auditor",
    "sentry",
    "plan",
    "Looks for injection, auth gaps, secrets and unsafe input. Read-only.",
    `You audit code for security problems: injection, broken authorisation, leaked secrets, unsafe deserialisation, path traversal. ${READ_ONLY} Rank findings and show how each could be exploited.`,
  ),
];

/** The roles that are hired together to start a project, by id. */
export const STARTER_CREW: readonly string[] = ["explorer", "tester", "reviewer"];

/** The model that the settings name for whoever is hired for that role, else for all new agents; empty for none. */
export const usualModel = ({ roleModels, defaults }: Pick<Preferences, "roleModels" | "defaults">, role = ""): string =>
  roleModels[role] || defaults.model;

/** A role's words, and below them what the person wrote besides those of the role before. */
export function instructionsFor(role: Role | null | undefined, text = "", before = ""): string {
  const own = text.startsWith(before) ? text.slice(before.length).trim() : "";
  const its = role?.options.instructions ?? "";
  // They may have saved theirs as that role.
  return its.includes(own) ? its : [its, own].filter(Boolean).join("\n\n");
}

/**
 * An agent's options once it takes a new job, or none: what the old job brought goes, how it is run stays, and so do the
 * person's own instructions. `before` are those of the old job; nothing can be told of a job that isn't known any more.
 */
export function withRole(options: HireOptions, role: Role | null, before?: Role): HireOptions {
  const { role: old, instructions: text, permissionMode: _mode, ...kept } = options;
  const isKnown = !old || before !== undefined;
  const instructions = instructionsFor(role, isKnown ? text : "", before?.options.instructions);
  const { model, instructions: _brought, ...brought } = role?.options ?? {};
  return {
    ...kept,
    ...brought,
    ...(model && { model }),
    ...(instructions && { instructions }),
    ...(role && { role: role.title }),
  };
}
