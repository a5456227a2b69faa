// What of a drawing reaches the page: shapes, words and their colours. It links nowhere, loads nothing and styles nothing.
import DOMPurify from "dompurify";
import { INHERITED, OWN } from "../../shared/drawing";

const TAGS =
  `svg g defs marker path rect circle ellipse line polyline polygon text tspan linearGradient radialGradient stop
  clipPath switch`.split(/\s+/);

const GEOMETRY =
  `alignment-baseline clip-path class cx cy d dx dy gradientTransform gradientUnits height id markerHeight markerUnits
  markerWidth offset orient points preserveAspectRatio r refX refY rotate rx ry transform viewBox width x x1 x2 y y1
  y2`.split(/\s+/);

/** The only functions that an attribute may call: none of them names another place than one in the drawing. */
const HARMLESS = /\b(?:rgba?|hsla?|matrix|translate|scale|rotate|skew[XY])\(|\burl\(["']?#/gi;

/** Whether an attribute's value can't name an address, however it is written. */
const staysHere = (value: string): boolean => !/[\\(]/.test(value) || !/[\\(]/.test(value.replace(HARMLESS, ""));

const purify = DOMPurify(window);
purify.addHook("uponSanitizeAttribute", (_element, data) => {
  if (!staysHere(data.attrValue)) data.keepAttr = false;
});
purify.setConfig({
  ALLOWED_TAGS: TAGS,
  ALLOWED_ATTR: [...GEOMETRY, ...INHERITED, ...Object.keys(OWN)],
  ALLOW_DATA_ATTR: false,
  ALLOW_ARIA_ATTR: false,
  RETURN_DOM_FRAGMENT: true,
});

export function cleanDrawing(markup: string): SVGSVGElement {
  const svg = (purify.sanitize(markup) as unknown as DocumentFragment).querySelector("svg");
  if (!svg?.viewBox.baseVal?.width) throw new Error("There is nothing drawn.");
  return svg;
}
