import { CODE_FONT } from "./options";

/** The editor, loaded on first use. It measures its font once, so that comes first. */
export async function loadWidget(): Promise<typeof import("./widget")> {
  const [widget] = await Promise.all([import("./widget"), document.fonts.load(CODE_FONT)]);
  return widget;
}
