import type { Mermaid, MermaidConfig } from "mermaid";

/** The names of what is said of an element's look, as in `shared/drawing.ts`. */
export interface Look {
  inherited: readonly string[];
  own: Readonly<Record<string, string>>;
}

/**
 * Runs in a frame of its own and draws what it is sent. A drawing leaves it without any style sheet, so that it looks the
 * same wherever it stands and styles nothing there. Uses nothing from outside itself.
 */
export function drawer(config: MermaidConfig, look: Look): void {
  const { mermaid } = globalThis as unknown as { mermaid: Mermaid };
  mermaid.initialize(config);
  let count = 0;

  /** Mermaid sets a state's name at the left of its box. */
  function centreStates(svg: SVGSVGElement): void {
    if (svg.getAttribute("aria-roledescription") !== "stateDiagram") return;
    for (const label of svg.querySelectorAll(":is(.node, .rough-node) > .label")) {
      const [words, more] = label.querySelectorAll("text");
      if (!words || more) continue;
      const { x, width } = words.getBBox();
      const place = label.getAttribute("transform") ?? "";
      label.setAttribute("transform", place.replace(/\(-?[\d.]+/, `(${-x - width / 2}`));
    }
  }

  function flatten(svg: SVGSVGElement): void {
    const seen = new Map<Element, Record<string, string>>();
    // First all is read, then all is written: each turn from one to the other would work out the whole drawing again.
    for (const element of [svg, ...svg.querySelectorAll("*")]) {
      const style = getComputedStyle(element);
      const read = (name: string) => [name, style.getPropertyValue(name)];
      seen.set(element, Object.fromEntries([...look.inherited, ...Object.keys(look.own)].map(read)));
    }
    for (const [element, style] of seen) {
      const around = element === svg ? {} : { ...seen.get(element.parentElement!), ...look.own };
      for (const [name, value] of Object.entries(style)) {
        if (value === (around as Record<string, string>)[name]) element.removeAttribute(name);
        else element.setAttribute(name, value);
      }
      element.removeAttribute("style");
      // As long as the lines that it describes once more.
      element.removeAttribute("data-points");
    }
    for (const sheet of svg.querySelectorAll("style")) sheet.remove();
    // Hand-drawn lines come with more digits than a screen has points.
    for (const path of svg.querySelectorAll("path")) {
      const shape = path.getAttribute("d") ?? "";
      path.setAttribute(
        "d",
        shape.replace(/-?\d+\.\d{4,}(?![.\d])/g, (digits) => String(Math.round(Number(digits) * 10) / 10)),
      );
    }
  }

  addEventListener("message", async ({ data, source }) => {
    if (source !== parent) return;
    try {
      const text = String(data);
      // Mermaid would draw a box that says so.
      if (text.length > config.maxTextSize!) throw new Error("The diagram's text is too long.");
      const { svg } = await mermaid.render(`drawing-${++count}`, text);
      document.body.innerHTML = svg;
      const drawing = document.querySelector("svg")!;
      centreStates(drawing);
      flatten(drawing);
      // Handed over as it is: the page would be held up long by unpacking a text of that length.
      const bytes = new TextEncoder().encode(drawing.outerHTML).buffer;
      parent.postMessage({ svg: bytes }, "*", [bytes]);
    } catch (error) {
      parent.postMessage({ error: String(error) }, "*");
    }
    document.body.replaceChildren();
  });
  parent.postMessage("ready", "*");
}
