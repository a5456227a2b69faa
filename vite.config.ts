import { defineConfig } from "vite";

// The page. What belongs to the main process is built by scripts/.
export default defineConfig({
  root: "src/renderer",
  base: "./",
  build: { outDir: "../../dist/page", emptyOutDir: true, chunkSizeWarningLimit: 4000 },
});
