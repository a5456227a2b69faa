import type { Session } from "./protocol";

const LOCAL = /^(.+\.)?localhost$|^127\.0\.0\.1$|^\[::1\]$/;
const PAUSE_MS = 1_000;

export interface CookieKeeper {
  start(): Promise<unknown>;
  /** Stops soon: the last cookies may still be on their way. */
  pause(): void;
}

/**
 * A cookie that a site wants for its own pages only is refused in a frame, and with it every sign-in. Those of servers
 * on this computer are kept without that wish; other sites rely on it against each other.
 */
export function keepLocalCookies(session: Session): CookieKeeper {
  let pausing: NodeJS.Timeout | undefined;
  session.on("Network.responseReceivedExtraInfo", ({ blockedCookies }) => {
    for (const { cookie, blockedReasons } of blockedCookies) {
      if (!cookie || !LOCAL.test(cookie.domain) || !blockedReasons.every((reason) => /SameSite/.test(reason))) continue;
      const { name, value, domain, path, secure, httpOnly, expires } = cookie;
      const kept = { name, value, domain, path, secure, httpOnly, ...(expires > 0 ? { expires } : {}) };
      session.send("Network.setCookie", kept).catch(() => {});
    }
  });
  return {
    start() {
      clearTimeout(pausing);
      return session.send("Network.enable", { maxTotalBufferSize: 0, maxResourceBufferSize: 0 });
    },
    pause() {
      clearTimeout(pausing);
      pausing = setTimeout(() => void session.send("Network.disable").catch(() => {}), PAUSE_MS);
    },
  };
}
