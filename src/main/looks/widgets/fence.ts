/**
 * Runs in the page around a widget's own, and hands on what the app tells it. Uses nothing from outside itself.
 * A page's policy doesn't keep it from leaving, which could carry away what it knows; that of the page around it does.
 */
export function fence(): void {
  const app = parent;
  const frame = document.querySelector("iframe")!;
  // It tried to leave, and the browser has put an error in its place.
  addEventListener("securitypolicyviolation", () => frame.remove());
  let last: unknown;
  const tell = () => frame.contentWindow?.postMessage(last, "*");
  addEventListener("message", ({ source, data }) => {
    if (source !== app) return;
    last = data;
    tell();
  });
  // It may load its page anew.
  frame.addEventListener("load", tell);
  frame.src = `/${location.hash.slice(1)}`;
}
