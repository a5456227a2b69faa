// How a message mentions files, and which of them its agent's program reads: it leaves out the others and says nothing.

/** Its path stands in quotes, or has no white space. */
export const MENTION = /(?<=^|\s)@(?:"([^"]+)"|([^\s"@]*[/.][^\s"@]*))/g;

export const isImagePath = (path: string): boolean => /\.(?:png|jpe?g|gif|webp)$/i.test(path);

/** The largest picture that is read. */
export const MOST_BYTES = 256 * 1024;

/** What no mention can hold; behind a "#" the program looks for a line. */
const UNREAD = /["\0-\x1f\x7f]|#(?![/\\])|\s$/;

export const canMention = (path: string): boolean => !UNREAD.test(path);

const OF_THEM = "Of the files in this message, ";

/** What an agent is told of a file that it can't see as it was handed over. */
export const fileNote = (said: string): string => OF_THEM + said;

export const isFileNote = (text: string): boolean => text.startsWith(OF_THEM);
