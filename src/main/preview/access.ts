import { entriesOf } from "../../shared/clean";
import { readClean, readJson, writeJson } from "../base/files";

const LOCAL = /^(?:(?:.+\.)?localhost|127(?:\.\d{1,3}){3}|\[::1\])$/;

export const isLocal = (host: string): boolean => LOCAL.test(host);

/** What is asked about: one answer holds for a site and all below it. */
export const siteOf = (url: string): string => new URL(url).hostname.replace(/^www\./, "");

/** What the person said of sites outside this computer. */
export type Access = ReturnType<typeof createAccess>;

/** Whose certificates the person trusts although the browser doesn't. */
export type CertGate = ReturnType<typeof createCertGate>;

/**
 * Servers on this computer are trusted from then on. Of others the person is asked again after a restart: behind the
 * same name somebody else may answer by then.
 */
export function createCertGate(file: string) {
  const read = readJson(file);
  const kept = Array.isArray(read) ? read.filter((host) => typeof host === "string") : [];
  const answers = new Map<string, boolean>(kept.map((host) => [host, true]));
  const isKept = ([host, ok]: [string, boolean]) => ok && isLocal(new URL(`https://${host}`).hostname);
  const save = () =>
    writeJson(
      file,
      [...answers].filter(isKept).map(([host]) => host),
    );
  return {
    trusts: (host: string) => answers.get(host),
    answer(host: string, ok: boolean) {
      answers.set(host, ok);
      save();
    },
    forget(host?: string) {
      const isOf = (each: string) => host === undefined || new URL(`https://${each}`).hostname === host;
      for (const each of answers.keys()) if (isOf(each)) answers.delete(each);
      save();
    },
  };
}

const answersIn = (stored: unknown): Record<string, boolean> =>
  Object.fromEntries(entriesOf(stored).filter((entry): entry is [string, boolean] => typeof entry[1] === "boolean"));

export function createAccess(file: string) {
  let answers = new Map(Object.entries(readClean(file, answersIn)));
  const change = (next: Map<string, boolean>) => {
    writeJson(file, Object.fromEntries(next));
    answers = next;
  };
  return {
    /** Undefined while they were never asked. */
    allowed(url: string) {
      if (isLocal(new URL(url).hostname)) return true;
      const labels = siteOf(url).split(".");
      // The nearest answer counts: a site may be refused below one that is allowed.
      for (let from = 0; from < labels.length; from++) {
        const answer = answers.get(labels.slice(from).join("."));
        if (answer !== undefined) return answer;
      }
      return undefined;
    },
    answer: (site: string, ok: boolean) => change(new Map(answers).set(site, ok)),
    forget: (site?: string) =>
      change(new Map(site === undefined ? [] : [...answers].filter(([each]) => each !== site))),
    all: () => [...answers],
  };
}
