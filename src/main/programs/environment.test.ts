import { chmodSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, expect, test, vi } from "vitest";
import { createEnvironment } from "./environment";
import { loginPathReader } from "./loginPath";

const dir = mkdtempSync(join(tmpdir(), "environment-"));
afterEach(() => {
  // The code under test overwrites process.env.PATH itself; as the test stubbed PATH first, this
  // puts the old value back.
  vi.unstubAllEnvs();
  rmSync(dir, { recursive: true, force: true });
});

test("the person's folders come first, also when their start-up files leave something running", async () => {
  const shell = join(dir, "shell");
  // The sleep inherits the shell's output and holds it open, so a reader that waited for its end
  // would hang.
  writeFileSync(shell, '#!/bin/sh\nPATH=/mine:/usr/bin\n/bin/sleep 10 &\nshift\neval "$1"\n');
  chmodSync(shell, 0o755);
  vi.stubEnv("PATH", "/usr/bin:/bin");
  vi.stubEnv("SHELL", shell);
  const environment = createEnvironment(loginPathReader(), ({ PATH }) => ({ PATH }));
  const { PATH } = await environment.whole();
  expect(PATH).toMatch(/^\/mine:\/usr\/bin:\/bin:.*\/\.local\/bin:/);
  expect(environment.get()).toEqual({ PATH });
  // Also for what the app asks by itself.
  expect(process.env.PATH).toBe(PATH);
});
