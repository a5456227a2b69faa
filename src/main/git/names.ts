// To git and to the disk the name of a file is bytes, which need not be UTF-8. In a string each byte that is no text
// stands as half a surrogate pair, which no text has: so the name can be shown, compared, and written back.

const ODD = /[\udc80-\udcff]/u;
const MAYBE_TEXT = /[\xc2-\xdf][\x80-\xbf]|[\xe0-\xef][\x80-\xbf]{2}|[\xf0-\xf4][\x80-\xbf]{3}|[\x80-\xff]/g;

/** Git takes no such name as an argument. */
export const isOdd = (name: string): boolean => ODD.test(name);

/** What git printed, with all its bytes. */
export function readNames(bytes: Buffer): string {
  const text = bytes.toString("utf8");
  if (!text.includes("\ufffd")) return text;
  return bytes.toString("latin1").replace(MAYBE_TEXT, (found) => {
    const some = Buffer.from(found, "latin1");
    const text = some.toString("utf8");
    return Buffer.from(text).equals(some) ? text : String.fromCharCode(...[...some].map((byte) => 0xdc00 | byte));
  });
}

/** For the disk, and for git's standard input. */
export const writeNames = (names: string): Buffer =>
  Buffer.concat(
    names
      .split(/([\udc80-\udcff])/u)
      .map((part, i) => (i % 2 ? Buffer.of(part.charCodeAt(0) & 0xff) : Buffer.from(part))),
  );

/** For git's arguments, which are text: there any byte will do in such a one's place. */
export const pathspecs = (names: Iterable<string>): string[] =>
  [...names].flatMap((name) => {
    if (!ODD.test(name)) return `:(top,literal)${name}`;
    const pattern = name.replace(/[\\*?[]/g, "\\$&").replace(new RegExp(ODD, "gu"), "?");
    return [`:(top,glob)${pattern}`, `:(top,glob)${pattern}/**`];
  });
