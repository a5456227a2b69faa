// Formulas. Loaded with the first reply that has one.
import DOMPurify from "dompurify";
import type { MarkedExtension } from "marked";
import markedKatex from "marked-katex-extension";
import "katex/dist/katex.min.css";

// Errors are drawn in place; a formula can neither link anywhere nor grow over the reply.
const { extensions } = markedKatex({
  throwOnError: false,
  errorColor: "var(--danger-text)",
  trust: false,
  maxSize: 20,
  strict: false,
});

/** Formulas need styles and classes that a reply may not have, so they wait aside while it is cleaned. */
export function mathExtension(keep: (html: string) => string): MarkedExtension {
  return {
    extensions: extensions!.map((one) => ({
      ...one,
      renderer(token) {
        const html = "renderer" in one ? one.renderer?.call(this, token) : "";
        return keep(DOMPurify.sanitize(html || "", { USE_PROFILES: { html: true, mathMl: true, svg: true } }));
      },
    })) as NonNullable<MarkedExtension["extensions"]>,
  };
}
