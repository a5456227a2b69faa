// Style sheets under which the windows got stuck: an agent's sheet can keep a window at work for minutes, and the buttons
// that would take it away with it.
import { createHash } from "node:crypto";
import type { LookFiles } from "./lookFiles";

const MOST = 50;

const nameOf = (css: string): string => createHash("sha256").update(css).digest("hex").slice(0, 16);

export function createStuck(files: Pick<LookFiles, "stuck" | "writeStuck">) {
  const found = files.stuck();
  const names = new Set(Array.isArray(found) ? found.filter((name) => typeof name === "string") : []);
  let doubted = "";
  const write = () => files.writeStuck([...names, ...(doubted ? [doubted] : [])].slice(-MOST));

  return {
    has: (css: string): boolean => css !== "" && names.has(nameOf(css)),
    /** Noted as long as the doubt lasts; an empty sheet ends it. */
    doubt(css: string): void {
      const next = css && nameOf(css);
      if (next === doubted) return;
      doubted = next;
      write();
    },
    add(css: string): void {
      names.add(nameOf(css));
      doubted = "";
      write();
    },
    forget(css: string): void {
      if (names.delete(nameOf(css))) write();
    },
  };
}
