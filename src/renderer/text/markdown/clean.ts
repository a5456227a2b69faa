// What of a reply's HTML reaches the page. An agent repeats what it read anywhere, so this is a list of what is allowed:
// words and their form. Nothing here loads, sends, covers or changes anything.
import DOMPurify from "dompurify";

const TAGS =
  `a abbr b bdi bdo blockquote br caption center cite code col colgroup dd del details dfn div dl dt em figcaption
  figure h1 h2 h3 h4 h5 h6 hr i img input ins kbd li mark ol p pre q rp rt ruby s samp section small span strike strong sub
  summary sup table tbody td tfoot th thead time tr tt u ul var wbr
  math annotation menclose merror mfrac mi mmultiscripts mn mo mover mpadded mphantom mprescripts mroot mrow ms mspace msqrt
  mstyle msub msubsup msup mtable mtd mtext mtr munder munderover semantics`.split(/\s+/);

const ATTRIBUTES =
  `align alt aria-describedby aria-hidden aria-label checked class colspan dir disabled display height href id
  lang mathvariant open reversed rowspan scope src start title type value width`.split(/\s+/);

/** The classes that Markdown itself makes: another one would take on the look, or the meaning, of a part of the app. */
const CLASS = /^(?:language-\S+|markdown-alert(?:-[a-z]+)?|footnotes|sr-only)$/;

const allowed = new Set(TAGS);

/** Marks that are no part of a text's form show as they were written: code that nobody fenced, or an attack. */
export function showForeign(html: string): string {
  return html.replace(/<(?!!--)(?=\/?([a-z][^\s/>]*)|[?!])/gi, (mark, name?: string) =>
    name && allowed.has(name.toLowerCase()) ? mark : "&lt;",
  );
}

const purify = DOMPurify(window);

purify.addHook("uponSanitizeAttribute", (_element, data) => {
  if (data.attrName !== "class") return;
  data.attrValue = data.attrValue
    .split(/\s+/)
    .filter((name) => CLASS.test(name))
    .join(" ");
  data.keepAttr = data.attrValue !== "";
});

/** A picture from the web tells its server who reads: it stays a link until the person wants it. */
function keepPictureBack(picture: HTMLImageElement): void {
  const address = picture.getAttribute("src") ?? "";
  if (/^(?:data|blob):/i.test(address)) return;
  if (!/^(?:https?:|\/\/|\\)/i.test(address)) {
    // A file of the agent's. As a source it would ask the app's own server.
    picture.removeAttribute("src");
    picture.dataset.file = address;
    return;
  }
  const words = picture.alt || address;
  if (picture.closest("a")) {
    picture.replaceWith(words);
    return;
  }
  const link = document.createElement("a");
  link.className = "web-picture";
  link.href = address;
  link.title = `Show the picture from ${URL.canParse(link.href) ? new URL(link.href).host : "the web"}`;
  link.textContent = words;
  picture.replaceWith(link);
}

const RULES = {
  ALLOWED_TAGS: TAGS,
  ALLOWED_ATTR: ATTRIBUTES,
  ALLOW_DATA_ATTR: false,
  ALLOW_ARIA_ATTR: false,
  ALLOWED_URI_REGEXP: /^(?:(?:https?|mailto|tel|file):|[^a-z]|[a-z+.-]+(?:[^a-z+.\-:]|$)|[\w+.-]*\.\w+(?::\d+){1,2}$)/i,
};
// Set once: to read them for each reply costs as much as the reply.
purify.setConfig(RULES);

/**
 * A mark that the sanitizer might change. The others say nothing but a text's form: no attributes, or the language of code,
 * an id that no property of the page is called like, a link whose scheme, if it has one, is the web's.
 */
const DOUBTFUL =
  /<(?!\/?(?:p|br|hr|strong|em|del|code|pre|ul|ol|li|blockquote|h[1-6]|table|thead|tbody|tr|th|td)>|\/a>|a href="(?:https?:)?[\w.?#=%~+-]*(?:\/[\w./?#=%:~+-]*)?">|code class="language-[\w+-]+">|h[1-6] id="[a-z\d]+(?:-[a-z\d]+)+">)/;

const writer = new XMLSerializer();

/** Most of a reply is plain, and the sanitizer takes longer for that than all else which draws it. */
export function clean(html: string): string {
  const holder = document.createElement("template");
  holder.innerHTML = html;
  return Array.from(holder.content.childNodes, (node) => {
    const markup = node instanceof Element ? node.outerHTML : writer.serializeToString(node);
    return DOUBTFUL.test(markup) ? purify.sanitize(markup) : markup;
  }).join("");
}

/** Cleaned HTML as nodes, outside the page yet: the one time it is read again after the cleaning. */
export function nodesOf(html: string): DocumentFragment {
  const holder = document.createElement("template");
  holder.innerHTML = html;
  for (const box of holder.content.querySelectorAll("input")) {
    if (box.type === "checkbox") box.disabled = true;
    else box.remove();
  }
  for (const picture of holder.content.querySelectorAll("img")) keepPictureBack(picture);
  return holder.content;
}
