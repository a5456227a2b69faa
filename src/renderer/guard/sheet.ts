// The app's own styles for what stands behind a wall, under names that no look can know: it could otherwise give the
// app's variables another type, or draw other letters under the names of the app's fonts.
import { LOOK_SHEET } from "./lookSheet";

const SECRET = `q${crypto.randomUUID().slice(0, 8)}`;
const FONTS = /(Inter|JetBrains Mono) Variable/g;

/** Variables that views set on their own elements keep their names: they aren't declared in any sheet. */
function disguise(css: string): string {
  const declared = new Set(Array.from(css.matchAll(/(?<![\w-])--([\w-]+)\s*:/g), ([, name]) => name));
  return css
    .replace(/(?<![\w-])--([\w-]+)/g, (whole, name) => (declared.has(name) ? `--${SECRET}-${name}` : whole))
    .replace(FONTS, `$& ${SECRET}`)
    .replaceAll(":root", ":host");
}

/** What the page gives its body, and boxes that a wall's content stands in. */
const FRAME = `
:host { color-scheme: dark; }
.frame { display: flex; flex-direction: column; min-height: 0; color: var(--text); cursor: default;
  font: 400 var(--t-m) / 1.5 var(--sans); font-feature-settings: "cv11", "ss03"; text-align: left;
  -webkit-font-smoothing: antialiased; }
`;

let sheet: CSSStyleSheet | undefined;
let colours = "";
const fonts = document.createElement("style");

const appSheets = (): CSSStyleSheet[] =>
  [...document.styleSheets].filter(({ ownerNode }) => ownerNode !== fonts && (ownerNode as Element).id !== LOOK_SHEET);

/** A page's fonts are the only ones that a shadow root has, and their addresses are those of their sheet. */
function fontOf(rule: CSSFontFaceRule): string {
  const base = rule.parentStyleSheet?.href ?? document.baseURI;
  return rule.cssText.replace(/url\("([^"]+)"\)/g, (_, url) => `url("${new URL(url, base).href}")`);
}

function write(): void {
  const rules = appSheets().flatMap(({ cssRules }) => [...cssRules]);
  const faces = rules.filter((rule) => rule instanceof CSSFontFaceRule);
  const css = disguise(faces.map(fontOf).join("\n"));
  if (fonts.textContent !== css) fonts.textContent = css;
  const others = rules.filter((rule) => !(rule instanceof CSSFontFaceRule));
  sheet!.replaceSync(disguise(`${others.map((rule) => rule.cssText).join("\n")}${FRAME}:host { ${colours} }`));
}

/** The sheet of all walls. Views that load late bring styles along, which it takes in. */
export function wallSheet(): CSSStyleSheet {
  if (!sheet) {
    sheet = new CSSStyleSheet();
    document.head.prepend(fonts);
    write();
    let count = appSheets().length;
    const follow = () => {
      const now = appSheets().length;
      if (now !== count) write();
      count = now;
    };
    new MutationObserver(follow).observe(document.head, { childList: true });
    document.head.addEventListener("load", follow, true);
  }
  return sheet;
}

/** Declarations of colours, as of a theme. */
export function colourWalls(declarations: string): void {
  if (colours === declarations) return;
  colours = declarations;
  if (sheet) write();
}
