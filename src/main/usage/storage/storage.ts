// The storage report: measured when somebody asks, and kept for the next time. It only tells; nothing is deleted.
import { readdir } from "node:fs/promises";
import { basename, join } from "node:path";
import type { AgentRecord } from "../../../shared/agents";
import { isRecord } from "../../../shared/clean";
import type { StorageArea, StoragePlace, StorageReport } from "../../../shared/usage/storage";
import { counted } from "../../../shared/words";
import { isFolder, readJson, writeWhole } from "../../base/files";
import { singleFlight } from "../../base/once";
import { areaOf, arrange, type Owner } from "./arrange";
import type { Measure } from "./measure";

/** Of the app's own folder; the rest is one line. */
const LISTED = 12;

export interface StorageDeps {
  /** The app's home folder. */
  home: string;
  /** Where the agents' worktrees of a project are. */
  worktreesOf(project: string): string;
  projects(): string[];
  agents(): readonly (Owner & Pick<AgentRecord, "repoPath">)[];
  /**
   * Takes groups of paths and answers in the same shape: the code here finds each size by its
   * group and its place in that group.
   */
  measure: Measure;
  onChange(): void;
  now?(): number;
}

const isArea = (value: unknown): value is StorageArea => isRecord(value) && Array.isArray(value.places);

/**
 * What can't be read as a report gives the empty one. A single area that doesn't fit is dropped
 * while the others stay, and measuring starts as false whatever the file says.
 */
function cleanReport(raw: unknown): StorageReport {
  const empty = { at: null, measuring: false, workspaces: [], data: null };
  if (!isRecord(raw) || !Array.isArray(raw.workspaces)) return empty;
  const at = typeof raw.at === "number" ? raw.at : null;
  return { ...empty, at, workspaces: raw.workspaces.filter(isArea), data: isArea(raw.data) ? raw.data : null };
}

/**
 * A folder that is missing or can't be read counts as empty, so it doesn't end the measurement.
 */
async function entriesOf(folder: string) {
  return readdir(folder, { withFileTypes: true }).catch(() => []);
}

export function createStorage(deps: StorageDeps) {
  const { home, measure, onChange, now = Date.now } = deps;
  const file = join(home, "storage.json");
  let report = cleanReport(readJson(file, () => {}));

  async function projectArea(path: string): Promise<StorageArea> {
    const root = deps.worktreesOf(path);
    const folders = (await entriesOf(root)).filter((entry) => entry.isDirectory()).map(({ name }) => join(root, name));
    // The project's folder goes first in the group, so its size comes off the front and sizes[n]
    // belongs to folders[n].
    const [[folder, ...sizes] = []] = await measure([[path, ...folders]]);
    return arrange({
      path,
      agents: deps.agents().filter(({ repoPath }) => repoPath === path),
      folder: folder!,
      worktrees: folders.map((folder, n) => ({ path: folder, ...sizes[n]! })),
      now: now(),
    });
  }

  async function ownArea(): Promise<StorageArea> {
    // The worktrees are left out because projectArea and forgotten measure them; here the same
    // bytes would be told twice.
    const entries = (await entriesOf(home)).filter((entry) => !entry.isSymbolicLink() && entry.name !== "worktrees");
    const paths = entries.map(({ name }) => join(home, name));
    const sizes = await measure(paths.map((path) => [path]));
    const places = paths
      .map((path, n): StoragePlace => {
        return { id: path, name: basename(path), note: "", bytes: sizes[n]![0]!.bytes, regen: 0, kind: "data", path };
      })
      .sort((a, b) => b.bytes - a.bytes);
    // Cuts places itself down to the 12 largest and returns the rest: of 15 entries, three are
    // summed into one line. This relies on the sort above.
    const others = places.splice(LISTED);
    const bytes = others.reduce((sum, place) => sum + place.bytes, 0);
    if (bytes > 0)
      places.push({ id: "rest", name: counted(others.length, "other"), note: "", bytes, regen: 0, kind: "data" });
    return areaOf(home, "Quillmoor data", [...places, ...(await forgotten())]);
  }

  /** Agents' folders of projects that the app doesn't list any more. */
  async function forgotten(): Promise<StoragePlace[]> {
    // Compared as text, so worktreesOf has to spell a folder just as the join below does;
    // otherwise a listed project's folder shows up as forgotten.
    const known = new Set(deps.projects().map(deps.worktreesOf));
    const entries = (await entriesOf(join(home, "worktrees"))).filter((entry) => entry.isDirectory());
    const paths = entries.map(({ name }) => join(home, "worktrees", name)).filter((path) => !known.has(path));
    const sizes = await measure(paths.map((path) => [path]));
    return paths.flatMap((path, n): StoragePlace[] => {
      const size = sizes[n]![0]!;
      const place = { id: path, name: basename(path), note: "agents' folders of a forgotten project", path };
      return size.bytes > 0 ? [{ ...place, ...size, kind: "orphan" }] : [];
    });
  }

  const run = singleFlight(async () => {
    // The report bears the time the measurement began, not when it ended.
    const at = now();
    report = { ...report, measuring: true };
    onChange();
    try {
      const projects = deps.projects();
      const measured: StorageArea[] = [];
      for (const path of projects) {
        if (!isFolder(path)) continue;
        measured.push(await projectArea(path));
        const done = new Set(measured.map((area) => area.path));
        // Areas not yet reached keep their earlier figures: with A, B and C listed and A done, the
        // new A stands before the old B and C. A project no longer listed drops out here.
        const older = report.workspaces.filter((area) => !done.has(area.path) && projects.includes(area.path));
        report = { ...report, workspaces: [...measured, ...older] };
        onChange();
      }
      // The time and the app's own data change only here, once everything is measured. The copy in
      // the file says false for measuring, as the next start has none running.
      report = { at, measuring: true, workspaces: measured, data: await ownArea() };
      try {
        writeWhole(file, JSON.stringify({ ...report, measuring: false }));
      } catch {
        // The next measurement tries again.
      }
    } finally {
      // Also runs after a failure, or the report would say measuring for good.
      report = { ...report, measuring: false };
      onChange();
    }
  });

  return {
    report: () => report,
    /** One measurement at a time: who asks meanwhile gets the end of that one. */
    measure: run,
  };
}
