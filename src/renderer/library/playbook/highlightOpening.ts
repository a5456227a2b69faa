/** A piece of the opening text; one with a kind is an item's name, or says when an item applies. */
interface OpeningRun {
  text: string;
  kind?: "told" | "when";
}

/** Cuts the text at all phrases: the earliest first, and where several begin, the longest. */
export function highlightOpening(text: string, told: readonly string[], when: readonly string[]): OpeningRun[] {
  const kinds = new Map<string, OpeningRun["kind"]>();
  for (const phrase of when) kinds.set(phrase, "when");
  for (const phrase of told) kinds.set(phrase, "told");
  kinds.delete("");
  const phrases = [...kinds.keys()].sort((a, b) => b.length - a.length);
  const runs: OpeningRun[] = [];
  for (let from = 0; from < text.length; ) {
    let at = text.length;
    let found: string | undefined;
    for (const phrase of phrases) {
      const place = text.indexOf(phrase, from);
      if (place >= 0 && place < at) [at, found] = [place, phrase];
    }
    if (at > from) runs.push({ text: text.slice(from, at) });
    if (found) runs.push({ text: found, kind: kinds.get(found) });
    from = at + (found?.length ?? 0);
  }
  return runs;
}
