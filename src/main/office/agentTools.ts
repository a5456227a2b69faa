// The office's own tools: who else is there, mail, subagents, and what the agents of a project know together.
import { z } from "zod";
import { formatBroadcastResult } from "../../shared/mail";
import { type OfficeToolNames, TOOL } from "../../shared/mcp/office";
import { providers } from "../providers/registry";
import type { McpServerOptions, ToolsFor } from "./options";
import { atHand, given, type OfficeTools, text } from "./tool";

/** All that an agent may use now. */
export function officeTools(options: McpServerOptions): ToolsFor {
  // The four families made here are built once and shared by all callers, who are told apart by
  // the id that each run function gets.
  const colleagues = colleagueTools(options);
  const broadcast = broadcastTools(options);
  const subagents = subagentTools(options);
  // For a tool that only reads, a program that plans asks for its permission where the person doesn't see it.
  const subagentsAsking = { ...subagents, spawn_subagent: { ...subagents.spawn_subagent, readOnly: false } };
  // Like colleagues, memory has no option that switches it off, so every caller gets both.
  const memory = memoryTools(options);

  // Which families are offered is decided anew at each call of this function. A family whose
  // option is missing comes out undefined, even though its tools were built above. The run
  // functions of broadcast and subagents rely on that when they assert that their option is there.
  return (callerId) => {
    /** In the order in which agents list them. */
    const families: { [Family in keyof OfficeToolNames]: Partial<OfficeTools<Family>> | undefined } = {
      colleagues,
      broadcast: options.broadcast && broadcast,
      subagents: options.subagents && (options.plansFirst?.(callerId) ? subagentsAsking : subagents),
      memory,
      library: options.library?.(callerId),
      todos: options.todos?.(callerId),
      chatMod: options.chatMod?.(callerId),
      workflows: options.workflows?.(callerId),
      builder: options.builder?.(callerId),
    };
    // Object.assign skips the undefined families and merges the others into one flat object keyed
    // by tool name. The names keep the order of the families above, and if two families shared a
    // name, the later one would win.
    return Object.assign({}, ...Object.values(families));
  };
}

/**
 * listAgents and send are taken out of the options when the tools are built, so a function put
 * into the options later would not be used. The broadcast and subagent tools look theirs up at
 * each call instead.
 */
const colleagueTools = ({ listAgents, send }: McpServerOptions): OfficeTools<"colleagues"> => ({
  list_agents: atHand({
    asks: false,
    description: "List the other coding agents working in this Quillmoor office, with what each is doing right now.",
    input: z.object({}),
    readOnly: true,
    // The answer to a tool call is text, so the list goes out as JSON.
    run: (callerId) => JSON.stringify(listAgents(callerId)),
  }),
  send_message: atHand({
    asks: true,
    description: `Send a message to another agent in the office (by name, see ${TOOL.list_agents}). It arrives as that agent's next prompt: immediately if it is idle, otherwise when its current turn ends. Use it to ask for help, hand off work, or reply to a message you received.`,
    input: z.object({
      to: z.string().describe("Recipient agent name"),
      message: given(4_000, "What you want to say"),
      expects_reply: z
        .boolean()
        .optional()
        .describe(
          "false when this message is itself a reply, so the recipient does not answer back. Defaults to true.",
        ),
    }),
    // The default for expects_reply is set here and not in the schema, where only the description
    // mentions it, so the two must be changed together.
    run(callerId, { to, message, expects_reply = true }) {
      // Every outcome other than "delivered" is told as queued, so a further outcome of send would
      // need its own sentence here. If send throws, neither sentence is returned.
      return send(callerId, to, message, expects_reply) === "delivered"
        ? `Delivered to ${to}; it is working on it now.`
        : `Queued for ${to}; it is busy and will get it when its current turn ends.`;
    },
  }),
});

const broadcastTools = (options: McpServerOptions): OfficeTools<"broadcast"> => ({
  broadcast_message: atHand({
    asks: true,
    description: `Send one message to every other agent in your project at once, instead of calling ${TOOL.send_message} for each. An idle agent gets it now and a busy one when its turn ends; an agent that is asleep is not sent it (only the person can wake it) and is marked in the answer. The answer lists how it went for each agent. Do not wait: each agent replies to you with ${TOOL.send_message} as it finishes, and its reply arrives as your next message.`,
    input: z.object({
      message: given(4_000, "What you want to tell them all"),
      expects_reply: z
        .boolean()
        .optional()
        .describe("false when you only inform and want no answers. Defaults to true."),
    }),
    // As with send_message, the default of true lives here and is repeated in the description
    // only.
    run(callerId, { message, expects_reply = true }) {
      // The id and the results for the single agents are put into words by the shared mail code.
      const { id, results } = options.broadcast!(callerId, message, expects_reply);
      return formatBroadcastResult(id, results);
    },
  }),
});

