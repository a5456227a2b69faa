import { fileURLToPath } from "node:url";
import react from "@vitejs/plugin-react";
import { defineConfig, type Plugin } from "vite";

/**
 * Other letters than ASCII stand escaped in the code: a single one in a file makes the browser decode all of it slowly, on
 * the thread that draws the page, and keep it in twice the memory.
 */
const escapeLetters: Plugin = {
  name: "escape-letters",
  generateBundle(_, bundle) {
    for (const file of Object.values(bundle)) {
      if (file.type !== "chunk") continue;
      file.code = file.code.replace(/(\\*)([\u0080-\uffff])/g, (_, slashes: string, letter: string) => {
        const code = letter.charCodeAt(0).toString(16).padStart(4, "0");
        // A slash that stands before the letter alone would take the escape's own.
        return `${slashes.slice(slashes.length % 2)}\\u${code}`;
      });
    }
  },
};

/** The worker that colours code has the editor's languages, but no editor. */
const withoutEditor: Plugin = {
  name: "without-editor",
  enforce: "pre",
  resolveId: (source) =>
    /\/editor\.api(\.js)?$/.test(source)
      ? fileURLToPath(new URL("src/renderer/text/code/colours/languages.ts", import.meta.url))
      : undefined,
};

// The page. scripts/build.mjs says where it goes, and builds the main process.
export default defineConfig({
  root: "src/renderer",
  plugins: [react(), escapeLetters],
  worker: { format: "es", plugins: () => [withoutEditor] },
  // A data address would be refused by the page's own content rules for some kinds of files.
  build: {
    target: "chrome120",
    assetsInlineLimit: 0,
    // The files lie on this computer: asking for each ahead takes the page longer than it saves.
    modulePreload: false,
    chunkSizeWarningLimit: 8_000,
    emptyOutDir: true,
    // The first start shows what the build says: nothing there that asks for nothing.
    rolldownOptions: { checks: { moduleLevelDirective: false, ineffectiveDynamicImport: false } },
  },
});
