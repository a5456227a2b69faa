// What folders take on the disk. There may be millions of files: a process of its own goes through them, and takes only
// what time the agents and the windows leave.
import { run } from "../../base/run";

export interface Size {
  /** On the disk, which gives whole blocks. */
  bytes: number;
  /** The part of it that an install or a build would bring back. */
  regen: number;
}

/** Gives the sizes of files and folders. Within one group, a file that stands in several places is counted once. */
export type Measure = (groups: string[][]) => Promise<Size[][]>;

export const createMeasure =
  (signal?: AbortSignal): Measure =>
  async (groups) => {
    const input = JSON.stringify(groups);
    const { stdout } = await run(process.execPath, ["-e", `(${measureAll})(require)`], { input, signal });
    return JSON.parse(stdout);
  };

/** Its text is that process's whole program: it may use nothing from outside. */
function measureAll(load: NodeJS.Require): void {
  const { lstatSync, readdirSync, readFileSync } = load("node:fs") as typeof import("node:fs");
  const { join } = load("node:path") as typeof import("node:path");
  const { constants, setPriority } = load("node:os") as typeof import("node:os");
  const BROUGHT_BACK = "node_modules dist build out .venv .next .turbo .cache __pycache__".split(" ");
  const app = process.ppid;

  function list(folder: string) {
    try {
      return readdirSync(folder, { withFileTypes: true });
    } catch {
      return [];
    }
  }

  function sizeOf(root: string, seen: Set<string>): Size {
    const size = { bytes: 0, regen: 0 };
    const addFile = (path: string, regen: boolean) => {
      const found = lstatSync(path, { throwIfNoEntry: false });
      if (!found) return;
      if (found.nlink > 1) {
        const file = `${found.dev}:${found.ino}`;
        if (seen.has(file)) return;
        seen.add(file);
      }
      // Windows counts no blocks.
      const bytes = found.blocks === undefined ? found.size : found.blocks * 512;
      size.bytes += bytes;
      if (regen) size.regen += bytes;
    };
    if (!lstatSync(root, { throwIfNoEntry: false })?.isDirectory()) {
      addFile(root, false);
      return size;
    }
    const folders = [{ path: root, regen: false }];
    for (let folder = folders.pop(); folder; folder = folders.pop()) {
      // Nobody waits for the answer any more.
      if (process.ppid !== app) process.exit();
      for (const entry of list(folder.path)) {
        const path = join(folder.path, entry.name);
        if (entry.isDirectory()) folders.push({ path, regen: folder.regen || BROUGHT_BACK.includes(entry.name) });
        else if (entry.isFile()) addFile(path, folder.regen);
      }
    }
    return size;
  }

  try {
    setPriority(constants.priority.PRIORITY_LOW);
  } catch {
    // It goes on as it is.
  }
  const groups: string[][] = JSON.parse(readFileSync(0, "utf8"));
  const sizes = groups.map((roots) => {
    const seen = new Set<string>();
    return roots.map((root) => sizeOf(root, seen));
  });
  process.stdout.write(JSON.stringify(sizes));
}
