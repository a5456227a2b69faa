import react from "@vitejs/plugin-react";
import { defineConfig, type Plugin } from "vite";

// Scripts come from the app alone. Pictures may come from the web, frames from this machine; the rest is the app's own.
const local = "http://localhost:* http://127.0.0.1:*";
const policy = [
  "default-src 'self'",
  "style-src 'self' 'unsafe-inline'",
  `img-src 'self' data: blob: https: ${local}`,
  "font-src 'self' data:",
  "worker-src 'self' blob:",
  `frame-src http://*.localhost:* ${local}`,
  "form-action 'none'",
  "base-uri 'none'",
].join("; ");

/** Only in the built page: the development server puts scripts of its own into it. */
const contentPolicy: Plugin = {
  name: "content-policy",
  apply: "build",
  transformIndexHtml: () => [
    {
      tag: "meta",
      attrs: { "http-equiv": "Content-Security-Policy", content: policy },
      injectTo: "head-prepend",
    },
  ],
};

// The page. scripts/build.mjs says where it goes, and builds the main process.
export default defineConfig({
  root: "src/renderer",
  plugins: [react(), contentPolicy],
  // A data address would be refused by the page's own content rules for some kinds of files.
  build: { target: "chrome120", assetsInlineLimit: 0, chunkSizeWarningLimit: 8_000, emptyOutDir: true },
});
