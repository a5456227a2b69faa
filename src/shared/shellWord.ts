/** A text as one word of a shell's command line, whatever it holds. */
export function shellWord(text: string): string {
  return /^[\w@%+:,./-]+$/.test(text) ? text : `'${text.replaceAll("'", "'\\''")}'`;
}

/** What programs run their commands through, by name. */
export const SHELLS: ReadonlySet<string> = new Set(["sh", "bash", "zsh", "dash", "fish"]);
