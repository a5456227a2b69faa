import type { SkillFile } from "../../../shared/library/items";

interface NamedFile extends SkillFile {
  /** Below its group's folder. */
  name: string;
}

interface FileGroup {
  /** Empty for what lies beside SKILL.md. */
  folder: string;
  files: NamedFile[];
  /** Of those files that were counted. */
  tokens: number;
}

export const tokensOf = (files: readonly SkillFile[]): number => files.reduce((sum, { tokens = 0 }) => sum + tokens, 0);

/** A skill's files by their first folder: those beside SKILL.md, then the folder with most to read. */
export function fileGroups(files: readonly SkillFile[]): FileGroup[] {
  const folders = new Map<string, NamedFile[]>();
  for (const file of files) {
    const cut = file.path.indexOf("/");
    const folder = file.path.slice(0, Math.max(0, cut));
    const own = folders.get(folder) ?? [];
    own.push({ ...file, name: file.path.slice(cut + 1) });
    folders.set(folder, own);
  }
  return [...folders]
    .map(([folder, own]) => ({
      folder,
      files: own.sort((a, b) => a.name.localeCompare(b.name)),
      tokens: tokensOf(own),
    }))
    .sort(
      (a, b) =>
        Number(a.folder !== "") - Number(b.folder !== "") || b.tokens - a.tokens || a.folder.localeCompare(b.folder),
    );
}

/** What a file's badge says of its type. */
export function badgeOf(path: string): string {
  const [, type] = /\.([^./]*)$/.exec(path) ?? [];
  return type ? type.slice(0, 3).toUpperCase() : "—";
}
