// Characters that nobody sees. Direction marks make a text look like another one; others take no room at all.

const DIRECTIONS = /[\u061c\u200e\u200f\u202a-\u202e\u2066-\u2069]/g;
const NO_WIDTH = /[\p{Cf}\p{Default_Ignorable_Code_Point}]/gu;
const UNSEEN = /(?![\n\t])[\p{Cc}\p{Cf}\p{Zl}\p{Zp}\p{Default_Ignorable_Code_Point}]/gu;
/** What joins emojis, gives them their colours, and shapes the letters of some scripts. */
const SHAPES = /\u200c|\u200d|\ufe0e|\ufe0f|[\u{e0020}-\u{e007f}]/u;
const SHAPED =
  /\p{Extended_Pictographic}|\p{Emoji_Modifier}|\p{M}|\u200d|[\u{e0020}-\u{e007f}]|(?!\p{Script=Latin})\p{L}/u;

/**
 * The text with a visible mark for each character that nobody would see: for whatever the person allows, runs or opens
 * by what they read.
 */
export function showUnseen(text: string): string {
  return text.replace(UNSEEN, (sign: string, at: number) => {
    const before = [...text.slice(Math.max(0, at - 2), at)].at(-1) ?? "";
    if (SHAPES.test(sign) && SHAPED.test(before)) return sign;
    return `[U+${sign.codePointAt(0)!.toString(16).toUpperCase().padStart(4, "0")}]`;
  });
}

export const withoutDirections = (text: string): string => text.replace(DIRECTIONS, "");

/**
 * For comparing with what a program kept of a text: it drops what nobody sees, and joins an accent that follows its letter
 * with that, as file names of a Mac have them.
 */
export const comparable = (text: string): string => text.replace(NO_WIDTH, "").normalize("NFC");
