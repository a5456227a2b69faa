/**
 * Turns a browser's load error into one sentence about the address. The patterns are tried from
 * the top and the first match writes the text, so a narrower pattern must stand before a broader
 * one.
 */
const REASONS: [RegExp, (host: string, protocol: string) => string][] = [
  [/CONNECTION_REFUSED|CONNECTION_RESET|EMPTY_RESPONSE/, (host) => `Nothing answers at ${host}.`],
  [/NAME_NOT_RESOLVED/, (host) => `There is no site ${host}.`],
  [/INTERNET_DISCONNECTED|ADDRESS_UNREACHABLE/, (host) => `${host} can't be reached: there is no network.`],
  [/TIMED_OUT/, (host) => `${host} took too long to answer.`],
  [
    /AUTH_CREDENTIALS/,
    (host, protocol) => `${host} wants a name and a password. Open it as ${protocol}//NAME:PASSWORD@${host}`,
  ],
  [/CERT/, (host) => `The certificate of ${host} can't be trusted.`],
  [/TOO_MANY_REDIRECTS/, (host) => `${host} sends its visitors in a circle.`],
];

/** The browser's reason why it didn't load an address, as a sentence; empty when it gave none. */
export function failureOf(reason: string, url: string): string {
  // The host keeps its port, as in localhost:3000, and the protocol its colon. An address that
  // can't be parsed throws here.
  const { host, protocol } = new URL(url);
  const known = REASONS.find(([pattern]) => pattern.test(reason));
  if (known) return known[1](host, protocol);
  // For example.com, "net::ERR_FAILED" gives "example.com can't be loaded (ERR_FAILED)."
  return `${host} can't be loaded${reason && ` (${reason.replace(/^net::/, "")})`}.`;
}
