import { listen } from "../ui/together";

// What a copy from the page puts on the clipboard: plain text that pastes well into a chat or an editor.

const SKIPPED = new Set(["SCRIPT", "STYLE", "BUTTON", "svg"]);
const BLOCKS =
  "h1, h2, h3, h4, h5, h6, ul, ol, li, table, thead, tbody, tr, pre, p, div, blockquote, hr, section, article, figure, dl";
/** An element around one of these is more than a run of words. */
const INNER = ":scope > :is(h1, h2, h3, h4, h5, h6, ul, ol, table, pre, p, div, blockquote, hr)";
const AROUND = `:scope > :is(${BLOCKS})`;

/** Shown as somebody typed it: blanks, line breaks and signs are its own, as in code. */
const AS_TYPED = "pre, [data-typed]";

const isElement = (node: Node): node is Element => node.nodeType === Node.ELEMENT_NODE;
const isSkipped = (node: Node) => SKIPPED.has(node.nodeName);
const isBlock = (node: Node): node is Element =>
  isElement(node) && (node.matches(BLOCKS) || node.querySelector(AROUND) !== null);
/** The mark of a task reads as it was written; empty for anything else. */
const todoOf = (node: Node) =>
  node instanceof HTMLButtonElement && node.dataset.todo ? `todo#${node.dataset.todo}` : "";
const childrenOf = (node: Node) => [...node.childNodes];

/** The text of a node: code as it stands, words with their white space folded. */
function textOf(node: Node, write: (text: string) => string, skips = isSkipped): string {
  if (node.nodeType === Node.TEXT_NODE) return write(node.nodeValue ?? "");
  if (node.nodeName === "BR") return "\n";
  if (skips(node)) return todoOf(node);
  return childrenOf(node)
    .map((child) => textOf(child, write, skips))
    .join("");
}

/** A prompt, or the marks of a change, stand beside the code. */
const isNoCode = (node: Node) =>
  isSkipped(node) || (isElement(node) && node.matches("[aria-hidden=true], [data-aside]"));

const fold = (text: string) => text.replace(/\s+/g, " ");
const codeOf = (node: Node) => textOf(node, (text) => text.replaceAll("\u00a0", " "), isNoCode).replace(/\n$/, "");
const wordsOf = (node: Node) =>
  textOf(node, fold)
    .replace(/ *\n */g, "\n")
    .trim();

const AROUND_WORDS: Record<string, string> = { STRONG: "**", B: "**", EM: "*", I: "*", DEL: "~~", S: "~~" };

function inline(node: Node): string {
  if (node.nodeType === Node.TEXT_NODE) return fold(node.nodeValue ?? "");
  if (!isElement(node) || isSkipped(node)) return todoOf(node);
  if (node.nodeName === "BR") return "\n";
  if (node.nodeName === "CODE") return `\`${node.textContent}\``;
  const inner = childrenOf(node).map(inline).join("");
  const mark = AROUND_WORDS[node.nodeName];
  if (mark) return mark + inner.trim() + mark;
  const href = node.nodeName === "A" ? node.getAttribute("href") : null;
  return href === null ? inner : `[${inner}](${href})`;
}

function list(element: Element, depth: number): string {
  const ordered = element.nodeName === "OL";
  const items = [...element.children].filter((child) => child.nodeName === "LI");
  return items
    .flatMap((item, i) => {
      const isList = (node: Node): node is Element => node.nodeName === "UL" || node.nodeName === "OL";
      const nodes = childrenOf(item);
      const words = nodes.filter((node) => !isList(node)).map(inline);
      const marker = ordered ? `${i + 1}.` : "-";
      return [
        `${"  ".repeat(depth)}${marker} ${words.join("").trim()}`,
        ...nodes.filter(isList).map((inner) => list(inner, depth + 1)),
      ];
    })
    .join("\n");
}

function table(element: Element): string {
  const rows = [...element.querySelectorAll("tr")].map((row) =>
    [...row.children].map((cell) =>
      inline(cell)
        .replace(/\s*\n\s*/g, " ")
        .replace(/[\\|]/g, "\\$&")
        .trim(),
    ),
  );
  const [head, ...body] = rows;
  if (!head) return "";
  const line = (cells: string[]) => `| ${cells.join(" | ")} |`;
  return [line(head), line(head.map(() => "---")), ...body.map(line)].join("\n");
}

function block(node: Node): string {
  if (!isElement(node)) return inline(node).trim();
  if (isSkipped(node)) return "";
  if (node.matches("[data-typed]")) return codeOf(node);
  const heading = /^H([1-6])$/.exec(node.nodeName)?.[1];
  if (heading) return `${"#".repeat(Number(heading))} ${inline(node).trim()}`;
  switch (node.nodeName) {
    case "UL":
    case "OL":
      return list(node, 0);
    case "TABLE":
      return table(node);
    case "PRE":
      return `\`\`\`\n${codeOf(node)}\n\`\`\``;
    case "HR":
      return "---";
    case "BLOCKQUOTE":
      return toMarkdown(node)
        .split("\n")
        .map((line) => `> ${line}`.trimEnd())
        .join("\n");
    case "P":
      return inline(node).trim();
    default:
      return node.querySelector(INNER) ? toMarkdown(node) : inline(node).trim();
  }
}

/** A piece of the page as Markdown. */
function toMarkdown(container: Node): string {
  const pieces: string[] = [];
  let run = "";
  const endRun = () => {
    pieces.push(run.trim());
    run = "";
  };
  for (const node of childrenOf(container)) {
    if (isBlock(node)) {
      endRun();
      pieces.push(block(node));
    } else run += inline(node);
  }
  endRun();
  return pieces.filter(Boolean).join("\n\n");
}

function insideTyped({ commonAncestorContainer: common }: Range): boolean {
  return (isElement(common) ? common : common.parentElement)?.closest(AS_TYPED) != null;
}

/** The code block, when there is nothing else. */
function codeIn(contents: Node): Node | undefined {
  const [only, ...more] = childrenOf(contents).filter((node) => node.nodeName === "PRE" || node.textContent?.trim());
  if (!only || more.length) return undefined;
  // Long replies stand in pieces.
  return only.nodeName === "DIV" ? codeIn(only) : only.nodeName === "PRE" ? only : undefined;
}

/** The text that a copy of these ranges puts on the clipboard. */
function selectionText(ranges: readonly Range[]): string {
  if (ranges.every(insideTyped)) return ranges.map((range) => codeOf(range.cloneContents())).join("\n");
  const contents = document.createDocumentFragment();
  for (const range of ranges) contents.append(range.cloneContents());
  const code = codeIn(contents);
  if (code) return codeOf(code);
  return childrenOf(contents).some(isBlock) ? toMarkdown(contents) : wordsOf(contents);
}

/** Takes over copying in the page; fields and editors keep their own. What it returns stops it. */
export function installCleanCopy(): () => void {
  const onCopy = (event: ClipboardEvent) => {
    const selection = getSelection();
    if (!selection?.rangeCount || selection.isCollapsed || !event.clipboardData) return;
    const { target } = event;
    if (target instanceof HTMLElement && (target.isContentEditable || target.closest("input, textarea"))) return;
    const ranges = Array.from({ length: selection.rangeCount }, (_, i) => selection.getRangeAt(i));
    event.clipboardData.setData("text/plain", selectionText(ranges) || selection.toString());
    event.preventDefault();
  };
  return listen(document, "copy", onCopy);
}
