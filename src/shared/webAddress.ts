// What counts as a web page.

function parse(text: string): URL | undefined {
  return URL.canParse(text) ? new URL(text) : undefined;
}

export function isWebUrl(url: string): boolean {
  const parsed = parse(url);
  return (parsed?.protocol === "http:" || parsed?.protocol === "https:") && parsed.hostname !== "";
}

const LABEL = "[a-z0-9](?:[a-z0-9-]*[a-z0-9])?";
const DOMAIN = new RegExp(`^${LABEL}(?:\\.${LABEL})+$`);
const AFTER = "(?:[/?#].*)?";
const PORT = new RegExp(`^\\d{1,5}${AFTER}$`);
const HOST = new RegExp(`^(\\[[^\\]]*\\]|[^/?#:]+)(?::\\d{1,5})?${AFTER}$`);

function schemeFor(host: string): string | undefined {
  if (host === "localhost" || host === "[::1]" || /^\d{1,3}(\.\d{1,3}){3}$/.test(host)) return "http://";
  return DOMAIN.test(host) ? "https://" : undefined;
}

/** What a person typed as an address, made whole: a port, a host or a full address; undefined when it is no page. */
export function webAddress(typed: string): string | undefined {
  const text = typed.trim();
  if (!text || /\s/.test(text)) return undefined;
  if (/^[a-z][a-z0-9+.-]*:\/\//i.test(text)) return isWebUrl(text) ? new URL(text).href : undefined;
  if (PORT.test(text)) return parse(`http://localhost:${text}`)?.href;
  const host = HOST.exec(text)?.[1]?.toLowerCase();
  const scheme = host && schemeFor(host);
  return scheme ? parse(scheme + text)?.href : undefined;
}
