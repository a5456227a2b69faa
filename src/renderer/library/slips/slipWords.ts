/*
 * Puts slips into words for the chat: an icon, a tone, a title and a line for each. The start
 * comes first, then the slips in the order they were given.
 */
import { delayLabel } from "../../../shared/times";
import type { PixelIconName } from "../../pixel/PixelIcon";
import type { RowSlips, Slip } from "./slips";

export interface Note {
  key: string;
  icon: PixelIconName;
  tone: "told" | "read" | "mute" | "point";
  title: string;
  /** One line under the title. */
  says: string;
  /** Just what the agent was given. */
  words?: string;
  description?: string;
}

type Items = ReadonlyMap<string, { name: string; description: string }>;

/** About how many tokens a text has. */
export const tokensOf = (words = ""): number => Math.max(1, Math.ceil(words.length / 4));

/**
 * A cause goes into the line: "merge conflict" gives "pointed because of a merge conflict, not
 * read" for a slip still in the pointed state.
 */
function saysOf({ state, because, reason = "", gapMs = 0 }: Slip): Pick<Note, "icon" | "tone" | "says"> {
  const pointed = because ? `pointed because of a ${because}` : "pointed";
  switch (state) {
    case "read":
      return { icon: "book", tone: "read", says: `${pointed}, then read · ${delayLabel(gapMs, " later")}` };
    case "skipped":
      return { icon: "tag", tone: "mute", says: `${pointed}, passed over: “${reason}”` };
    case "pointed":
      return { icon: "tag", tone: "mute", says: `${pointed}, not read` };
    case "self":
      return { icon: "book", tone: "point", says: "read when the work needed it" };
  }
}

export function notes({ start, told, slips }: Omit<RowSlips, "refresh">, items: Items): Note[] {
  const rest = `${told} ${told === 1 ? "item" : "items"} every time, the rest pointed out as you go`;
  // A start without an opening text gets no note, as there would be nothing to open.
  const starts: Note[] = start?.words
    ? [
        {
          key: `start-${start.t}`,
          icon: "flag",
          tone: "told",
          title: "Told at the start",
          says: told > 0 ? rest : "the opening text",
          words: start.words,
        },
      ]
    : [];
  return [
    ...starts,
    ...slips.map((slip): Note => {
      // An item missing from the map is titled by its id and has no description. The description
      // serves as the text where a slip has no words, as with one read unprompted.
      const { name = slip.id, description } = items.get(slip.id) ?? {};
      return { key: slip.id, title: name, words: slip.words, description, ...saysOf(slip) };
    }),
  ];
}
