import { mkdirSync, mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { type Model, startModel } from "../support/model";
import { openTerminal } from "../support/terminal";
import { claudeHome, installClaude } from "./program";

let program: string;
let model: Model;
let root: string;

beforeAll(async () => {
  program = await installClaude();
  model = await startModel();
  root = mkdtempSync(join(tmpdir(), "real-claude-"));
});
afterAll(async () => {
  await model?.close();
  rmSync(root, { recursive: true, force: true });
});

test("a message is answered, with tools", async () => {
  const cwd = join(root, "shop");
  mkdirSync(cwd);
  const env = claudeHome(join(root, "home"), model.url, [cwd]);
  const terminal = openTerminal(program, ["--permission-mode", "manual"], { cwd, env });
  await terminal.until("manual mode on");
  terminal.write(
    '\x1b[200~say first\ncall Bash {"command":"echo hi there","description":"greet"}\nthen\nslow 30\nsay It said: RESULT, I say.\x1b[201~',
  );
  await terminal.sleep(200);
  terminal.write("\r");
  await terminal.until("It said: hi there, I say.");
  await terminal.close();
  expect(model.requests.at(-1)?.results).toBe("hi there");
});
