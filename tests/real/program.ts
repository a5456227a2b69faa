// The real Claude Code for the tests: installed once into the person's cache, and run against the stand-in model.
import { execFile } from "node:child_process";
import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { promisify } from "node:util";

export const API_KEY = "sk-ant-stand-in-0000000000000000000000000000000000";

/** The program's path; the first call on a machine installs it. */
export async function installClaude(): Promise<string> {
  // From the project's folder, where tests and benchmarks run: the latter are bundled elsewhere.
  return (await promisify(execFile)(process.execPath, ["tests/real/install.mjs"])).stdout;
}

/**
 * Makes `home` the home of a person who has answered the program's first-run questions, and gives the environment
 * that runs it there. It holds for the app as well, whose agents inherit it.
 */
export function claudeHome(
  home: string,
  modelUrl: string,
  trusted: string[] = [],
  settings: object = {},
): Record<string, string> {
  const quiet = { CLAUDE_CODE_DISABLE_NONESSENTIAL_TRAFFIC: "1", DISABLE_AUTOUPDATER: "1" };
  const config = {
    hasCompletedOnboarding: true,
    theme: "dark",
    customApiKeyResponses: { approved: [API_KEY.slice(-20)], rejected: [] },
    projects: Object.fromEntries(trusted.map((folder) => [folder, { hasTrustDialogAccepted: true }])),
  };
  mkdirSync(join(home, ".claude"), { recursive: true });
  writeFileSync(join(home, ".claude.json"), JSON.stringify(config));
  // Also in its settings: the app takes such variables out of what its agents inherit. Every account is offered what to
  // say next, which a program without a network doesn't do by itself.
  const env = { ...quiet, CLAUDE_CODE_ENABLE_PROMPT_SUGGESTION: "1" };
  const own = { promptSuggestionEnabled: true, env, ...settings };
  writeFileSync(join(home, ".claude", "settings.json"), JSON.stringify(own));
  return {
    ...quiet,
    HOME: home,
    PATH: process.env.PATH ?? "",
    TERM: "xterm-256color",
    LANG: "C.UTF-8",
    ANTHROPIC_BASE_URL: modelUrl,
    ANTHROPIC_API_KEY: API_KEY,
    IS_SANDBOX: "1",
    // Where the tests have no network of their own, nothing gets out all the same.
    HTTPS_PROXY: "http://127.0.0.1:9",
    NO_PROXY: "127.0.0.1,localhost",
  };
}
