// Small changes to a reply's HTML, so that what agents habitually write reads better. All of it takes the sanitizer's own
// output: no attribute that isn't quoted, no text with a bare "<".

const KINDS = { Note: "note", Tip: "tip", Important: "important", Warning: "warning", Caution: "caution" } as const;

/** The fence languages that mean a shell. */
export const SHELLS: readonly string[] = ["bash", "sh", "shell", "zsh", "console", "shell-session", "terminal"];

/** Inline code that begins with one of these is a command. */
const PROGRAM = new Set(
  `ls cd cat less git gh npm npx pnpm yarn bun bunx node deno python python3 pip pip3 uv make docker kubectl curl wget grep rg
  find mkdir rm cp mv touch echo brew cargo go rustc ssh scp tail head open code chmod chown sudo tsc vitest jest pytest eslint
  prettier claude`.split(/\s+/),
);

/**
 * A sign, a currency, digits with commas, a fraction and a unit, where only the digits are
 * required. Both ends are anchored, so "40 ms" passes while "3 files" and "1.2.3" don't.
 */
const NUMBER = /^[-+\u2212]?[₹$€£]?\d[\d,]*(?:\.\d+)?\s*(?:%|ms|s|m|h|[KMGT]i?B|x|×)?$/;

/**
 * Only the first word counts: "npm test &amp;&amp; ls" is looked up as "npm". "total()" is looked
 * up whole and not found, and neither is empty code.
 */
const isCommand = (code: string) => PROGRAM.has(code.replaceAll("&amp;", "&").trim().split(/\s/)[0]!);
/**
 * Text that begins with a tag, a digit or a letter outside a to z comes back unchanged.
 */
const capital = (text: string) => text.replace(/^[a-z]/, (letter) => letter.toUpperCase());
/**
 * Leaves out `data-lang`, since `labelled` runs later and adds it to these rows too.
 */
const commandRow = (code: string) => `<pre class="cmd"><code class="language-sh">${code}</code></pre>`;

/**
 * The pattern fills either `bold` or `plain`, and its words are the keys of `KINDS`, so the lookup
 * finds a kind.
 */
function callout(_all: string, bold: string | undefined, plain: string | undefined, rest: string): string {
  const title = (bold ?? plain) as keyof typeof KINDS;
  const kind = `markdown-alert markdown-alert-${KINDS[title]}`;
  return `<div class="${kind}"><p class="markdown-alert-title">${title}</p><p>${capital(rest)}</p></div>`;
}

/**
 * With nothing after the code, `why` is empty and the row stands without a paragraph below it.
 */
function leadingCommand(all: string, code: string, rest: string): string {
  if (!isCommand(code)) return all;
  const why = capital(rest.trim());
  return commandRow(code) + (why && `<p class="cmd-why">${why}</p>`);
}

/**
 * A lead that has code in it is left alone, because the sentence would be torn from what it speaks
 * of. A full stop after the command is dropped by the pattern.
 */
function closingCommand(all: string, lead: string, code: string): string {
  return !lead.includes("<code") && isCommand(code) ? `<p>${lead}</p>${commandRow(code)}` : all;
}

function labelled(_all: string, cmd: string | undefined, language: string, text: string): string {
  // The line break that ends a block doesn't count: "ls -la\n" is one line, "ls\ncd ..\n" is two.
  const isLine = !text.replace(/\n$/, "").includes("\n");
  // True for rows made by the steps before, and for a fenced block of one line in a shell's
  // language.
  const row = cmd || (SHELLS.includes(language) && isLine);
  const code = `<code class="language-${language}">${text}</code></pre>`;
  // Over a single line its language would cover it.
  if (isLine && !row) return `<pre>${code}`;
  return `<pre${row ? ' class="cmd"' : ""} data-lang="${language}">${code}`;
}

/** A heading over a column of numbers stands over their right edge. */
function numberHeadings(table: string): string {
  const bodies = [...table.matchAll(/<tbody>([\s\S]*?)<\/tbody>/g)].map(([, body]) => body!);
  // Turns each row into a list of yes and no by column: a word and then a number give [false,
  // true]. It compares the exact tag that the cell step writes, so that step has to come first.
  const rows = bodies
    .flatMap((body) => [...body.matchAll(/<tr>([\s\S]*?)<\/tr>/g)])
    .map(([, row]) => [...row!.matchAll(/<td[^>]*>/g)].map(([cell]) => cell === '<td class="num">'));
  // `every` is true for an empty list, so without this each plain heading of a table with no body
  // rows would be marked.
  if (!rows.length) return table;
  let column = 0;
  return table.replace(/<th>/g, (heading) => {
    const place = column++;
    // A row that is too short gives undefined here, which keeps the heading plain.
    return rows.every((row) => row[place]) ? '<th class="num">' : heading;
  });
}

/**
 * The order matters: callouts and commands come before `labelled`, which finishes the rows they
 * make, and cells are marked before headings are judged by them. A callout's paragraph passes
 * through the command steps as well. For a list that starts at 3 the counter is set to 2, one
 * below.
 */
export function shapeReply(html: string): string {
  return html
    .replace(
      /<p>(?:<strong>(Note|Tip|Important|Warning|Caution):<\/strong>|(Note|Tip|Important|Warning|Caution):)\s*([\s\S]*?)<\/p>/g,
      callout,
    )
    .replace(/<p><code>([^<]*)<\/code>([\s\S]*?)<\/p>/g, leadingCommand)
    .replace(/<p>((?:(?!<\/p>)[\s\S])*?:)\s*<code>([^<]*)<\/code>\.?<\/p>/g, closingCommand)
    .replace(/<pre( class="cmd")?><code class="language-([\w+-]+)">([\s\S]*?)<\/code><\/pre>/g, labelled)
    .replace(/<li>(\s*<p>)?<strong>/g, '<li class="has-term">$1<strong class="term">')
    .replace(/<td>((?:<strong>)?([^<]*)(?:<\/strong>)?)<\/td>/g, (cell, content: string, text: string) =>
      NUMBER.test(text.trim()) ? `<td class="num">${content}</td>` : cell,
    )
    .replace(/<table>[\s\S]*?<\/table>/g, numberHeadings)
    .replace(
      /<ol start="(\d+)">/g,
      (_all, start: string) => `<ol start="${start}" style="counter-reset: step ${Number(start) - 1}">`,
    );
}
