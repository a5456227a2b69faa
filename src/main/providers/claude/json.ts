// Small looks into JSON of unknown shape.
import { isRecord } from "../../../shared/clean";

export { parseJson, wordOf } from "../../../shared/clean";

export type Json = Record<string, unknown>;

/**
 * What is no record becomes a new empty object, so callers can destructure at once; toolOf
 * compares identity to tell the two cases apart.
 */
export const recordOf = (value: unknown): Json => (isRecord(value) ? value : {});
export const textOf = (value: unknown): string | undefined => (typeof value === "string" ? value : undefined);
export const numberOf = (value: unknown): number | undefined =>
  typeof value === "number" && Number.isFinite(value) ? value : undefined;
