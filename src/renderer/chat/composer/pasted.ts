// Where in the message box stands what was pasted there. Edited, it stays that.
import { asMessage, isLong, partsOf, withoutSigns } from "../../../shared/pasted";

interface Place {
  from: number;
  to: number;
}

/** A text, and what of it the person didn't type. */
export interface Written {
  text: string;
  pasted: readonly Place[];
}

/** Follows it through a change of the text. A short paste says nothing that typed words wouldn't. */
export function changed({ text: before, pasted }: Written, raw: string, isPaste: boolean): Written {
  const text = withoutSigns(raw);
  if (!pasted.length && !isPaste) return { text, pasted };
  const most = Math.min(before.length, text.length);
  let from = 0;
  while (from < most && before[from] === text[from]) from++;
  let same = 0;
  while (same < most - from && before.at(-1 - same) === text.at(-1 - same)) same++;
  const [end, to] = [before.length - same, text.length - same];
  const left = pasted.flatMap((one): Place[] => {
    if (one.from < from && one.to > end) return [{ from: one.from, to: one.to + to - end }];
    const parts = [
      { from: one.from, to: Math.min(one.to, from) },
      { from: Math.max(one.from, end) + to - end, to: one.to + to - end },
    ];
    return parts.filter((part) => part.from < part.to);
  });
  if (isPaste && isLong(text.slice(from, to))) left.push({ from, to });
  return { text, pasted: left.sort((a, b) => a.from - b.from) };
}

/** A part of it as it goes into a message. */
export function partAsMessage({ text, pasted }: Written, from = 0, to = text.length): string {
  const parts: Parameters<typeof asMessage>[0][number][] = [];
  let at = from;
  for (const one of [...pasted, { from: to, to }]) {
    const [start, end] = [one.from, one.to].map((place) => Math.min(Math.max(place, at), to)) as [number, number];
    parts.push({ typed: true, text: text.slice(at, start) }, { typed: false, text: text.slice(start, end) });
    at = end;
  }
  return asMessage(parts);
}

/** A message, or a part of one, back in the box. */
export function fromMessage(message: string): Written {
  let text = "";
  const pasted: Place[] = [];
  for (const part of partsOf(message)) {
    const from = text.length;
    text += part.text;
    if (!part.typed) pasted.push({ from, to: text.length });
  }
  return { text, pasted };
}
