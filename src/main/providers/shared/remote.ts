import { withoutCodes } from "../../../shared/words";

const REFUSED =
  /remote[ -]control.*\b(?:not available|unavailable|isn't available|disabled|not enabled|requires|needs)\b/i;

/** Reads a program's remote control from its screen or its raw output: the link once it is on, or why it can't be. */
export function remoteReader(link: RegExp): (text: string) => { link: string } | { unavailable: string } | null {
  return (text) => {
    const plain = withoutCodes(text);
    const found = plain.match(link)?.[0];
    if (found) return { link: found };
    const refusal = plain.split(/[\r\n]+/).find((line) => REFUSED.test(line));
    return refusal === undefined ? null : { unavailable: refusal.trim() };
  };
}
