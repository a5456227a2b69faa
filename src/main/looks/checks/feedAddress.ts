const LONGEST = 500;
const NUMBER = /^(?:\d{1,3}\.){3}\d{1,3}$/;
const INSIDE = /(?:^localhost|\.(?:local|localhost|internal|lan|home|corp|intranet))$/;

/** Why a widget's data can't be loaded from there, by the address alone; where its name leads shows when it is loaded. */
export function feedProblem(url: unknown): string | undefined {
  if (typeof url !== "string" || !url || url.length > LONGEST) return `url must be text, up to ${LONGEST} characters.`;
  if (!URL.canParse(url)) return "url is not an address.";
  const { protocol, username, password, port, hostname } = new URL(url);
  if (protocol !== "https:") return "url must be https.";
  if (username || password) return "url must not hold a login or key.";
  if (port) return "url must use the standard https port.";
  // A dot at the end names the same host.
  const host = hostname.replace(/\.$/, "");
  if (host.startsWith("[") || NUMBER.test(host) || !host.includes(".") || INSIDE.test(host)) {
    return "url must name a public site, not a number, a local or an internal name.";
  }
  return undefined;
}
