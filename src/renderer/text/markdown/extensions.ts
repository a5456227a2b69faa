// What the app's Markdown has beyond GitHub's.
import type { TokenizerAndRendererExtension, Tokens } from "marked";
import { EMOJI } from "./emoji";

/** A pair of marks around words. `form` starts at the first mark; its group is what stands between. */
function inline(name: string, mark: string, form: RegExp, element: string): TokenizerAndRendererExtension {
  return {
    name,
    level: "inline",
    // Gives marked the place of the first mark, as a hint where a token may begin. Only the
    // tokenizer decides whether there is one.
    start: (src) => {
      const at = src.indexOf(mark);
      return at < 0 ? undefined : at;
    },
    tokenizer(src) {
      // Each form is anchored with `^`, so it matches only where the remaining text begins. With
      // "==", "==new== rest" gives the raw text "==new==" and the inner "new", which is read again
      // for marks of its own.
      const match = form.exec(src);
      return match ? { type: name, raw: match[0], tokens: this.lexer.inlineTokens(match[1]!) } : undefined;
    },
    renderer(token) {
      return `<${element}>${this.parser.parseInline(token.tokens ?? [])}</${element}>`;
    },
  };
}

const emoji: TokenizerAndRendererExtension = {
  name: "emoji",
  level: "inline",
  // It may point at a name that the table lacks, such as ":nothing:". The tokenizer then declines
  // and the words stay as written.
  start: (src) => /:[a-z0-9_+-]+:/.exec(src)?.index,
  tokenizer(src) {
    const match = /^:([a-z0-9_+-]+):/.exec(src);
    const sign = match && EMOJI.get(match[1]!);
    return sign ? { type: "emoji", raw: match[0], sign } : undefined;
  },
  renderer: (token) => token.sign as string,
};

/**
 * One line that doesn't begin with a colon, then one or more lines of a colon, a blank and words.
 * "Cart\n: adds\n: sums" gives the term "Cart" and two definitions.
 */
const DEFINITIONS = /^([^:\n][^\n]*)\n((?::[ \t]+[^\n]*(?:\n|$))+)/;

interface DefinitionList extends Tokens.Generic {
  term: Tokens.Generic[];
  definitions: Tokens.Generic[][];
}

const deflist: TokenizerAndRendererExtension = {
  name: "deflist",
  level: "block",
  // The line break before the term: the list may follow a paragraph's line directly.
  start(src) {
    // In "Text\nCart\n: adds" the colon's line break is at 9 and the one before the term at 4, so
    // 4 is returned.
    for (let at = src.indexOf("\n:"); at >= 0; at = src.indexOf("\n:", at + 1)) {
      const before = src.lastIndexOf("\n", at - 1);
      // The line above must have words and must not be a definition itself, or a list's second
      // definition would take the first for its term.
      const term = before >= 0 && before < at - 1 && src[before + 1] !== ":";
      if (term && /[ \t]/.test(src[at + 2] ?? "")) return before;
    }
    return undefined;
  },
  tokenizer(src) {
    const match = DEFINITIONS.exec(src);
    if (!match) return undefined;
    // A final line break leaves an empty string at the end of the split; the filter below drops
    // it, along with definitions of nothing but blanks.
    const lines = match[2]!.split("\n").map((line) => line.replace(/^:[ \t]+/, ""));
    return {
      type: "deflist",
      raw: match[0],
      term: this.lexer.inlineTokens(match[1]!),
      definitions: lines.filter((line) => line.trim()).map((line) => this.lexer.inlineTokens(line)),
    };
  },
  renderer(token) {
    const { term, definitions } = token as DefinitionList;
    const each = definitions.map((words) => `<dd>${this.parser.parseInline(words)}</dd>`);
    return `<dl><dt>${this.parser.parseInline(term)}</dt>${each.join("")}</dl>\n`;
  },
};

export const extensions: TokenizerAndRendererExtension[] = [
  deflist,
  inline("mark", "==", /^==(?=\S)((?:[^=\\\n]|=(?!=)|\\.)+?)==/, "mark"),
  inline("sup", "^", /^\^((?:[^\s^\\]|\\.)+)\^/, "sup"),
  inline("sub", "~", /^~((?:[^\s~\\]|\\.)+)~(?!~)/, "sub"),
  emoji,
];
