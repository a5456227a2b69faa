// The code editor, set up for the page. It weighs several megabytes: only views that are loaded late import this file;
// everything else comes here through `loadWidget`.
import * as monaco from "monaco-editor/editor/editor.api";
import EditorWorker from "monaco-editor/editor/editor.worker?worker";
import "monaco-editor/features/register.all";
import "monaco-editor/languages/definitions/register.all";
import { colours, THEME } from "./options";

export { languageFor } from "./languages";
export { monaco };

// Whatever kind of worker is asked for: colours and diffs need the plain one, and there are no language services.
globalThis.MonacoEnvironment = { getWorker: () => new EditorWorker() };

monaco.editor.defineTheme(THEME, { base: "vs-dark", inherit: true, rules: [], colors: colours });
