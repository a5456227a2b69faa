/*
 * Builds the source text of two page functions: one finds the element at a point, the other turns
 * an element into plain data that can be returned by value. The caller evaluates the first, keeps
 * its result as a remote object and calls the second on it. Points and boxes are relative to the
 * viewport of the element's own document, so callers shift them for frames.
 */
import type { PreviewElement } from "../../shared/preview";

// Both run beside the page and use nothing from outside themselves.

/** Gives the element at that place of a document. */
export const topmost = (x: number, y: number) => `(${find.toString()})(${Number(x)}, ${Number(y)})`;

/** Called on an element. */
export const describeElement = `function () { return (${describe.toString()})(this); }`;

function find(x: number, y: number): Element | null {
  let found = document.elementFromPoint(x, y);
  // The document answers with the shadow host, so each open root is asked in turn; without the
  // break, a root that gives its host again would loop for ever.
  while (found?.shadowRoot) {
    const inner = found.shadowRoot.elementFromPoint(x, y);
    if (!inner || inner === found) break;
    found = inner;
  }
  return found;
}

function describe(element: Element): Omit<PreviewElement, "picture" | "view"> {
  // Unique within its own document or shadow root; a selector that doesn't parse counts as not
  // unique.
  const isOnly = (selector: string) => {
    try {
      const all = (element.getRootNode() as Document | ShadowRoot).querySelectorAll(selector);
      return all.length === 1 && all[0] === element;
    } catch {
      return false;
    }
  };
  const nameOf = (each: Element) => {
    if (each.id) return `#${CSS.escape(each.id)}`;
    const tag = each.localName;
    const same = [...(each.parentElement?.children ?? [])].filter((one) => one.localName === tag);
    return same.length > 1 ? `${tag}:nth-of-type(${same.indexOf(each) + 1})` : tag;
  };
  let selector = nameOf(element);
  // Parents are put in front until one element matches: a second button under `#bar` may become
  // `#bar > button:nth-of-type(2)`. At the root it ends, unique or not.
  for (let each = element.parentElement; each && !isOnly(selector); each = each.parentElement) {
    selector = `${nameOf(each)} > ${selector}`;
  }

  const computed = getComputedStyle(element);
  const names =
    "display position width height margin padding color background-color font-family font-size font-weight line-height " +
    "text-align border border-radius box-shadow opacity gap flex-direction justify-content align-items";
  const plain = /^(|none|auto|normal|0px|rgba\(0, 0, 0, 0\)|0px none .*)$/;
  const usual: Record<string, string> = { position: "static", display: "inline", "font-weight": "400", opacity: "1" };
  const styles = names
    .split(" ")
    .map((name): [string, string] => [name, computed.getPropertyValue(name)])
    .filter(([name, value]) => !plain.test(value) && usual[name] !== value);

  const box = element.getBoundingClientRect();
  // biome-ignore lint/performance/useDomNodeTextContent: what is read there, not what the document hides
  const text = element instanceof HTMLElement ? element.innerText : (element.textContent ?? "");
  return {
    tag: element.localName,
    selector,
    text: text.trim().slice(0, 1_000),
    html: element.outerHTML.slice(0, 1_000),
    styles,
    box: { x: box.x, y: box.y, width: box.width, height: box.height },
    url: location.href,
  };
}
