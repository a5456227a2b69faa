/** Another one for another markup, so that a frame never shows an old page. */
export function stamp(text: string): string {
  let hash = 7;
  for (const letter of text) hash = (Math.imul(hash, 31) + letter.charCodeAt(0)) | 0;
  return hash.toString(36);
}

/**
 * Widgets have a host name of their own on the app's server: another site than the window's page. There each stands in
 * a page that keeps it from leaving.
 */
export const addressOf = (which: "current" | "draft", id: string, html: string): string =>
  `${location.protocol}//qm-widget.localhost:${location.port}/fence#${which}/${id}?v=${stamp(html)}`;
