import { CODE_FONT } from "./options";

/** In pieces: as one they would hold up the window. */
async function inPieces(): Promise<typeof import("./widget")> {
  await import("monaco-editor/editor/editor.api");
  await import("monaco-editor/features/register.all");
  return import("./widget");
}

/** The editor, loaded on first use. It measures its font once, so that comes first. */
export async function loadWidget(): Promise<typeof import("./widget")> {
  const [widget] = await Promise.all([inPieces(), document.fonts.load(CODE_FONT)]);
  return widget;
}
