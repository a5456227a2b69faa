// What the person does with skills in the library window.
import { errText } from "../../../bridge/errors";
import { folderNow } from "../../state/projects";
import { qm } from "../../ui/qm";
import { loadAll, loadFound, step } from "../known";
import { show } from "../showing";
import type { BulkResult } from "./SkillBulk";

const project = () => folderNow() ?? undefined;

/** Adds a found skill and opens what it became. */
export const addFound = (dir: string) =>
  step(async () => {
    const { added } = await qm.library.import(project(), [dir]);
    await loadAll();
    show({ open: added[0] });
  });

/** Whatever came of it, the library is listed again. */
async function inBulk(change: () => Promise<string>): Promise<BulkResult> {
  const result = await change().then(
    (text) => ({ text }),
    (error) => ({ text: errText(error), bad: true }),
  );
  await loadAll();
  return result;
}

export const addMany = (dirs: string[]) =>
  inBulk(async () => {
    const { added, skipped } = await qm.library.import(project(), dirs);
    return `Added ${added.length}${skipped.length > 0 ? `, skipped ${skipped.length} already here` : ""}.`;
  });

export const removeMany = (ids: string[]) =>
  inBulk(async () => {
    for (const id of ids) await qm.library.remove(id);
    return `Removed ${ids.length}.`;
  });

export async function openBulk(bulk: "add" | "remove"): Promise<void> {
  show({ open: undefined });
  await loadFound();
  show({ bulk });
}

export const switchClaude = (id: string, on: boolean) => step(() => qm.library.setClaude(id, on));

export const linkInto = (ids: readonly string[], target: Parameters<typeof qm.library.link>[1], on: boolean) =>
  step(async () => {
    for (const id of ids) await qm.library.link(id, target, on, project());
  });

/** Puts a link to the original in the place of a copy. When they differ, the person decides first. */
export const takeOriginal = (id: string, dir: string, at: DOMRect) =>
  step(async () => {
    const files = await qm.library.originalDiff(id, dir);
    if (files.length > 0) {
      show({ differs: { id, dir, files, at } });
      return;
    }
    // biome-ignore lint/correctness/useHookAtTopLevel: a request, whatever its name
    await qm.library.useOriginal(id, dir);
    await loadAll();
  });

export const takeOriginalAnyway = (id: string, dir: string) =>
  step(async () => {
    await qm.library.useOriginal(id, dir, true);
    show({ differs: undefined });
    await loadAll();
  });

/** Switches off for Claude what only costs. */
export const clearDust = (ids: readonly string[]) =>
  step(async () => {
    for (const id of ids) await qm.library.setClaude(id, false);
  });
