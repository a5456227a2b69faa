// Which local pages a tool call of an agent opens in a browser.
import { recordIn } from "../../shared/clean";
import type { FileInfo } from "../../shared/projects";
import { steadyNow } from "../base/clock";

const OPENERS = new Set(["open", "xdg-open", "gnome-open", "wslview", "start", "explorer", "explorer.exe"]);
const WITH_VALUE = new Set(["-a", "-b", "--args"]);

/** A shell line as its commands, each a list of words. */
export function commands(line: string): string[][] {
  const all: string[][] = [];
  let words: string[] = [];
  let word: string | undefined;
  let quote = "";
  const endWord = () => {
    if (word !== undefined) words.push(word);
    word = undefined;
  };
  for (let i = 0; i < line.length; i++) {
    const char = line[i]!;
    if (quote) {
      if (char === quote) quote = "";
      else word += char;
    } else if (char === '"' || char === "'") {
      quote = char;
      word ??= "";
    } else if (char === "\\" && line[i + 1] === " ") {
      word = `${word ?? ""} `;
      i++;
    } else if (char === " " || char === "\t") endWord();
    else if (";|&\n".includes(char)) {
      endWord();
      if (words.length) all.push(words);
      words = [];
    } else word = (word ?? "") + char;
  }
  endWord();
  if (words.length) all.push(words);
  return all;
}

const isPage = (word: string) => /\.html?$/i.test(word) && !/^https?:\/\//i.test(word);

function opened(words: string[]): string[] {
  const rest = [...words];
  while (/^(sudo|cmd|cmd\.exe)$/i.test(rest[0] ?? "")) {
    rest.shift();
    if (rest[0]?.toLowerCase() === "/c") rest.shift();
  }
  if (!OPENERS.has(rest.shift()?.toLowerCase() ?? "")) return [];
  const pages: string[] = [];
  for (let i = 0; i < rest.length; i++) {
    const word = rest[i]!;
    if (WITH_VALUE.has(word)) i++;
    else if (!word.startsWith("-") && isPage(word)) pages.push(word);
  }
  return pages;
}

/** The pages as they were written, in the order found; input that can't be read opens none. */
export function pagesOpenedBy(toolInputJson: string): string[] {
  const { url, command } = recordIn(toolInputJson);
  const pages: string[] = [];
  if (typeof url === "string" && /^file:\/\//i.test(url) && isPage(url)) pages.push(url);
  if (typeof command === "string") pages.push(...commands(command).flatMap(opened));
  return pages;
}

/** A program may report one call several times. */
const AGAIN_MS = 5_000;

/** The pages that are there and were not opened a moment ago, by their full paths. */
export function createOpenedPages(
  find: (agentId: string, written: string) => FileInfo | undefined,
  now: () => number = steadyNow,
): (agentId: string, toolInputJson: string) => string[] {
  const seen = new Map<string, number>();
  return (agentId, json) =>
    pagesOpenedBy(json).flatMap((written) => {
      const file = find(agentId, written);
      if (file?.kind !== "html" && file?.kind !== "pdf") return [];
      const at = now();
      for (const [key, time] of seen) if (at - time >= AGAIN_MS) seen.delete(key);
      const key = `${agentId}|${file.path}`;
      if (seen.has(key)) return [];
      seen.set(key, at);
      return [file.path];
    });
}
