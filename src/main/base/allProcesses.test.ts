import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, expect, test, vi } from "vitest";
import { allProcesses } from "./allProcesses";

const folder = mkdtempSync(join(tmpdir(), "processes-"));
afterAll(() => {
  vi.unstubAllEnvs();
  rmSync(folder, { recursive: true });
});

/** As on a Mac: whatever follows a "=" is the column's heading, and lines have 79 letters without "-ww". */
const MAC_PS = `#!/bin/sh
columns=
width=79
for given; do
  case $given in
    -ww) width=999 ;;
    *=?*) columns="$columns one"; echo "\${given#*=}" ;;
    *=) columns="$columns \${given%=}" ;;
  esac
done
echo "$columns $(printf %0100d 7)" | cut -c "1-$width"
`;

test("a Mac's ps tells every column, and whole lines", async () => {
  writeFileSync(join(folder, "ps"), MAC_PS, { mode: 0o755 });
  vi.stubEnv("PATH", `${folder}:${process.env.PATH}`);
  expect(await allProcesses("pid", "ppid", "command")).toBe(` pid ppid command ${"7".padStart(100, "0")}\n`);
});
