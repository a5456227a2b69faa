import { randomUUID } from "node:crypto";
import { closeSync, fstatSync, openSync, readSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";

export type Outlet = ReturnType<typeof outlet>;

/** A file that no folder lists: a program can print there also when nobody is left to read it. */
export function outlet() {
  const file = join(tmpdir(), `quillmoor-${randomUUID()}`);
  const fd = openSync(file, "ax+", 0o600);
  const unlist = () => {
    try {
      rmSync(file, { force: true });
    } catch {
      // Some systems let go of it only once it is closed.
    }
  };
  unlist();
  return {
    fd,
    /** What was printed, at most so many bytes; then it is closed. */
    take(most: number) {
      const printed = Buffer.alloc(Math.min(fstatSync(fd).size, most));
      // The program wrote at the same place from which a plain read would go on.
      const length = readSync(fd, printed, 0, printed.length, 0);
      closeSync(fd);
      unlist();
      return printed.subarray(0, length);
    },
  };
}
