// What of a drawing can be picked. It goes by the names that Mermaid gives the parts of its drawings.

interface PickUnit {
  /** The words written on it. */
  key: string;
  els: SVGElement[];
}

const BOX = ".node, .rough-node";
const LINE = "[class*=messageLine]";
const PICKED = "data-picked";
const HIT = "data-hit";

/** All that is written on an element. A line of it ends without a blank. */
function wordsOf(element: Element | null | undefined): string {
  if (!element) return "";
  const texts = document.createTreeWalker(element, NodeFilter.SHOW_TEXT);
  let words = "";
  for (let last: unknown; texts.nextNode(); ) {
    const line = texts.currentNode.parentElement?.closest("tspan[x], text");
    words += `${line === last ? "" : " "}${texts.currentNode.nodeValue}`;
    last = line;
  }
  return words.replace(/\s+/g, " ").trim();
}

const all = (host: ParentNode, selector: string) => [...host.querySelectorAll<SVGElement>(selector)];

/** The line that belongs to a message's words: the next one before the next message's. */
function lineOf(words: Element): SVGElement | undefined {
  for (let next = words.nextElementSibling; next; next = next.nextElementSibling) {
    if (next.matches(".messageText")) return undefined;
    if (next.matches(LINE)) return next as SVGElement;
  }
  return undefined;
}

/** Makes thin lines easy to hit. Boxes need nothing: they take clicks wherever their bounds are. */
export function addHits(host: ParentNode): void {
  for (const line of all(host, `${LINE}:not([${HIT}])`)) {
    if (line.nextElementSibling?.hasAttribute(HIT)) continue;
    const hit = line.cloneNode() as SVGElement;
    for (const name of ["id", "style", "marker-start", "marker-mid", "marker-end", PICKED]) hit.removeAttribute(name);
    hit.setAttribute(HIT, "");
    line.after(hit);
  }
}

function unitsOf(host: ParentNode): PickUnit[] {
  const units = new Map<string, PickUnit>();
  const add = (key: string, ...els: (Element | null | undefined)[]): PickUnit | undefined => {
    if (!key) return undefined;
    const unit = units.get(key) ?? { key, els: [] };
    units.set(key, unit);
    unit.els.push(...els.filter((element): element is SVGElement => element instanceof SVGElement));
    return unit;
  };
  for (const box of all(host, BOX)) add(wordsOf(box), box);

  const lifelines: { x: number; unit: PickUnit }[] = [];
  for (const box of all(host, "rect.actor")) {
    const words = box.nextElementSibling;
    if (!words?.matches("text.actor")) continue;
    const before = box.previousElementSibling ?? box.parentElement?.previousElementSibling;
    const lifeline = before?.matches("line.actor-line") ? before : undefined;
    const unit = add(wordsOf(words), box, words, lifeline);
    if (unit && lifeline) lifelines.push({ x: Number(lifeline.getAttribute("x1")), unit });
  }
  for (const bar of all(host, "rect[class*=activation]")) {
    const middle = Number(bar.getAttribute("x")) + Number(bar.getAttribute("width")) / 2;
    const off = ({ x }: { x: number }) => Math.abs(x - middle);
    const nearest = lifelines.toSorted((a, b) => off(a) - off(b))[0];
    nearest?.unit.els.push(bar);
  }
  for (const box of all(host, "rect.note")) {
    const words = box.parentElement?.querySelector(":scope > text.noteText");
    const said = wordsOf(words);
    if (said) add(`note: ${said}`, box, words);
  }
  for (const [i, words] of all(host, ".messageText").entries()) {
    const said = wordsOf(words);
    const line = lineOf(words);
    const hit = line?.nextElementSibling;
    if (said) add(`message ${i + 1}: ${said}`, words, line, hit?.hasAttribute(HIT) ? hit : undefined);
  }
  return [...units.values()];
}

export const hasBoxes = (host: ParentNode): boolean => unitsOf(host).length > 0;

/** The unit that an element of the drawing belongs to. */
export const pickedAt = (target: Element, host: ParentNode): string | undefined =>
  unitsOf(host).find(({ els }) => els.some((element) => element.contains(target)))?.key;

export function showPicks(host: ParentNode, names: readonly string[]): void {
  for (const element of all(host, `[${PICKED}]`)) element.removeAttribute(PICKED);
  if (!names.length) return;
  for (const { key, els } of unitsOf(host)) {
    if (names.includes(key)) for (const element of els) element.setAttribute(PICKED, "");
  }
}

export const toggled = (names: readonly string[], name: string): string[] =>
  names.includes(name) ? names.filter((each) => each !== name) : [...names, name];

/** What only the view adds to a drawing. */
export function withoutMarks(drawing: SVGSVGElement): SVGSVGElement {
  const copy = drawing.cloneNode(true) as SVGSVGElement;
  for (const hit of all(copy, `[${HIT}]`)) hit.remove();
  showPicks(copy, []);
  return copy;
}
