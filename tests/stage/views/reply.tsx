import { installCleanCopy } from "../../../src/renderer/shell/cleanCopy";
import { linkifyFiles, lookForNamed } from "../../../src/renderer/ui/links";
import type { FileInfo } from "../../../src/shared/projects";
import type { Scene } from "../stage";

/**
 * Paths are looked up exactly as written: src/ is a folder, but src without its slash is unknown.
 */
const there: Record<string, FileInfo["kind"]> = { "src/a.ts": "code", "src/": "folder" };

export const scenes: Record<string, Scene> = {
  /** A place for the markup of a reply. */
  empty: {
    answers: {
      "file:info": (_id, paths) =>
        paths.map((path) => {
          // An unknown path gives null in its own place, so the answer stays as long as paths and
          // in the same order.
          const kind = there[path];
          return kind ? { path, name: path, kind, size: 1, inside: true, rel: path } : null;
        }),
    },
    view: () => <div id="reply" style={{ padding: 24 }} />,
    play() {
      installCleanCopy();
      // Puts the functions within reach of scripts in the page. there is the same object that
      // file:info reads, so a path added to it from outside is found by the next lookup.
      Object.assign(window, { linkify: linkifyFiles, lookForNamed, there });
    },
  },
};
