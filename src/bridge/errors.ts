// A failed request reaches the page in the bridge's own wrapping; the person reads only the sentence in it.

export function wrapFailure(channel: string, message: string): Error {
  return new Error(`Error invoking remote method '${channel}': Error: ${message}`);
}

/** The sentence of a failure, without the bridge's wrapping. */
export function errText(error: unknown): string {
  const text = error instanceof Error ? error.message : String(error);
  return text.replace(/^Error invoking remote method '[^']*': (?:Error: )?/, "");
}
