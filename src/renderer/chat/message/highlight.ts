interface Highlight {
  kind: "plain" | "file" | "command" | "plugin";
  text: string;
}

const NAME = "[\\p{L}\\p{N}_.-]+";
const COMMAND = `/${NAME}(?::${NAME})*(?=\\s|$)`;
const MENTION = '@(?:"[^"]+"|[^\\s"@]*[/.][^\\s"@]*)';
const IN_PATH = "[^\\s\"'<>|]";
const PATH = `(?:~|\\.\\.?)?/${IN_PATH}*/${IN_PATH}+`;
const TOKEN = new RegExp(`(?<=^|\\s)(?:(${COMMAND})|${MENTION}|${PATH})`, "gu");

/** Commands and files in a text that is typed or was sent; the pieces join back to exactly the text. */
export function highlight(text: string): Highlight[] {
  const pieces: Highlight[] = [];
  let end = 0;
  const plain = (until: number) => {
    if (until > end) pieces.push({ kind: "plain", text: text.slice(end, until) });
  };
  for (const { 0: token, 1: command, index } of text.matchAll(TOKEN)) {
    plain(index);
    pieces.push({ kind: command ? (command.includes(":") ? "plugin" : "command") : "file", text: token });
    end = index + token.length;
  }
  plain(text.length);
  return pieces;
}
