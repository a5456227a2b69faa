// How many cells a sign takes in a terminal. Programs count as today's Unicode has it, and move their cursor by that:
// where a terminal counts otherwise, what they change lands beside its place.

interface Counting {
  version: string;
  wcwidth(sign: number): 0 | 1 | 2;
  charProperties(sign: number, before: number): number;
}

/** The terminals' helpers get its text: it may use nothing from outside. */
export function countCells({
  unicode,
}: {
  unicode: { register(counting: Counting): void; activeVersion: string };
}): void {
  const LATIN = 0x300;
  const NONE = /[\p{Mn}\p{Me}\p{Cf}\u1160-\u11ff]/u;
  const WIDE =
    /[\p{Emoji_Presentation}\u1100-\u115f\u2329\u232a\u2e80-\u303e\u3040-\ua4cf\ua960-\ua97f\uac00-\ud7a3\uf900-\ufaff\ufe10-\ufe19\ufe30-\ufe6f\uff01-\uff60\uffe0-\uffe6\u{20000}-\u{3fffd}]/u;
  const [JOINER, AS_PICTURE] = [0x200d, 0xfe0f];
  const isFlag = (sign: number) => sign >= 0x1f1e6 && sign <= 0x1f1ff;
  const isTone = (sign: number) => sign >= 0x1f3fb && sign <= 0x1f3ff;
  // What the next sign has to know of this one.
  const [PLAIN, JOINS, HALF_FLAG, PICTURE] = [0, 1, 2, 3];

  const known = new Map<number, { width: 0 | 1 | 2; isPicture: boolean }>();
  function look(sign: number) {
    let found = known.get(sign);
    if (!found) {
      const text = String.fromCodePoint(sign);
      const width = NONE.test(text) ? 0 : WIDE.test(text) ? 2 : 1;
      found = { width, isPicture: /\p{Extended_Pictographic}/u.test(text) };
      known.set(sign, found);
    }
    return found;
  }
  const wcwidth = (sign: number) =>
    sign >= LATIN ? look(sign).width : sign < 0x20 || (sign > 0x7e && sign < 0xa0) ? 0 : 1;
  const cell = (kind: number, width: number, isJoined: boolean) => (kind << 3) | (width << 1) | Number(isJoined);

  unicode.register({
    version: "today",
    wcwidth,
    charProperties(sign, before) {
      const width = wcwidth(sign);
      const [kind, room] = [before >> 3, (before >> 1) & 3];
      if (sign < LATIN) return cell(PLAIN, width, width === 0 && room > 0);
      const { isPicture } = look(sign);
      if (room > 0) {
        if (sign === JOINER) return cell(JOINS, room, true);
        if (sign === AS_PICTURE) return cell(kind, 2, true);
        if (width === 0) return cell(kind, room, true);
        if ((kind === JOINS && isPicture) || (kind === PICTURE && isTone(sign))) return cell(PICTURE, 2, true);
        if (kind === HALF_FLAG && isFlag(sign)) return cell(PLAIN, 2, true);
      }
      return cell(isFlag(sign) ? HALF_FLAG : isPicture ? PICTURE : PLAIN, width, false);
    },
  });
  unicode.activeVersion = "today";
}
