import { readFileSync } from "node:fs";
import type { Connection } from "../protocol";
import { replaceFile } from "../replaceFile";

const LOOK_MS = 5_000;

export type SessionCookies = Awaited<ReturnType<typeof keepSessionCookies>>;

/**
 * A browser forgets cookies "until the browser closes", and with them many sign-ins. This one closes with the app, which
 * is no reason for the person to sign in anew: they are noted, and given back at the next start.
 */
export async function keepSessionCookies(browser: Connection, file: string) {
  let noted = "[]";
  let timer: NodeJS.Timeout | undefined;
  try {
    noted = readFileSync(file, "utf8");
    await browser.send("Storage.setCookies", { cookies: JSON.parse(noted) });
  } catch {
    // The first start, or none to be read: the person signs in again.
  }

  /** Notes those that are there now. */
  async function keep(): Promise<void> {
    const { cookies } = await browser.send("Storage.getCookies");
    const lasting = cookies.filter(({ session }) => session).map(({ size, session, expires, ...cookie }) => cookie);
    const text = JSON.stringify(lasting);
    if (text === noted) return;
    replaceFile(file, text);
    noted = text;
  }

  return {
    keep,
    /** Notes them soon. */
    keepSoon() {
      timer ??= setTimeout(() => {
        timer = undefined;
        keep().catch(() => {});
      }, LOOK_MS);
    },
    stop: () => clearTimeout(timer),
  };
}
