import { createReadStream } from "node:fs";
import { createRequire } from "node:module";
import type { HostHandler } from "../../desktop";
import { INHERITED, OWN } from "../../shared/drawing";
import { drawer, type Look } from "./drawer";
import { MERMAID_CONFIG } from "./settings";

/** A diagram's text can name addresses. Here none of them loads, and what runs is only what stands below. */
const POLICY = "sandbox allow-scripts; default-src 'none'; script-src 'self'; style-src 'unsafe-inline'";
const PAGE = `<!doctype html><meta charset="utf-8"><body><script src="/mermaid.js"></script><script src="/drawer.js"></script>`;

const LOOK: Look = { inherited: INHERITED, own: OWN };
const script = () => `(${drawer.toString()})(${JSON.stringify(MERMAID_CONFIG)}, ${JSON.stringify(LOOK)})`;
const library = () => createRequire(import.meta.url).resolve("mermaid/dist/mermaid.min.js");

/** Answers for the host whose page draws diagrams, apart from the app's own. */
export const diagramHost: HostHandler = ({ url }, response) => {
  const answer = (type: string) =>
    response.writeHead(200, { "content-type": `${type}; charset=utf-8`, "content-security-policy": POLICY });
  if (url === "/") answer("text/html").end(PAGE);
  else if (url === "/drawer.js") answer("text/javascript").end(script());
  else if (url === "/mermaid.js") createReadStream(library()).pipe(answer("text/javascript"));
  else response.writeHead(404).end();
};
