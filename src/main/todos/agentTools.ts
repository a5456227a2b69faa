// The office's tools with which an agent uses its project's todo board.

import { z } from "zod";
import { TOOL } from "../../shared/mcp/office";
import { Refusal } from "../../shared/refusal";
import { addedLine, bareNumber, todoLine } from "../../shared/todos/line";
import { INBOX } from "../../shared/todos/lists";
import { atHand, given, type OfficeTools, text } from "../office/tool";
import type { AgentsTodos } from "./agents";
import { hitLines, todoFull } from "./taskText";

const id = z.string().min(1).max(20).overwrite(bareNumber).describe(`The todo number from ${TOOL.todo_list}`);
const labels = z.array(z.string().max(30)).max(6);
const parent = z.string().max(20).overwrite(bareNumber);
const KINDS = ["feature", "bug", "research", "design", "chore", "test", "release"];
const SEARCH_LIMIT = 8;

export const todoTools = (todos: AgentsTodos): OfficeTools<"todos"> => ({
  todo_list: atHand({
    asks: false,
    description:
      "List this project's todo board: open tasks by default, each with its number, list, who made it and when it last changed. Tasks the person added by hand are here too.",
    input: z.object({
      list: text(60, "Only this list").optional(),
      status: z
        .enum(["open", "doing", "blocked", "done"])
        .optional()
        .describe("Only this status (done tasks are left out otherwise)"),
      mine: z.boolean().optional().describe("Only the tasks you claimed"),
    }),
    readOnly: true,
    // The list filter is compared exactly with a task's list, without the looser matching that
    // adding or moving a task gets.
    async run(callerId, filter) {
      const found = await todos.listForAgent(callerId, filter);
      if (found.length === 0) return filter.status === "done" ? "No done todos." : "No open todos.";
      // These are the lists of the whole board, not just of the tasks found, so an agent that
      // filtered still sees which lists it could use. With no lists the heading line is left out.
      const lists = await todos.listsOf(callerId);
      return [...(lists.length > 0 ? [`Lists: ${lists.join(", ")}`] : []), ...found.map(todoLine)].join("\n");
    },
  }),
  todo_search: atHand({
    asks: false,
    description: `Search this project's todos, finished ones too, by a few words: titles, notes, how a task was done, the files and commits, and the messages it came from. Use it before doing something that may have been done before; then read a hit with ${TOOL.todo_get}, or ask whoever did it.`,
    input: z.object({
      query: given(200, "A few words"),
      status: z
        .enum(["open", "doing", "blocked", "done", "any"])
        .optional()
        .describe("Only this status; any by default"),
      limit: z.int().min(1).max(20).optional(),
    }),
    readOnly: true,
    async run(callerId, { query, status = "any", limit = SEARCH_LIMIT }) {
      const hits = await todos.searchForAgent(callerId, query, { status, limit });
      return hits.length > 0 ? hits.map(hitLines).join("\n") : `No todos match “${query}”.`;
    },
  }),
  todo_get: atHand({
    asks: false,
    description: "One todo in full: notes, history, and the chat messages it was made and finished in.",
    input: z.object({ id }),
    readOnly: true,
    run: async (callerId, { id }) => todoFull(await todos.getForAgent(callerId, id)),
  }),
  todo_add: atHand({
    asks: false,
    description:
      "Add a task to this project's todo board. Use needs_you for a step only the person can do (a key to paste, a login, an install). The task remembers the message you said it in.",
    input: z.object({
      title: given(200, "What needs doing, in a line"),
      list: text(
        60,
        "The list for the part of the project it belongs to (Library, Chat, Settings…: a feature of the project, never the app itself): an existing list that means it is used, a new one is made only when none fits. Leave it out to put the task in the Inbox.",
      ).optional(),
      notes: text(4_000, "Steps or detail").optional(),
      needs_you: z.boolean().optional().describe("Only the person can do this"),
      parent: parent
        .optional()
        .describe("The number of a larger task this is a part of; it is shown under it and takes its list"),
      labels: labels
        .optional()
        .describe(
          "Required: the kind of work (feature, bug, research, design, chore, test or release), and any other label that fits. Use one the board has when one fits; a label it does not have is made.",
        ),
    }),
    // The callId lets the board find the message that the agent said along with this call, for the
    // link kept with the task.
    async run(callerId, { needs_you: needsYou, ...asked }, _left, callId) {
      // Checked before anything is written, so a refused call leaves no task behind and uses up no
      // number. Doing it here and not in the schema lets the refusal name the labels that the
      // board already has.
      if (!asked.labels?.length) throw new Refusal(labelsWanted(await todos.labelsOf(callerId)));
      // This has to come before the task is added, or the new task would be among the open ones
      // that it is compared with. A task that is given a parent already has its place, so nothing
      // is looked up for it.
      const alike = asked.parent ? [] : await todos.similarOpen(callerId, asked.title);
      // The list is read from the stored task because it can differ from the one asked for: "the
      // chats" ends up in an existing "Chat", and no list at all becomes the Inbox.
      const { id, list } = await todos.addByAgent(callerId, { ...asked, needsYou }, callId);
      const added =
        list === INBOX
          ? `${addedLine(id)} to Inbox. Name it and sort it into a list by area with ${TOOL.todo_update} (title, list).`
          : `${addedLine(id)} to ${list}.`;
      if (alike.length === 0) return added;
      // Titles are cut at 70 characters to keep the hint short, as a title given here may have up
      // to 200.
      const named = alike.map((todo) => `todo#${todo.id} "${todo.title.slice(0, 70)}"`).join("; ");
      return (
        `${added} Open tasks that look alike: ${named}. If this is part of one, put it under it with ${TOOL.todo_update} ` +
        "(parent) instead of leaving it a task of its own."
      );
    },
  }),
  todo_claim: atHand({
    asks: false,
    description: "Say you are doing this task now, so no other agent takes it.",
    input: z.object({ id }),
    // Rejects when another agent that still exists holds the task. A claim left by an agent that
    // is gone for good is dropped first, within the same board change.
    async run(callerId, { id }) {
      const { title } = await todos.claimByAgent(callerId, id);
      return `You are on todo#${id}: ${title}.`;
    },
  }),
  todo_done: atHand({
    asks: false,
    description:
      "Mark a task done once its change is pushed (when the person told you to push, tested or not) or tested, by you or by them; not when the code is merely written. Say what you did in a line, and how in a few (the approach, where the knowledge is), so someone who has to do it again can find out. It records you, the message you are saying this in, and the commits you made.",
    input: z.object({
      id,
      note: text(500, "What was done, in a line").optional(),
      how: text(1_500, "How: the approach, the steps, anything a later reader needs").optional(),
      files: z.array(z.string().max(300)).max(30).optional().describe("The main files you changed or read"),
      title: given(
        200,
        "A line that says what was done, if the task still has the person's words for a title",
      ).optional(),
      list: text(60, "The list for its area, if it is still in the Inbox").optional(),
      parent: parent
        .optional()
        .describe(
          "The number of the larger task this was a part of (a push, a pull request or a fix to the review of a task on the board belongs under that task)",
        ),
    }),
    // The extra fields part ways further down: title, list and parent are patched onto the task
    // before it is finished, while how and files are stored with its end. That lets one call sort
    // a task out of the Inbox and close it.
    async run(callerId, { id, note = "", ...extra }, _left, callId) {
      await todos.doneByAgent(callerId, id, note, extra, callId);
      return `Marked todo#${id} done.`;
    },
  }),
  todo_update: atHand({
    asks: false,
    description:
      "Change a task: its title, notes, whether it needs the person, or its status (open, doing, blocked: say why).",
    input: z.object({
      id,
      title: given(200, "A line that says what is being done (your words, not the person's)").optional(),
      list: text(
        60,
        "Move it to the list for its area (Library, Chat…); an existing list that means it is used",
      ).optional(),
      notes: z.string().max(4_000).optional(),
      needs_you: z.boolean().optional(),
      status: z.enum(["open", "doing", "blocked"]).optional(),
      blocked_why: text(500, "Why it is blocked").optional(),
      parent: parent
        .optional()
        .describe("The number of a larger task to put this under, or an empty string to take it out"),
      labels: labels.optional().describe("Replaces its labels; a label the board does not have is made"),
    }),
    async run(callerId, { id, needs_you: needsYou, blocked_why: blockedWhy, ...patch }) {
      await todos.updateByAgent(callerId, id, { ...patch, needsYou, blockedWhy });
      return `Updated todo#${id}.`;
    },
  }),
});

const labelsWanted = (known: readonly string[]): string =>
  [
    `A task needs a label for the kind of work: ${KINDS.join(", ")}.`,
    known.length > 0 && `The board has: ${known.join(", ")}.`,
    `A label the board does not have is made. Call ${TOOL.todo_add} again with labels.`,
  ]
    .filter(Boolean)
    .join(" ");
