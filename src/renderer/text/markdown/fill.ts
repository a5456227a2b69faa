// How a text's HTML comes into its box, and what stays there while the text grows.
import { type Block, goOn, isDrawn, takeBlocks } from "./blocks";
import { nodesOf } from "./clean";

interface Part {
  markup: string;
  node: ChildNode;
}

export interface Drawn {
  parts: readonly Part[];
  blocks: readonly Block[];
  /** It stands in pieces. */
  long: boolean;
}

const NO_BLOCKS: readonly Block[] = [];
export const UNDRAWN: Drawn = { parts: [], blocks: NO_BLOCKS, long: false };

/** From here on a text is longer than a few screens. */
const LONG = 5_000;
/** The characters of about a screen. */
const PIECE = 1_500;
/** Those of a line, code and lists included. */
const LINE = 40;
/** What belongs to what follows it: headings, lines across, and commands with their reason below. */
const LEADS_ON = /^<(?:h\w|pre class="cmd")/;

/**
 * Adds to a long text piece by piece: the browser leaves out of its work what is far from being seen, but looks at each
 * piece in every frame. What a component draws may reach past its place, so it stands by itself.
 */
function addPieces(box: HTMLElement, parts: readonly Part[]): void {
  // The page sees them once they are whole: it would have its styles looked through for each part that comes.
  const made = document.createDocumentFragment();
  let piece: HTMLElement | undefined;
  let size = 0;
  let before = "";
  for (const { markup, node } of parts) {
    if (node instanceof Element && isDrawn(node)) {
      made.append(node);
      piece = undefined;
      continue;
    }
    if (!piece || (size > PIECE && !LEADS_ON.test(before))) {
      piece = document.createElement("div");
      piece.className = "md-piece";
      made.append(piece);
      size = 0;
    }
    piece.append(node);
    size += node.textContent!.length;
    piece.style.containIntrinsicBlockSize = `auto ${Math.ceil(size / LINE)}lh`;
    if (node instanceof Element) before = markup;
  }
  box.append(made);
}

/** Puts the HTML into the box, but leaves what stands there already: a text that grows is only added to. */
export function fill(box: HTMLElement, html: string, text: string, before: Drawn): Drawn {
  const long = text.length > LONG;
  const root = nodesOf(html);
  const markups = [...root.childNodes].map((node) =>
    node instanceof Element ? node.outerHTML : (node.nodeValue ?? ""),
  );
  const found = takeBlocks(root, text);
  const differs = markups.findIndex((markup, i) => {
    const part = before.parts[i];
    return long !== before.long || markup !== part?.markup || !box.contains(part.node);
  });
  const kept = before.parts.slice(0, differs < 0 ? markups.length : differs);
  for (const _part of kept) root.firstChild!.remove();
  const rest = document.createRange();
  rest.selectNodeContents(box);
  if (kept.length) rest.setStartAfter(kept.at(-1)!.node);
  rest.deleteContents();
  const blocks = found.length ? found.map((block) => goOn(block, before.blocks, root)) : NO_BLOCKS;
  const added = [...root.childNodes].map((node, i) => ({ markup: markups[kept.length + i]!, node }));
  if (long) addPieces(box, added);
  else box.append(root);
  return { parts: [...kept, ...added], blocks, long };
}

/** What of a drawn text comes into sight by itself. */
export const piecesOf = (box: HTMLElement): readonly HTMLElement[] => {
  const pieces = [...box.querySelectorAll<HTMLElement>(":scope > .md-piece")];
  return pieces.length ? pieces : [box];
};
