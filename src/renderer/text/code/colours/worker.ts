// Finds the colours of code beside the page's own thread, without the editor: that takes a quarter of a second to load.
import { TokenMetadata } from "monaco-editor/editor/common/encodedTokenAttributes";
import { TokenizationRegistry } from "monaco-editor/editor/common/languages";
import { generateTokensCSSForColorMap } from "monaco-editor/editor/common/languages/supports/tokenization";
import type { MonarchTokenizer } from "monaco-editor/editor/standalone/common/monarch/monarchLexer";
import { languageFor } from "../../editor/languages";
import { theme } from "./languages";

/** A stretch of code in one colour, by its class. */
export interface Run {
  length: number;
  name: string;
}

export interface Asked {
  id: number;
  text: string;
  language: string;
}

export interface Coloured {
  id: number;
  runs: Run[];
  /** What the classes look like. */
  css: string;
}

/** The class of what has no colour of its own. */
const PLAIN = "mtk1";

function runsOf(text: string, tokenizer: MonarchTokenizer): Run[] {
  const runs: Run[] = [];
  const add = (length: number, name: string) => {
    const last = runs.at(-1);
    if (last?.name === name) last.length += length;
    else runs.push({ length, name });
  };
  let state = tokenizer.getInitialState();
  for (const line of text.split("\n")) {
    const { tokens, endState } = tokenizer.tokenizeEncoded(line, true, state);
    state = endState;
    for (let i = 0; i < tokens.length; i += 2) {
      const end = tokens[i + 2] ?? line.length;
      add(end - tokens[i]!, TokenMetadata.getClassNameFromMetadata(tokens[i + 1]!));
    }
    add(1, runs.at(-1)?.name ?? PLAIN);
  }
  return runs;
}

async function colour({ text, language }: Asked): Promise<Run[]> {
  const known = languageFor(`x.${language}`);
  const tokenizer = (await TokenizationRegistry.getOrCreate(
    known === "plaintext" ? language.toLowerCase() : known,
  )) as MonarchTokenizer | null;
  if (!tokenizer) return [{ length: text.length, name: PLAIN }];
  for (;;) {
    const runs = runsOf(text, tokenizer);
    // Code in it may be of languages that load now.
    const status = tokenizer.getLoadStatus();
    if (status.loaded) return runs;
    await status.promise;
  }
}

const css = generateTokensCSSForColorMap(theme.getColorMap());

self.onmessage = async ({ data }: MessageEvent<Asked>) => {
  const runs = await colour(data).catch(() => [{ length: data.text.length, name: PLAIN }]);
  self.postMessage({ id: data.id, runs, css } satisfies Coloured);
};
