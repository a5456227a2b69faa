/**
 * Types for the plain JavaScript in find.js, which TypeScript code imports.
 */
export function isSnap(path: string): boolean;
export function findBrowser(wanted?: string, env?: NodeJS.ProcessEnv, platform?: NodeJS.Platform): string | null;
