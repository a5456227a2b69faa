// Records from a file that may have been changed by hand, or half lost by a disk: what a field can't hold is left out, so
// that one wrong value costs nothing else.
import { isRecord } from "../../shared/clean";

export type Test = (value: unknown) => boolean;
export type Tests<Of> = { [Field in keyof Required<Of>]: Test };

export const text: Test = (value) => typeof value === "string";
export const number: Test = Number.isFinite;
export const flag: Test = (value) => typeof value === "boolean";
export const listOf =
  (test: Test): Test =>
  (value) =>
    Array.isArray(value) && value.every(test);
/** A record with at least these fields. */
export const recordOf =
  (tests: Record<string, Test>): Test =>
  (value) =>
    isRecord(value) && Object.entries(tests).every(([name, test]) => test(value[name]));

/** The same record when all of it fits. Fields without a test stay: a newer version may know them. */
export function fitting<Of extends object>(record: Of, tests: Record<string, Test>): Of {
  const fits = ([name, value]: [string, unknown]) => !Object.hasOwn(tests, name) || tests[name]!(value);
  const entries = Object.entries(record);
  return entries.every(fits) ? record : (Object.fromEntries(entries.filter(fits)) as Of);
}
