import { SHELLS } from "../markdown/shape";

/** The command that a block of code stands for, or undefined when it is none. */
export function runnable(language: string, text: string): string | undefined {
  const lines = text.trimEnd().split("\n");
  if (!SHELLS.includes(language.toLowerCase()) && (language || lines.length > 1)) return undefined;
  // A prompt in front, the shell's or the agent program's, is no part of the command.
  const command = lines.map((line) => line.replace(/^\s*[!$]\s+/, "")).join("\n");
  return command.trim() || undefined;
}
