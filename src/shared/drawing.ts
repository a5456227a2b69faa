// What a finished diagram says of its look: written onto its elements where it is drawn, and all that the page takes over.

/** Goes on to what stands inside an element. */
export const INHERITED = [
  ...["fill", "fill-opacity", "fill-rule", "stroke", "stroke-width", "stroke-opacity", "stroke-dasharray"],
  ...["stroke-linecap", "stroke-linejoin", "marker-start", "marker-mid", "marker-end", "visibility"],
  ...["font-family", "font-size", "font-weight", "font-style", "text-anchor", "dominant-baseline"],
];

/** Holds for the element alone; with what it is where nothing is said. */
export const OWN = { opacity: "1", display: "inline", "stop-color": "rgb(0, 0, 0)", "text-decoration-line": "none" };
