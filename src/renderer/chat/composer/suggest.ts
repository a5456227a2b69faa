// What the box offers for the "/" or "@" at the caret.
import type { SlashCommand } from "../../../shared/providers";

const MOST = 40;

const TAGS: Readonly<Record<string, string>> = {
  "built-in": "built-in",
  "project skill": "skill",
  "project command": "command",
  "your skill": "skill",
  "your command": "command",
  "plugin skill": "skill",
  "plugin command": "command",
};

export interface Suggestion {
  label: string;
  hint: string;
  tag?: string;
  /** Takes the place of the text from `from` to `to`. */
  insert: string;
  from: number;
  to: number;
  /** It stands there already: Enter is the message's. */
  written?: true;
}

/** Every folder on the way to a file, with a "/" at its end, in the order first met. */
export function foldersOf(files: readonly string[]): string[] {
  const folders = new Set<string>();
  for (const file of files) {
    for (let at = file.indexOf("/"); at >= 0; at = file.indexOf("/", at + 1)) folders.add(file.slice(0, at + 1));
  }
  return [...folders];
}

function rank({ name, description }: SlashCommand, query: string): number {
  const lower = name.toLowerCase();
  if (lower.startsWith(query)) return 0;
  if (lower.includes(query)) return 1;
  return description.toLowerCase().includes(query) ? 2 : 3;
}

interface Offer {
  commands: readonly SlashCommand[];
  /** Folders, then files. */
  paths: readonly string[];
}

export function suggest(text: string, caret: number, { commands, paths }: Offer): Suggestion[] {
  const to = Math.min(caret, text.length);
  const before = text.slice(0, to);
  const slash = /(?:^|\s)(\/\S*)$/.exec(before)?.[1];
  const at = slash === undefined ? /(?:^|\s)(@[^\s@]*)$/.exec(before)?.[1] : undefined;
  const token = slash ?? at;
  if (token === undefined) return [];
  const from = to - token.length;
  const query = token.slice(1).toLowerCase();
  // The caret may stand inside what is written: an offer that ends like it takes its place.
  const behind = /^[^\s@]*/.exec(text.slice(to))![0];
  const whole = token.slice(1) + behind;
  const endOf = (name: string) => (name.startsWith(whole) ? to + behind.length : to);

  if (slash !== undefined) {
    const tail = (end: number) => (/^\S/.test(text.slice(end)) ? " " : "");
    return commands
      .map((command) => ({ command, place: rank(command, query) }))
      .filter(({ place }) => place < 3)
      .sort((a, b) => a.place - b.place)
      .slice(0, MOST)
      .map(({ command: { name, description, source, args } }) => ({
        label: `/${name}`,
        hint: description,
        tag: TAGS[source],
        insert: `/${name}${args ? " " : tail(endOf(name))}`,
        from,
        to: endOf(name),
      }));
  }

  // A file that is written out, perhaps at the end of a sentence, needs no help, unless others are called like it.
  const written = whole.endsWith("/") ? undefined : paths.find((path) => path === whole.replace(/[.,;:!?)]+$/, ""));

  // A folder that is written out isn't offered again: what lies in it is.
  const found = paths.filter(
    (path) => path.toLowerCase().includes(query) && !(path.endsWith("/") && path === token.slice(1)),
  );
  if (written && !found.some((path) => path !== written)) return [];
  const place = (path: string) => (path === written ? 0 : path.toLowerCase().startsWith(query) ? 1 : 2);
  const sorted = [0, 1, 2].flatMap((nth) => found.filter((path) => place(path) === nth));
  return sorted.slice(0, MOST).map((path) => {
    const folder = path.endsWith("/");
    const name = /\s/.test(path) ? `"${path}"` : path;
    return {
      label: path,
      hint: "",
      tag: folder ? "folder" : "file",
      insert: `@${name}${folder ? "" : " "}`,
      from,
      to: endOf(path),
      ...(path === written && { written: true }),
    };
  });
}
