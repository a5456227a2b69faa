// The page's elements as text, for whoever has to name them without seeing the source.

const LEFT_OUT = /^(?:script|style|link|meta|noscript|path|circle|rect|g|line|polygon)$/i;
const CLOSED = /^(?:canvas|svg|iframe|textarea|input|select)$/i;
const MOST_CLASSES = 6;
const MOST_LINES = 400;

/** The elements under a selector, each in a line of its own, as deep as asked. None of their text is told. */
export function outlineOf(page: Pick<Document, "querySelector">, selector: string, depth: number): string {
  const wanted = selector.trim() || ".app";
  let start: Element | null;
  try {
    start = page.querySelector(wanted);
  } catch {
    return `${wanted} is not a valid selector.`;
  }
  if (!start) return `Nothing matches ${wanted}.`;

  const lines: string[] = [];
  let missing = 0;
  const add = (level: number, line: string) => lines.push("  ".repeat(level) + line);
  const walk = (element: Element, level: number) => {
    if (lines.length >= MOST_LINES) {
      missing++;
      return;
    }
    add(level, lineOf(element));
    if (CLOSED.test(element.tagName)) return;
    const inside = [...element.children].filter(({ tagName }) => !LEFT_OUT.test(tagName));
    if (level < depth) for (const child of inside) walk(child, level + 1);
    else if (inside.length > 0) add(level + 1, `… ${inside.length} deeper`);
  };
  walk(start, 0);
  if (missing > 0) add(0, `… ${missing} more not shown: ask for a narrower selector.`);
  return lines.join("\n");
}

function lineOf(element: Element): string {
  const classes = [...element.classList].filter((name) => !name.startsWith("qm-")).slice(0, MOST_CLASSES);
  const label = element.getAttribute("aria-label") || element.getAttribute("role");
  return [
    [element.tagName.toLowerCase(), ...classes].join("."),
    element.id && `#${element.id}`,
    label && ` [${label}]`,
    element.hasAttribute("hidden") && " (hidden)",
  ]
    .filter(Boolean)
    .join("");
}
