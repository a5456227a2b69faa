// What the system reports of files and programs names codes and calls. The person reads a sentence, and what can be done.

interface SystemError {
  code?: string;
  path?: string;
  syscall?: string;
}

/** A report of the system's in words for the person; undefined for any other error. */
export function systemWords(error: unknown): string | undefined {
  const { code, path, syscall } = (error ?? {}) as SystemError;
  // What is being written lies under that name until it is whole.
  const it = path?.replace(/\.tmp$/, "");
  switch (code) {
    case "ENOSPC":
    case "EDQUOT":
      return "The disk is full. Make some room on it, then try again.";
    case "EMFILE":
    case "ENFILE":
      return "Too many files are open on this computer. Close some programs, then try again.";
    case "EISDIR":
      return `${it ?? "That"} is a folder, not a file.`;
    case "EIO":
      return `The disk reports an error${it ? ` with ${it}` : ""}.`;
    case "ECONNREFUSED":
      return "Nothing answers at that address.";
    case "ENOTFOUND":
    case "EAI_AGAIN":
      return "That address was not found. Check it, and the connection to the network.";
  }
  if (!it) return undefined;
  switch (code) {
    case "EACCES":
    case "EPERM":
      return `Quillmoor has no permission to use ${it}. Give your user access to it.`;
    case "EROFS":
      return `${it} lies on a disk that can only be read.`;
    case "ENOENT":
      // The system doesn't tell the two apart.
      if (syscall?.startsWith("spawn")) return `There is no program ${it} here, or its folder is gone.`;
      return `${it} is not there any more.`;
    case "ENOTDIR":
      return `${it} is not a folder.`;
  }
  return undefined;
}

/** Why something failed, as the person reads it. */
export const reasonOf = (error: unknown): string =>
  systemWords(error) ?? (error instanceof Error ? error.message : String(error));
