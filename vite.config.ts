import react from "@vitejs/plugin-react";
import { defineConfig } from "vite";

// The page. scripts/build.mjs says where it goes, and builds the main process.
export default defineConfig({
  root: "src/renderer",
  plugins: [react()],
  // A data address would be refused by the page's own content rules for some kinds of files.
  build: {
    target: "chrome120",
    assetsInlineLimit: 0,
    chunkSizeWarningLimit: 8_000,
    emptyOutDir: true,
    // The first start shows what the build says: nothing there that asks for nothing.
    rolldownOptions: { checks: { moduleLevelDirective: false, ineffectiveDynamicImport: false } },
  },
});
