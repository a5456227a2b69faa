// The parts of the editor that the worker is made of: the package has no types for them.

declare module "monaco-editor/editor/common/encodedTokenAttributes" {
  // Takes the second number of a pair from tokenizeEncoded; the class it returns becomes the name
  // of a Run.
  export const TokenMetadata: { getClassNameFromMetadata(metadata: number): string };
}

declare module "monaco-editor/editor/common/languages" {
  export class LazyTokenizationSupport {
    constructor(create: () => Promise<unknown>);
  }
  export const TokenizationRegistry: {
    register(id: string, tokenizer: unknown): void;
    registerFactory(id: string, factory: LazyTokenizationSupport): void;
    /**
     * The worker reads an empty answer as an unknown language and returns the whole text as one
     * plain run.
     */
    getOrCreate(id: string): Promise<unknown>;
  };
}

declare module "monaco-editor/editor/common/languages/languageConfiguration" {
  export { IndentAction } from "monaco-editor/editor/editor.api";
}

declare module "monaco-editor/editor/common/languages/modesRegistry" {
  import type { languages } from "monaco-editor/editor/editor.api";
  export const ModesRegistry: {
    registerLanguage(language: languages.ILanguageExtensionPoint): void;
    getLanguages(): languages.ILanguageExtensionPoint[];
  };
}

declare module "monaco-editor/editor/common/languages/supports/tokenization" {
  import type { editor } from "monaco-editor/editor/editor.api";
  export class TokenTheme {
    static createFromRawTokenTheme(rules: editor.ITokenThemeRule[], colours: string[]): TokenTheme;
    getColorMap(): unknown[];
  }
  export function generateTokensCSSForColorMap(colours: unknown[]): string;
}

declare module "monaco-editor/editor/common/services/languageService" {
  // Only constructed and handed on to MonarchTokenizer, so no members are declared.
  export class LanguageService {}
}

declare module "monaco-editor/editor/standalone/common/monarch/monarchCompile" {
  import type { languages } from "monaco-editor/editor/editor.api";
  export function compile(id: string, definition: languages.IMonarchLanguage): unknown;
}

declare module "monaco-editor/editor/standalone/common/monarch/monarchLexer" {
  export class MonarchTokenizer {
    /**
     * The unknown parameters are not checked by the compiler: the objects that languages.ts passes
     * as themes and settings must have the methods the tokenizer calls.
     */
    constructor(languages: unknown, themes: unknown, id: string, lexer: unknown, settings: unknown);
    /**
     * The state for the first line. Each endState goes into the next line, so a comment over
     * several lines stays one.
     */
    getInitialState(): unknown;
    /** Pairs: where a token begins, and what it is. */
    tokenizeEncoded(line: string, hasEnd: boolean, state: unknown): { tokens: Uint32Array; endState: unknown };
    /**
     * While loaded is false, a language embedded in the code is still loading. The worker awaits
     * the promise and then tokenizes the whole text again.
     */
    getLoadStatus(): { loaded: true } | { loaded: false; promise: Promise<unknown> };
  }
}

declare module "monaco-editor/editor/standalone/common/themes" {
  import type { editor } from "monaco-editor/editor/editor.api";
  export const vs_dark: { rules: editor.ITokenThemeRule[] };
}
