// The folder of the chat looks, where a person or an agent can read them, too. A look is kept as it was written: what
// today's checks leave out of it may show again one day.
import { readdirSync, readFileSync, rmSync } from "node:fs";
import { join } from "node:path";
import { isRecord } from "../../shared/clean";
import { readJson, statOf, writeJson, writeWhole } from "../base/files";

/** What a look's files hold, unchecked. */
export interface StoredLook {
  /** A record with `rules`. */
  layout?: unknown;
  css?: unknown;
  widgets?: unknown;
  meta?: unknown;
}

export type LookFiles = ReturnType<typeof lookFiles>;

export function lookFiles(folder: string) {
  const at = (name: string) => join(folder, name);
  const versionAt = (name: string) => join(folder, "history", name);
  const timeOf = (file: string) => Math.floor(statOf(file)?.mtimeMs ?? 0);
  const writeCompact = (file: string, value: unknown) => writeWhole(file, JSON.stringify(value));
  const remove = (file: string) => rmSync(file, { force: true });

  function recordIn(file: string): Record<string, unknown> | undefined {
    const read = readJson(file);
    return isRecord(read) ? read : undefined;
  }

  function textOf(file: string): string | undefined {
    try {
      return readFileSync(file, "utf8");
    } catch {
      return undefined;
    }
  }

  return {
    /** The look in force; undefined when neither of its files is there. */
    current(): StoredLook | undefined {
      const [record, css] = [recordIn(at("current.json")), textOf(at("current.css"))];
      return record || css !== undefined ? { ...record, css } : undefined;
    },
    currentTime: () => timeOf(at("current.json")),
    writeCurrent({ layout, css, widgets, meta }: StoredLook): void {
      writeJson(at("current.json"), { layout, widgets, meta });
      writeWhole(at("current.css"), typeof css === "string" ? css : "");
    },
    clearCurrent(): void {
      remove(at("current.css"));
      remove(at("current.json"));
    },
    /** The same, with all that stands in it; undefined when a part of it can't be read any more. */
    wholeCurrent(): StoredLook | undefined {
      const [record, css] = [recordIn(at("current.json")), textOf(at("current.css"))];
      return record && css !== undefined ? { ...record, css } : undefined;
    },

    draft(): (StoredLook & { by?: unknown; why?: unknown }) | undefined {
      const record = recordIn(at("draft.json"));
      return record && { ...record, css: textOf(at("draft.css")) };
    },
    writeDraft({ css, ...rest }: { css: string; layout: unknown; widgets: unknown; by: string; why: string }): void {
      writeWhole(at("draft.css"), css);
      writeCompact(at("draft.json"), rest);
    },
    clearDraft(): void {
      remove(at("draft.json"));
      remove(at("draft.css"));
    },

    /** Names of the style sheets under which the windows got stuck. */
    stuck: (): unknown => readJson(at("stuck.json")),
    writeStuck: (names: readonly string[]): void => writeCompact(at("stuck.json"), names),

    outcomes: (): unknown => readJson(at("outcomes.json")),
    writeOutcomes: (outcomes: unknown): void => writeCompact(at("outcomes.json"), outcomes),

    /** The files of the versions that aren't in force, the oldest first. */
    versions(): string[] {
      try {
        return readdirSync(at("history"))
          .filter((name) => name.endsWith(".json"))
          .sort();
      } catch {
        return [];
      }
    },
    version: (name: string): StoredLook | undefined => recordIn(versionAt(name)),
    versionTime: (name: string): number => timeOf(versionAt(name)),
    /** Gives the file's name. */
    writeVersion(n: number, { layout, css, widgets, meta }: StoredLook): string {
      const name = `${String(n).padStart(6, "0")}.json`;
      writeCompact(versionAt(name), { layout, css, widgets, meta });
      return name;
    },
    /** Changes nothing else in the file; false when it can't be read any more. */
    renameVersion(name: string, meta: object): boolean {
      const record = recordIn(versionAt(name));
      if (record) writeCompact(versionAt(name), withMeta(record, meta));
      return record !== undefined;
    },
    removeVersion: (name: string): void => remove(versionAt(name)),
  };
}

export const withMeta = (record: StoredLook, meta: object) => ({
  ...record,
  meta: { ...(isRecord(record.meta) && record.meta), ...meta },
});
