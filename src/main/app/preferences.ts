import { cleanPrefs } from "../../shared/preferences";
import type { Preferences, PreferencesPatch } from "../../shared/projects";
import { readJson, writeJson } from "../base/files";

export interface PreferencesStore {
  /** The record in force. */
  get(): Preferences;
  /**
   * Lays the given top-level keys over the record in force and saves it. What is invalid or missing in the result is
   * taken from `base`, the record in force when absent.
   */
  change(patch: PreferencesPatch, base?: Preferences): Preferences;
}

export function createPreferences(file: string): PreferencesStore {
  let current = cleanPrefs(readJson(file));
  return {
    get: () => current,
    change(patch, base = current) {
      current = cleanPrefs({ ...current, ...patch }, base);
      writeJson(file, current);
      return current;
    },
  };
}
