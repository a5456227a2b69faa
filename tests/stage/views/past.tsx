/*
 * Opens the list of past sessions over the app and shows it filled, empty and failing. Each scene
 * supplies the function that answers the request for the list, and the answer depends on whether
 * the older sessions are asked for as well. Taking up a session is refused in all of them.
 */
import { App } from "../../../src/renderer/shell/App";
import { open } from "../../../src/renderer/state/open";
import type { ListedSession } from "../../../src/shared/chat";
import { reasonOf } from "../../../src/shared/failure";
import { crew } from "../crew";
import type { Scene } from "../stage";

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;
/**
 * Title, age, size in bytes and the agent that has the session open. Leaving out the agent means
 * that it isn't in use, while an empty name means in use by someone without a name.
 */
const SAID: [string, number, number, string?][] = [
  ["The totals are off by a cent when a discount applies. Find out why and mend it.", 4 * MINUTE, 412_000, "ann"],
  ["Review this change: bob's branch qm/bob against main", 50 * MINUTE, 96_000],
  ["Make the search forgive typing errors", 3 * HOUR, 1_840_000],
  ["<b>Überprüfe</b> die Größe der Bilder 🖼 im Katalog", 27 * HOUR, 300],
  [`Please look at ${"a-very-long-name-without-any-place-to-break/".repeat(3)}index.ts`, 30 * HOUR, 52_000_000],
  ["Write a test for gift cards", 75 * HOUR, 230_000],
  ["What does the nightly job do, and who reads its report?", 76 * HOUR, 41_000, ""],
];
/** The older ones come only when all are asked for. */
const OLDER: typeof SAID = [["Which shelf holds the returns?", 900 * HOUR, 12_000]];
/**
 * Ages are subtracted from the present at each request, so "4 minutes ago" stays true however long
 * the page is open. The index is the last digit of the id, which keeps its length for up to ten
 * entries.
 */
const sessions = (_folder?: string, all?: boolean): ListedSession[] =>
  [...SAID, ...(all ? OLDER : [])].map(([title, ago, bytes, agentName], i) => ({
    id: `00000000-0000-4000-8000-00000000000${i}`,
    title,
    updated: Date.now() - ago,
    bytes,
    inUse: agentName !== undefined,
    agentName,
  }));

const scene = (found: typeof sessions): Scene => ({
  answers: {
    ...crew({ count: 1 }),
    "list-history": found,
    "resume-session": () => {
      throw new Error("ann is already running that session.");
    },
  },
  memory: { "qm.officeHidden": "1" },
  view: () => <App />,
  async play() {
    // Gives the app time to start before the list is opened over it.
    await new Promise((resolve) => setTimeout(resolve, 500));
    open("history");
  },
});

/**
 * The return type `never` lets it stand in place of a list, also as one branch of a condition.
 */
const unreadable = (): never => {
  throw new Error(reasonOf({ code: "EACCES", path: "/home/kim/.claude/projects" }));
};

/**
 * The last scene repeats the seven sessions six times, 42 in all. The round's number in front
 * keeps the ids distinct, and each round is 96 hours older. As the oldest of a round is 76 hours
 * behind its start, the whole stays sorted from new to old. Only the first round has sessions in
 * use.
 */
export const scenes: Record<string, Scene> = {
  list: scene(sessions),
  none: scene(() => []),
  unreadable: scene(unreadable),
  // There are more than the newest ones, and those can't be read.
  "older-unreadable": scene((_, all) =>
    all
      ? unreadable()
      : Array.from({ length: 6 }, (_, i) =>
          sessions().map((one) => ({
            ...one,
            ...{ id: `${i}${one.id}`, updated: one.updated - i * 96 * HOUR },
            ...(i > 0 && { inUse: false, agentName: undefined }),
          })),
        ).flat(),
  ),
};
