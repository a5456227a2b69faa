import { isRecord } from "../../shared/clean";
import { readJson, writeJson } from "../base/files";

const LOCAL = /^(?:(?:.+\.)?localhost|127(?:\.\d{1,3}){3}|\[::1\])$/;

export const isLocal = (host: string): boolean => LOCAL.test(host);

/** What is asked about: one answer holds for a site and all below it. */
export const siteOf = (url: string): string => new URL(url).hostname.replace(/^www\./, "");

/** What the person said of sites outside this computer. */
export interface Access {
  /** Undefined while they were never asked. */
  allowed(url: string): boolean | undefined;
  answer(site: string, ok: boolean): void;
  forget(site?: string): void;
  all(): [site: string, ok: boolean][];
}

export function createAccess(file: string): Access {
  const read = readJson(file);
  let answers = new Map<string, boolean>(
    isRecord(read) ? Object.entries(read).flatMap(([site, ok]) => (typeof ok === "boolean" ? [[site, ok]] : [])) : [],
  );
  const change = (next: Map<string, boolean>) => {
    writeJson(file, Object.fromEntries(next));
    answers = next;
  };
  return {
    allowed(url) {
      if (isLocal(new URL(url).hostname)) return true;
      const labels = siteOf(url).split(".");
      // The nearest answer counts: a site may be refused below one that is allowed.
      for (let from = 0; from < labels.length; from++) {
        const answer = answers.get(labels.slice(from).join("."));
        if (answer !== undefined) return answer;
      }
      return undefined;
    },
    answer: (site, ok) => change(new Map(answers).set(site, ok)),
    forget: (site) => change(new Map(site === undefined ? [] : [...answers].filter(([each]) => each !== site))),
    all: () => [...answers],
  };
}
