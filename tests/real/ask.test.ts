// One question to a model, through the program itself.
import { existsSync, mkdtempSync, readdirSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { askClaude } from "../../src/main/programs/ask";
import { claudeAccounts } from "../../src/main/providers/claude/accounts";
import { startModel } from "../support/model";
import { API_KEY, claudeHome, installClaude } from "./program";

test.each([
  ["variables", false],
  ["settings", true],
])("a long question goes the way that the person's %s name, and leaves no conversation behind", async (_, isSet) => {
  // The cases differ in where the program learns the model's address and key: from environment
  // variables, or from the person's settings, where a command prints the key.
  const launch = { file: await installClaude(), prefix: [] };
  const model = await startModel();
  const home = mkdtempSync(join(tmpdir(), "real-ask-"));
  try {
    const helped = { env: { ANTHROPIC_BASE_URL: model.url }, apiKeyHelper: `echo ${API_KEY}` };
    const environment = claudeHome(home, model.url, [], isSet ? helped : {});
    // Without these variables the settings are the only way left to the model, so an answer proves
    // that they were used.
    if (isSet) for (const name of ["ANTHROPIC_BASE_URL", "ANTHROPIC_API_KEY"]) delete environment[name];
    const folder = join(home, ".claude");
    const reach = isSet ? claudeAccounts.reach(environment, folder) : { env: environment, settings: {} };
    // The question is 7 × 50,000 = 350,000 characters long.
    const answer = await askClaude(launch, "haiku", "Is it? ".repeat(50_000), reach);
    expect(answer).toEqual({
      text: expect.stringMatching(/^Answer \d+ from the stand-in model\.$/),
      cost: expect.any(Number),
      model: expect.stringContaining("haiku"),
    });
    // The stand-in notes only requests that come with tools.
    expect(model.requests).toEqual([]);
    // The program may not have made this folder at all, which counts as no conversation just like
    // an empty one.
    const projects = join(home, ".claude", "projects");
    expect(existsSync(projects) ? readdirSync(projects) : []).toEqual([]);
  } finally {
    await model.close();
    rmSync(home, { recursive: true, force: true });
  }
});
