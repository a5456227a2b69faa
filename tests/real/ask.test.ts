// One question to a model, through the program itself.
import { existsSync, mkdtempSync, readdirSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { askClaude } from "../../src/main/programs/ask";
import { startModel } from "../support/model";
import { claudeHome, installClaude } from "./program";

test("a long question is answered without tools, and leaves no conversation behind", async () => {
  const launch = { file: await installClaude(), prefix: [] };
  const model = await startModel();
  const home = mkdtempSync(join(tmpdir(), "real-ask-"));
  try {
    const answer = await askClaude(launch, "haiku", "Is it? ".repeat(50_000), claudeHome(home, model.url));
    expect(answer).toEqual({
      text: expect.stringMatching(/^Answer \d+ from the stand-in model\.$/),
      cost: expect.any(Number),
      model: expect.stringContaining("haiku"),
    });
    // The stand-in notes only requests that come with tools.
    expect(model.requests).toEqual([]);
    const projects = join(home, ".claude", "projects");
    expect(existsSync(projects) ? readdirSync(projects) : []).toEqual([]);
  } finally {
    await model.close();
    rmSync(home, { recursive: true, force: true });
  }
});
