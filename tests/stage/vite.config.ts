import { fileURLToPath } from "node:url";
import { defineConfig } from "vite";

// Serves the stage: the page's own views over a made-up main process.
export default defineConfig({
  root: fileURLToPath(new URL(".", import.meta.url)),
  cacheDir: fileURLToPath(new URL("../../node_modules/.vite-stage", import.meta.url)),
  // What views load late: bundled before a page asks for it. The code editor is thousands of files.
  optimizeDeps: {
    include: [
      "monaco-editor/editor/editor.api",
      "monaco-editor/features/register.all",
      "monaco-editor/languages/definitions/register.all",
      "marked-katex-extension",
    ],
  },
  server: {
    host: "127.0.0.1",
    hmr: false,
    watch: null,
    fs: { allow: [fileURLToPath(new URL("../..", import.meta.url))] },
  },
});