/**
 * The list of programs to choose from is read while these tools are built, so a provider added
 * later would not be among the accepted values. All three answers are JSON, since the agent needs
 * the id and status from them for its next call.
 */
const subagentTools = (options: McpServerOptions): OfficeTools<"subagents"> => ({
  spawn_subagent: atHand({
    asks: true,
    description: `Start another agent, running on the program you choose, as your subagent. It works on the task and its final message comes back as this call's answer, so you can plan, hand pieces out, then review and merge what comes back. If it takes longer than about 45 seconds the call returns with status working and its id: then call ${TOOL.await_subagents} with that id (as often as needed) instead of starting it again. Several calls in one reply run side by side. Give it a task a colleague could do alone: what to do, which files, how to check it worked. A subagent that writes gets its own branch to work on; one that only reads can share your folder. Set background to carry on meanwhile and collect the answer with ${TOOL.await_subagents}.`,
    input: z.object({
      provider: z.enum(providers().map(({ id }) => id)).describe("Which program runs the subagent"),
      task: given(8_000, "What it should do, and how you will know it is done"),
      worktree: z
        .boolean()
        .optional()
        .describe(
          "Give it a branch and folder of its own (default true). false: it shares your folder, so it should only read.",
        ),
      branch: text(80, "A name for its branch").optional(),
      model: text(80, "A model of that program; its default when left out").optional(),
      background: z.boolean().optional().describe("Return at once with its id instead of waiting for its answer"),
    }),
    readOnly: true,
    // The request is handed on as it came: a worktree, branch, model or background that was left
    // out is still undefined, and the defaults that the descriptions promise are not filled in
    // here. The asking variant made in officeTools copies this tool and changes only readOnly, so
    // a change to this function holds for both.
    run: async (callerId, request, left) => JSON.stringify(await options.subagents!.spawn(callerId, request, left)),
  }),
  await_subagents: atHand({
    asks: false,
    description: `Wait for the next of your subagents that is still working (started in the background, or reported as still working) to finish, and return its report. It holds on for up to about 45 seconds, then answers working with a note: call it again. Pass the ids ${TOOL.spawn_subagent} gave you.`,
    input: z.object({ ids: z.array(z.string()).min(1).max(10).describe("Subagent ids") }),
    readOnly: true,
    // The schema lets through between 1 and 10 ids, so wait never gets an empty list from here. As
    // in spawn_subagent, left is passed on untouched.
    run: async (callerId, { ids }, left) => JSON.stringify(await options.subagents!.wait(callerId, ids, left)),
  }),
  stop_subagent: atHand({
    asks: true,
    description: "Stop one of your subagents.",
    input: z.object({ id: z.string().describe("Subagent id") }),
    // The caller's id goes along with the subagent's, because the tool is for one's own subagents
    // and nothing is compared here.
    run: async (callerId, { id }) => JSON.stringify(await options.subagents!.stop(callerId, id)),
  }),
});

/**
 * Both tools hand over the caller's id and no project, so finding the project that a note belongs
 * to is up to remember and recall.
 */
const memoryTools = ({ remember, recall }: McpServerOptions): OfficeTools<"memory"> => ({
  remember: atHand({
    asks: true,
    description:
      "Save a durable fact about this project for every agent that works on it, now and in later sessions: how to run the tests, a decision and why it was made, a trap you fell into. Keep it short and specific. Do not save secrets or things already in the code.",
    input: z.object({ text: given(2_000, "The note") }),
    // The confirmation is a fixed sentence, reached only when remember returns without throwing.
    run(callerId, { text }) {
      remember(callerId, text);
      return "Remembered for this project.";
    },
  }),
  recall: atHand({
    asks: false,
    description:
      "Look up what agents (and the user) have saved about this project. Call it at the start of a task with a few words about the task. With no query it returns the newest notes.",
    input: z.object({ query: text(200, "A few words to search for").optional() }),
    readOnly: true,
    // A left-out query becomes an empty string, so recall gets a string in both cases. The newest
    // notes that the description promises for this case have to come from recall.
    run(callerId, { query = "" }) {
      const notes = recall(callerId, query).map(({ text, by, at }) => {
        // The first ten characters of the ISO form are the UTC day: a note saved on 2 January 2026
        // at 03:04 UTC shows 2026-01-02.
        const day = new Date(at).toISOString().slice(0, 10);
        return `- ${text} (${by}, ${day})`;
      });
      // No notes join to an empty string, which is falsy, so the agent reads a sentence instead of
      // a blank answer.
      return notes.join("\n") || "Nothing saved about this yet.";
    },
  }),
});
