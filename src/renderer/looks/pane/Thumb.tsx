import type { CSSProperties } from "react";
import type { Swatch } from "../../../shared/looks/state";

/** A window in a look's own colours: the office, a panel with what was said, and a button. */
export function Thumb({ swatch: { bg, panel, accent, paper }, big }: { swatch: Swatch; big?: boolean }) {
  const colours = { "--lk-bg": bg, "--lk-panel": panel, "--lk-accent": accent, "--lk-paper": paper } as CSSProperties;
  return (
    <span className={`lk-thumb ${big ? "big" : ""}`} style={colours} aria-hidden="true">
      <i />
      <i />
      <i />
    </span>
  );
}
