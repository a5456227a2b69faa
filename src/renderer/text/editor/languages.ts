// The languages that the editor knows. Some it has only with a service of their own, or not at all: their colours are enough
// here.
import * as monaco from "monaco-editor/editor/editor.api";
import "monaco-editor/languages/definitions/register.all";

/**
 * A backslash takes the next character with it, so an escaped quote doesn't end the string.
 */
const STRING = /"(?:[^"\\]|\\.)*"/;

monaco.languages.register({
  id: "json",
  extensions: [".json", ".jsonc", ".json5", ".webmanifest", ".babelrc", ".eslintrc"],
  aliases: ["JSON", "json"],
});
monaco.languages.setMonarchTokensProvider("json", {
  tokenizer: {
    root: [
      [new RegExp(`${STRING.source}(?=\\s*:)`), "string.key.json"],
      [STRING, "string.value.json"],
      [/-?\d+(?:\.\d+)?(?:[eE][+-]?\d+)?/, "number"],
      [/\b(?:true|false|null)\b/, "keyword"],
      [/\/\/.*$/, "comment"],
      [/\/\*/, "comment", "@comment"],
      [/[{}[\]]/, "@brackets"],
    ],
    comment: [
      [/\*\//, "comment", "@pop"],
      [/./, "comment"],
    ],
  },
});
monaco.languages.setLanguageConfiguration("json", {
  brackets: [
    ["{", "}"],
    ["[", "]"],
  ],
  autoClosingPairs: [
    { open: "{", close: "}" },
    { open: "[", close: "]" },
    { open: '"', close: '"', notIn: ["string"] },
  ],
  comments: { lineComment: "//", blockComment: ["/*", "*/"] },
});

monaco.languages.register({ id: "diff", extensions: [".diff", ".patch"], aliases: ["Diff"] });
// File headers come first, or `--- ` and `+++ ` would be coloured as removed and added lines.
monaco.languages.setMonarchTokensProvider("diff", {
  tokenizer: {
    root: [
      [/^(?:@@|diff |index |--- |\+\+\+ ).*$/, "keyword"],
      [/^\+.*$/, "number"],
      [/^-.*$/, "string"],
    ],
  },
});

/** The editor's name for the language of a file. */
export function languageFor(path: string): string {
  // The dot stays in the extension, as in the lists above: "src/.babelrc" gives ".babelrc", and
  // "A.JSON" gives ".json".
  const dot = path.lastIndexOf(".");
  const extension = dot < 0 ? "" : path.slice(dot).toLowerCase();
  const known = monaco.languages.getLanguages().find((one) => one.extensions?.includes(extension));
  return known?.id ?? "plaintext";
}
