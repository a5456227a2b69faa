// What the definitions of languages find in the worker in the editor's place: only what tells how their code is coloured.

import { LazyTokenizationSupport, TokenizationRegistry } from "monaco-editor/editor/common/languages";
import { IndentAction } from "monaco-editor/editor/common/languages/languageConfiguration";
import { ModesRegistry } from "monaco-editor/editor/common/languages/modesRegistry";
import { TokenTheme } from "monaco-editor/editor/common/languages/supports/tokenization";
import { LanguageService } from "monaco-editor/editor/common/services/languageService";
import type { languages as api } from "monaco-editor/editor/editor.api";
import { compile } from "monaco-editor/editor/standalone/common/monarch/monarchCompile";
import { MonarchTokenizer } from "monaco-editor/editor/standalone/common/monarch/monarchLexer";
import { vs_dark } from "monaco-editor/editor/standalone/common/themes";
import { colours } from "../../editor/options";

const service = new LanguageService();
/** As the editor makes it of the same colours, so that its classes mean the same in a page that has both. */
export const theme = TokenTheme.createFromRawTokenTheme(
  [...vs_dark.rules, { token: "", background: colours["editor.background"] }],
  [],
);
const themes = { getColorTheme: () => ({ tokenTheme: theme }) };
const LONGEST_LINE = 20_000;
const settings = { getValue: () => LONGEST_LINE, onDidChangeConfiguration: () => ({ dispose() {} }) };

const tokenizer = (id: string, definition: api.IMonarchLanguage) =>
  new MonarchTokenizer(service, themes, id, compile(id, definition), settings);

export const languages = {
  IndentAction,
  register: (language: api.ILanguageExtensionPoint) => ModesRegistry.registerLanguage(language),
  getLanguages: () => ModesRegistry.getLanguages(),
  setMonarchTokensProvider: (id: string, definition: api.IMonarchLanguage) =>
    TokenizationRegistry.register(id, tokenizer(id, definition)),
  registerTokensProviderFactory: (id: string, { create }: { create(): Promise<api.IMonarchLanguage> }) =>
    TokenizationRegistry.registerFactory(id, new LazyTokenizationSupport(async () => tokenizer(id, await create()))),
  // Only who types needs these.
  setLanguageConfiguration() {},
  onLanguageEncountered() {},
};
