/*
 * Types the plain JavaScript lock; a null lock means another process holds the folder.
 */
import type { InstanceLock } from "./types";

export function lockInstance(home: string): Promise<InstanceLock | null>;
export function isRunning(home: string): Promise<boolean>;
export function lockFolder(folder: string): Promise<InstanceLock | null>;
