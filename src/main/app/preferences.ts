import { createNews } from "../../shared/news";
import { cleanPrefs, type Preferences, type PreferencesPatch } from "../../shared/preferences";
import { readClean, statOf, writeJson } from "../base/files";

export type PreferencesStore = ReturnType<typeof createPreferences>;

export function createPreferences(file: string) {
  const stamp = () => {
    const { mtimeMs, size, ino } = statOf(file) ?? {};
    return `${mtimeMs} ${size} ${ino}`;
  };
  let current = readClean(file, cleanPrefs);
  let known = stamp();
  const news = createNews<{ changed(prefs: Preferences): void }>();
  return {
    /** The record in force. */
    get: () => current,
    /**
     * Lays the given top-level keys over the record in force and saves it. What is invalid or missing in the result is
     * taken from `base`, the record in force when absent.
     */
    change(patch: PreferencesPatch, base?: Preferences) {
      // The person may have changed the file by hand; what can't be read of it is kept, and changes nothing.
      if (stamp() !== known)
        current = readClean(file, (stored) => (stored === undefined ? current : cleanPrefs(stored)));
      const next = cleanPrefs({ ...current, ...patch }, base ?? current);
      writeJson(file, next);
      known = stamp();
      current = next;
      news.tell("changed", current);
      return current;
    },
    /** Tells what follows the preferences at once. */
    onChange: (listener: (prefs: Preferences) => void) => news.on("changed", listener),
  };
}
