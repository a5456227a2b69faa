/** How large a terminal is, in cells. */
export interface Cells {
  cols: number;
  rows: number;
}

/**
 * Gives what takes a program's output on its way to every terminal that draws it. An emulator repeats what such a
 * sequence asks for as often as it says, and two billion times never ends: more than the screen has is never needed.
 * A sequence that is still to come to its end is kept back until then.
 *
 * Its text runs in the agents' helper processes, too: it uses nothing from outside.
 */
export function createTamer(): (text: string, size: Cells) => string {
  // Controls may stand within a sequence: they act at once, and it goes on.
  const counted = /(?:\x1b\[|\x9b)[\x00-\x17\x19\x1c-?\x7f]*[STLMZIb]/g;
  // All output goes through here, and most of it has no such sequence: this tells soonest.
  const suspicious = /[0-9][\x00-\x1a\x1c-\x1f\x7f;:]*[STLMZIb]/;
  const unfinished = /^(?:\x1b|(?:\x1b\[|\x9b)[\x00-\x17\x19\x1c-?\x7f]*)$/;
  const longest = 200;
  let kept = "";

  return (text, { cols, rows }) => {
    const all = kept + text;
    const last = Math.max(all.lastIndexOf("\x1b"), all.lastIndexOf("\x9b"));
    const from = last >= 0 && unfinished.test(all.slice(last)) ? last : all.length;
    // One that never ends is no sequence, and not worth keeping whole.
    kept = all.slice(from, from + longest);
    const whole = all.slice(0, from);
    if (!suspicious.test(whole)) return whole;
    return whole.replace(counted, (sequence) => {
      const most = /[STLM]$/.test(sequence) ? rows : cols;
      const plain = sequence.replace(/[\x00-\x1a\x1c-\x1f\x7f]/g, "");
      if (!plain.match(/\d+/g)?.some((count) => Number(count) > most)) return sequence;
      const controls = sequence.replace(/[^\x00-\x1a\x1c-\x1f]/g, "");
      return controls + plain.replace(/\d+/g, (count) => String(Math.min(Number(count), most)));
    });
  };
}
