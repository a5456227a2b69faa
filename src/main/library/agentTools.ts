// The office's tools with which an agent reads the library: what its project's playbook chose, and nothing else.

import { readFile, stat } from "node:fs/promises";
import { join } from "node:path";
import { z } from "zod";
import type { AgentRecord } from "../../shared/agents";
import type { LibraryText } from "../../shared/library/items";
import { TOOL } from "../../shared/mcp/office";
import { Refusal } from "../../shared/refusal";
import { atHand, given, type OfficeTools, text } from "../office/tool";
import type { LibraryEntry } from "./agentIndex";
import { itemFile } from "./itemFile";
import type { LibraryService } from "./service";
import { listFiles } from "./skillFiles";
import type { Library } from "./store";

/**
 * In bytes, compared with the size on disk; a file of exactly this size is still read.
 */
const LONGEST_FILE = 102_400;
/**
 * In characters; library_skip cuts a longer reason to this before recording it.
 */
const LONGEST_REASON = 200;

interface LibraryToolsDeps extends Pick<LibraryService, "indexFor" | "record"> {
  library: Pick<Library, "get">;
  byId(agentId: string): AgentRecord | undefined;
}

export function libraryTools({ library, byId, indexFor, record }: LibraryToolsDeps): OfficeTools<"library"> {
  function caller(id: string): AgentRecord {
    const agent = byId(id);
    if (!agent) throw new Refusal("Unknown agent.");
    return agent;
  }

  // The gate for both reading and skipping: the id must be in the index of this very agent before
  // the library is asked for it. An id that is not listed and one that is listed but not found in
  // the library get the same refusal, which points back to the index.
  async function chosen(agent: AgentRecord, id: string): Promise<LibraryText> {
    const isListed = (await indexFor(agent)).some((entry) => entry.id === id);
    const item = isListed ? await library.get(id) : undefined;
    if (item) return item;
    throw new Refusal(
      `${id} is not in this workspace's playbook. Call ${TOOL.library_index} to see what is available.`,
    );
  }

  return {
    library_index: atHand({
      asks: false,
      description: `List the skills, instructions and prompts this workspace has chosen for you, with what each is for and what it costs to read. Call it at the start of a task, then read what applies with ${TOOL.library_get}.`,
      input: z.object({}),
      readOnly: true,
      run: async (callerId) =>
        (await indexFor(caller(callerId))).map(lineOf).join("\n") || "This workspace has chosen no library items.",
    }),
    library_get: atHand({
      asks: false,
      description:
        "Read one library item by its id (a skill's instructions, an instruction or a prompt). For a skill with extra files, pass file to read one of them.",
      input: z.object({
        id: given(80, `The id from ${TOOL.library_index}`),
        file: text(200, "A file of the skill, relative to it").optional(),
      }),
      readOnly: true,
      async run(callerId, { id, file }) {
        const agent = caller(callerId);
        const item = await chosen(agent, id);
        const words = file === undefined ? await wholeItem(item) : await fileText(item, file);
        // This comes after the read, so one that is refused, as for a file that is too large, does
        // not count as fetched.
        record(agent, id, "fetched");
        return words;
      },
    }),
    library_search: atHand({
      asks: false,
      description: "Search the library items this workspace has chosen for you by a few words.",
      input: z.object({ query: given(200, "A few words") }),
      readOnly: true,
      async run(callerId, { query }) {
        // Splitting " Tax form" gives an empty first piece, which filter(Boolean) drops; what is
        // left is "tax" and "form".
        const words = query.toLowerCase().split(/\s+/).filter(Boolean);
        const found = (await indexFor(caller(callerId))).filter(({ id, name, description, when }) => {
          const all = `${id} ${name} ${description} ${when}`.toLowerCase();
          // Each word must occur somewhere, in no particular order and also inside longer words:
          // "form" finds "platform".
          return words.every((word) => all.includes(word));
        });
        return found.map(lineOf).join("\n") || "Nothing matches.";
      },
    }),
    library_skip: atHand({
      asks: false,
      description:
        "Say that a library item you were pointed at does not apply to this task, and why. Call it when you decide not to read an item a reminder named; do not call it for items nobody pointed at.",
      input: z.object({
        id: given(80, "The id of the item"),
        reason: given(500, "Why it does not apply, in a few words"),
      }),
      async run(callerId, { id, reason }) {
        const agent = caller(callerId);
        await chosen(agent, id);
        // Trimmed before it is cut, so leading blanks take up none of the room, and a reason of
        // blanks alone ends up empty and is refused.
        const why = reason.trim().slice(0, LONGEST_REASON);
        if (!why) throw new Refusal("Say in a few words why it does not apply: a reason is needed.");
        record(agent, id, "skipped", why);
        return `Noted: ${id} does not apply.`;
      },
    }),
  };
}

/**
 * Serves both the index and the search. An on-demand skill "tax" of 300 tokens with the `when`
 * "for invoices" gives "- tax (skill, about 300 tokens to read, use for invoices): " and its
 * description. With mode "always" the `when` is not shown.
 */
function lineOf({ id, kind, tokens, mode, when, description }: LibraryEntry): string {
  const use = mode === "always" ? ", always follow" : when && `, use ${when}`;
  return `- ${id} (${kind}, about ${tokens} tokens to read${use}): ${description}`;
}

/**
 * Only a skill has its folder listed. Without files the whole section is left out, together with
 * the blank line before it.
 */
async function wholeItem({ name, body, kind, dir }: LibraryText): Promise<string> {
  const files = kind === "skill" ? await listFiles(dir) : [];
  const paths = files.length > 0 && [
    `Files of this skill (read or run them by these absolute paths, or ask for one with ${TOOL.library_get}(id, file)):`,
    ...files.map((file) => `- ${join(dir, file)}`),
  ];
  return [`# ${name}`, body, ...(paths ? [paths.join("\n")] : [])].join("\n\n");
}

async function fileText(item: LibraryText, file: string): Promise<string> {
  const path = await itemFile(item, file);
  // The size is asked for before reading, so a file over the limit is not loaded; the refusal
  // gives the path for the agent to open it by.
  if ((await stat(path)).size > LONGEST_FILE) {
    throw new Refusal(`${file} is too large to read here; open it by its path: ${path}`);
  }
  // A failure to read, such as that of a folder, becomes a sentence for the agent instead of a raw
  // file system error.
  return readFile(path, "utf8").catch(() => {
    throw new Refusal(`${file} is not a file of ${item.id}.`);
  });
}
