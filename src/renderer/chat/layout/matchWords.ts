// What a rule of a layout seeks in a row's words.
import { RE2JS } from "re2js";

/** Further words of a row aren't looked at. */
const MOST_WORDS = 10_000;
/** A pattern of more steps reads too slowly, though it never runs away. */
const MOST_STEPS = 150;
/** So many letters tell how fast a pattern is; one that takes longer for each than this counts no more. */
const TRIAL = 20_000;
const MOST_MS = 0.002;

const FLAGS: Record<string, number> = { i: RE2JS.CASE_INSENSITIVE, m: RE2JS.MULTILINE, s: RE2JS.DOTALL };

const never = () => false;

/** The search for a substring, or for a pattern between slashes with its flags, in any case. */
export function seeker(sought: string): (words: string) => boolean {
  const [, body, flags = ""] = /^\/(.+)\/([a-z]*)$/s.exec(sought) ?? [];
  if (body === undefined) {
    const low = sought.toLowerCase();
    return (words) => words.toLowerCase().includes(low);
  }
  // Agents write patterns, and the window must never wait for one: they run in linear time, or not at all.
  const pattern = compile(body, flags);
  if (!pattern) return never;
  let read = 0;
  let spent = 0;
  return (words) => {
    if (read > TRIAL && spent / read > MOST_MS) return false;
    const began = performance.now();
    const found = pattern.matcher(words.slice(0, MOST_WORDS)).find();
    spent += performance.now() - began;
    read += Math.min(words.length, MOST_WORDS) + 100;
    return found;
  };
}

function compile(body: string, flags: string): RE2JS | undefined {
  try {
    // The language's own rules say first what is a pattern.
    const { source, sticky } = new RegExp(body, flags);
    const translated = RE2JS.translateRegExp(source);
    const wanted = [...flags].reduce((sum, flag) => sum | (FLAGS[flag] ?? 0), RE2JS.CASE_INSENSITIVE);
    const pattern = RE2JS.compile(sticky ? `\\A(?:${translated})` : translated, wanted);
    return pattern.programSize() <= MOST_STEPS ? pattern : undefined;
  } catch {
    return undefined;
  }
}
