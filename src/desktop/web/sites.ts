import { readFileSync } from "node:fs";
import type { Session } from "../protocol";
import { replaceFile } from "../replaceFile";

const nameOf = (domain: string) => domain.replace(/^\./, "");

/** The sites that were opened. A browser doesn't tell whose data it keeps, so they are noted. */
export function createVisitedSites(file: string) {
  let origins = new Set<string>();
  try {
    origins = new Set(JSON.parse(readFileSync(file, "utf8")));
  } catch {
    // None yet.
  }
  const save = () => replaceFile(file, JSON.stringify([...origins]));
  return {
    note(url: string) {
      const origin = /^https?:/.test(url) && URL.canParse(url) ? new URL(url).origin : undefined;
      if (!origin || origins.has(origin)) return;
      origins.add(origin);
      save();
    },
    hosts: () => [...new Set([...origins].map((origin) => new URL(origin).hostname))],
    /** Forgets all that a site and those below it keep here, or all that anybody does; `session` is any page's. */
    async clear(session: Session, host?: string) {
      const isOf = (name: string) => host === undefined || name === host || name.endsWith(`.${host}`);
      const { cookies } = await session.send("Storage.getCookies");
      const theirs = [...origins].filter((origin) => isOf(new URL(origin).hostname));
      await Promise.all([
        ...cookies
          .filter(({ domain }) => isOf(nameOf(domain)))
          .map(({ name, domain, path, partitionKey }) =>
            session.send("Network.deleteCookies", { name, domain, path, partitionKey }),
          ),
        ...theirs.map((origin) => session.send("Storage.clearDataForOrigin", { origin, storageTypes: "all" })),
        session.send("Network.clearBrowserCache"),
      ]);
      for (const origin of theirs) origins.delete(origin);
      save();
    },
  };
}

/** How many cookies there are of each host. */
export async function countCookies(session: Session): Promise<Map<string, number>> {
  const counts = new Map<string, number>();
  const { cookies } = await session.send("Storage.getCookies");
  for (const { domain } of cookies) counts.set(nameOf(domain), (counts.get(nameOf(domain)) ?? 0) + 1);
  return counts;
}
