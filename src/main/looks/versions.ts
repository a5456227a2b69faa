// Every look that the person kept and that isn't in force now. Their files may hold megabytes: each is read once, and what
// is known of it afterwards is a few words.
import { isRecord } from "../../shared/clean";
import type { ChatMod } from "../../shared/looks/look";
import type { LookVersion, VersionMeta } from "../../shared/looks/state";
import { checkMod } from "./checks/checkMod";
import type { LookFiles, StoredLook } from "./lookFiles";
import { metaIn, unsignedMeta } from "./records";
import { swatchOf } from "./swatch";

/** More than these are kept only when the person named them. */
const MOST = 49;

type About = Omit<LookVersion, "active">;

export const modIn = ({ layout, css, widgets }: StoredLook): ChatMod =>
  checkMod({ layout: isRecord(layout) ? layout.rules : undefined, css, widgets }).mod;

/** What is told of a version. Its checks take their time, and wait until somebody wants to see it. */
export const about = (look: StoredLook, meta: VersionMeta): About => ({
  ...meta,
  ...sizesOf(look),
  swatch: swatchOf(sheetOf(look)),
});

const sheetOf = ({ css }: StoredLook) => (typeof css === "string" ? css : "");
const countOf = (value: unknown) => (Array.isArray(value) ? value.length : 0);
const sizesOf = (look: StoredLook) => ({
  cssBytes: sheetOf(look).length,
  rules: countOf(isRecord(look.layout) && look.layout.rules),
  widgets: countOf(look.widgets),
});

export const holdsNothing = (look: StoredLook): boolean => Object.values(sizesOf(look)).every((size) => size === 0);

export function createVersions(files: LookFiles) {
  /** By their numbers. */
  const kept = new Map<number, { file: string; about: About }>();
  for (const file of files.versions()) {
    const look = files.version(file);
    const meta =
      look && (metaIn(look.meta) ?? metaIn(unsignedMeta(Number.parseInt(file, 10), files.versionTime(file))));
    if (look && meta && !kept.has(meta.n)) kept.set(meta.n, { file, about: about(look, meta) });
  }

  function remove(n: number): boolean {
    const version = kept.get(n);
    if (version) files.removeVersion(version.file);
    return kept.delete(n);
  }

  return {
    all: (): About[] => [...kept.values()].map((version) => version.about),
    highest: (): number => Math.max(0, ...kept.keys()),
    metaOf: (n: number): VersionMeta | undefined => metaIn(kept.get(n)?.about),
    /** The look as it was written; undefined when its file can't be read any more. */
    look(n: number): StoredLook | undefined {
      const version = kept.get(n);
      return version && files.version(version.file);
    },
    add(look: StoredLook, meta: VersionMeta): void {
      kept.set(meta.n, { file: files.writeVersion(meta.n, { ...look, meta }), about: about(look, meta) });
    },
    rename(n: number, name: string): boolean {
      const version = kept.get(n);
      if (!version || !files.renameVersion(version.file, { n, name })) return false;
      version.about = { ...version.about, name };
      return true;
    },
    remove,
    /** Lets the oldest go when there are too many. */
    thinOut(): void {
      const unnamed = [...kept].filter(([, { about }]) => !about.name).map(([n]) => n);
      for (const n of unnamed.sort((a, b) => a - b).slice(0, Math.max(0, kept.size - MOST))) remove(n);
    },
  };
}
