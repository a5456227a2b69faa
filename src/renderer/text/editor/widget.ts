// The code editor, set up for the page. It weighs several megabytes: only views that are loaded late import this file;
// everything else comes here through `loadWidget`.
import * as monaco from "monaco-editor/editor/editor.api";
import EditorWorker from "monaco-editor/editor/editor.worker?worker";
import "monaco-editor/features/register.all";
import "monaco-editor/languages/definitions/register.all";
import "./languages";
import { THEME } from "./options";

export { monaco };

// Whatever kind of worker is asked for: colours and diffs need the plain one, and there are no language services.
globalThis.MonacoEnvironment = { getWorker: () => new EditorWorker() };

monaco.editor.defineTheme(THEME, {
  base: "vs-dark",
  inherit: true,
  rules: [],
  colors: {
    "editor.background": "#0c0b12",
    "editor.lineHighlightBackground": "#1a1726",
    "editorGutter.background": "#0c0b12",
    "editor.selectionBackground": "#f2c23055",
    "diffEditor.insertedTextBackground": "#5f9e5f33",
    "diffEditor.removedTextBackground": "#d83a3a33",
    "diffEditor.insertedLineBackground": "#5f9e5f1f",
    "diffEditor.removedLineBackground": "#d83a3a1f",
  },
});
// Puts the theme's colours into the page also where no editor stands: code in replies is coloured by the same rules.
void monaco.editor.colorizeElement(document.createElement("pre"), { theme: THEME, mimeType: "text/plain" });

/** The editor's name for the language of a file. */
export function languageFor(path: string): string {
  const dot = path.lastIndexOf(".");
  const extension = dot < 0 ? "" : path.slice(dot).toLowerCase();
  const known = monaco.languages.getLanguages().find((one) => one.extensions?.includes(extension));
  return known?.id ?? "plaintext";
}
