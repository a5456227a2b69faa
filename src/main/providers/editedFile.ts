const EDIT_TOOLS: ReadonlySet<string> = new Set(["Edit", "Write", "MultiEdit", "NotebookEdit"]);

/** The file that a tool call changes; undefined when it changes none. */
export function editedFile(tool: string, input: Record<string, unknown>): string | undefined {
  if (!EDIT_TOOLS.has(tool)) return undefined;
  return [input.file_path, input.notebook_path].find((path) => typeof path === "string");
}
