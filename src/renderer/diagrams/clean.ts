// What of a drawing reaches the page: shapes, words and their colours. It links nowhere, loads nothing and styles nothing.
// The page builds its own elements from what it reads. The sanitizer of replies holds it up for long with so large a text.
import { INHERITED, OWN } from "../../shared/drawing";
import { pause } from "../ui/pause";

const SVG = "http://www.w3.org/2000/svg";

const TAGS = new Set(
  `svg g defs marker path rect circle ellipse line polyline polygon text tspan linearGradient radialGradient stop
  clipPath switch`.split(/\s+/),
);

const ATTRIBUTES = new Set([
  ...`alignment-baseline clip-path class cx cy d dx dy gradientTransform gradientUnits height id markerHeight markerUnits
  markerWidth offset orient points preserveAspectRatio r refX refY rotate rx ry transform viewBox width x x1 x2 y y1
  y2`.split(/\s+/),
  ...INHERITED,
  ...Object.keys(OWN),
]);

/** The only functions that an attribute may call: none of them names another place than one in the drawing. */
const HARMLESS = /\b(?:rgba?|hsla?|matrix|translate|scale|rotate|skew[XY])\(|\burl\(["']?#/gi;

/** Whether an attribute's value can't name an address, however it is written. */
const staysHere = (value: string): boolean => !/[\\(]/.test(value) || !/[\\(]/.test(value.replace(HARMLESS, ""));

/** A link is only a group, at the same place. */
function groupOf(link: Element): Element {
  const group = document.createElementNS(SVG, "g");
  for (const { name, value } of link.attributes) if (ATTRIBUTES.has(name)) group.setAttribute(name, value);
  group.append(...link.childNodes);
  link.replaceWith(group);
  return group;
}

/** Takes out whatever isn't allowed; whether anything is left of the element. */
function clean(element: Element): boolean {
  if (element.namespaceURI !== SVG || !TAGS.has(element.localName)) return false;
  for (const { name, value } of [...element.attributes]) {
    if (!ATTRIBUTES.has(name) || !staysHere(value)) element.removeAttribute(name);
  }
  for (const node of [...element.childNodes]) {
    const child = node instanceof Element && node.localName === "a" ? groupOf(node) : node;
    if (!(child instanceof Element ? clean(child) : child instanceof Text)) child.remove();
  }
  return true;
}

/** The drawing as an element that can stand in the page. A large one is read, cleaned and shown in a turn each. */
export async function cleanDrawing(markup: string): Promise<SVGSVGElement> {
  const holder = document.createElement("template");
  holder.innerHTML = markup;
  const drawing = holder.content.firstElementChild;
  await pause();
  if (!drawing || !clean(drawing) || !(drawing instanceof SVGSVGElement) || !drawing.viewBox.baseVal?.width) {
    throw new Error("There is nothing drawn.");
  }
  await pause();
  return document.adoptNode(drawing);
}
