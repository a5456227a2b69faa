// A widget's markup is never put into the app's page: it gets one of its own, which can run and draw, and nothing else.
import type { HostHandler } from "../../../desktop";
import type { ChatModState } from "../../../shared/looks/state";
import { fence } from "./fence";
import { prelude } from "./prelude";

const POLICY = [
  // However it is framed: no origin of its own, no storage, no forms, no windows, no way to move the page around it.
  "sandbox allow-scripts",
  "default-src 'none'",
  "script-src 'unsafe-inline'",
  "script-src-attr 'none'",
  "style-src 'unsafe-inline'",
  "img-src data:",
  "font-src data:",
  "media-src 'none'",
  "worker-src 'none'",
  "connect-src 'none'",
  "frame-src 'none'",
  "object-src 'none'",
  "base-uri 'none'",
  "form-action 'none'",
].join("; ");

const FENCE_POLICY =
  "sandbox allow-scripts; default-src 'none'; script-src 'unsafe-inline'; style-src 'unsafe-inline'; frame-src 'self'";

const headersWith = (policy: string) => ({
  "content-type": "text/html; charset=utf-8",
  "content-security-policy": policy,
  "x-content-type-options": "nosniff",
  "referrer-policy": "no-referrer",
  "cache-control": "no-store",
});

const PATH = /^\/(current|draft)\/([a-z0-9][a-z0-9-]{0,29})(?:\?|$)/;

// A page of another scheme than the window's would get a ground of its own.
const STYLE = `:root { color-scheme: dark } html, body {
  height: 100%; margin: 0; background: transparent;
  color: var(--text, #e4e4ee); font: 12px ui-sans-serif, system-ui, sans-serif;
}`;

/** The page around a widget's markup, which stands in it as it was written. */
const widgetPage = (html: string): string => `<!doctype html>
<html><head><meta charset="utf-8"><meta name="viewport" content="width=device-width, initial-scale=1">
<style>${STYLE}</style><script>(${prelude.toString()})()</script></head>
<body>${html}</body></html>`;

const FENCE = `<!doctype html>
<html><head><meta charset="utf-8">
<style>${STYLE} iframe { display: block; width: 100%; height: 100%; border: 0 }</style></head>
<body><iframe sandbox="allow-scripts"></iframe><script>(${fence.toString()})()</script></body></html>`;

type Looks = Pick<ChatModState, "current" | "draft">;

/** Serves `/current/<id>` and `/draft/<id>` as the looks stand when they are asked for, and `/fence`, to show them in. */
export const serveWidgets =
  (looks: () => Looks): HostHandler =>
  ({ url = "" }, response) => {
    if (url === "/fence") return void response.writeHead(200, headersWith(FENCE_POLICY)).end(FENCE);
    const [, which, id] = PATH.exec(url) ?? [];
    const widget = id && looks()[which as keyof Looks]?.widgets.find((one) => one.id === id);
    if (widget) response.writeHead(200, headersWith(POLICY)).end(widgetPage(widget.html));
    else response.writeHead(404, { "cache-control": "no-store" }).end();
  };
