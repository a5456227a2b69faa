/**
 * Types for the plain JavaScript; both functions take the manifest's text, not its path.
 */
export function homeDirName(manifest: string): string;
export function homeFolder(manifest: string): string;
