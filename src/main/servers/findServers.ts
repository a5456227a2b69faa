// The addresses of dev servers in what agents print.
import { withoutCodes } from "../../shared/words";

const ADDRESS = /\bhttp:\/\/(?:localhost|127\.0\.0\.1|0\.0\.0\.0|\[::1?\]):(\d{1,5})(?!\d)(\/[^\s"'`<>)\]\\]*)?/gi;

/** In the order in which they come, each port once. Dev servers print plain http. */
export function findLocalServers(output: string) {
  const found = new Map<number, string>();
  for (const [, digits, path = "/"] of withoutCodes(output).matchAll(ADDRESS)) {
    const port = Number(digits);
    if (port < 1024 || port > 65_535 || found.has(port)) continue;
    // The end of a sentence isn't part of it.
    found.set(port, `http://localhost:${port}${path.replace(/[.,;:!]+$/, "")}`);
  }
  return [...found].map(([port, url]) => ({ port, url }));
}
