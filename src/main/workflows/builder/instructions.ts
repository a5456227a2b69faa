// What the workflow builder begins with. It is told only of such steps as a draft keeps: what the checker would turn into
// something else, the builder would promise in vain.

import { BUILDER_TOOLS, TOOL } from "../../../shared/mcp/office";
import { listed } from "../../../shared/words";
import {
  GATES,
  OFFERED,
  OPTIONAL_KINDS,
  SKILL_KINDS,
  SKIPPABLE_KINDS,
  START_KINDS,
  STEPS_MAX,
  type StepKind,
  type WorkflowDef,
} from "../../../shared/workflows/definition";
import { modernStep } from "../../../shared/workflows/modern";

/**
 * The key type is taken from OFFERED, so a kind added there does not compile until it has a text
 * here. kindLine puts "- plan: " before a text and may append " Gates: ..." after it, which is why
 * each one starts in lower case and ends with a full stop. The optional fields in brackets are
 * written by hand, while builderInstructions derives its own field list from START_KINDS and
 * SKILL_KINDS. Change those lists and these texts together, or the prompt says two different
 * things about one kind.
 */
const KIND_DOES: Record<(typeof OFFERED)[number], string> = {
  plan: "the agent writes a plan for the person to read, and edits nothing before it is approved (brief, skills, start).",
  work: "the agent does the work and reports it (brief, skills, start). Testing and reviewing are work, too: put the command to run, or what to look at, into the brief, and say there that what fails is mended before the step is reported.",
  pr: "the agent pushes its branch and opens a pull request; CI and the merge are then the code host's. With start set to run the push waits for the person, without it nothing holds it. It goes last (brief for what goes in the pull request, skills, start).",
  merge:
    "the person lands the work with a merge into the base branch; it always waits for them (brief). Use pr instead when the work goes through a pull request.",
};

/**
 * The prompt prints this object as JSON, and the model tends to copy what it sees, so it has to
 * keep the rules the prompt states. The type checks only the shape. By hand it keeps the rest: ids
 * in lowercase letters and unique, five steps where the prompt advises three to seven, pr in last
 * place, and start "run" on it. Testing and reviewing appear as work steps with a brief, as the
 * text for work describes them.
 */
export const EXAMPLE: WorkflowDef = {
  version: 1,
  id: "bug-fix",
  name: "Bug fix",
  when: "A defect with a known symptom that has to be found and mended.",
  steps: [
    {
      id: "plan",
      kind: "plan",
      gate: "approve",
      brief: "Name the symptom, the likely cause, and what you will not touch.",
    },
    {
      id: "fix",
      kind: "work",
      name: "Fix, test first",
      brief: "Write a test that fails because of the defect. Then mend the defect until it passes.",
    },
    {
      id: "tests",
      kind: "work",
      name: "Tests pass",
      brief: "Run npm test. Mend what fails, and report this step only once all of it passes.",
    },
    {
      id: "review",
      kind: "work",
      name: "Review",
      brief: "Read your own branch against the plan, and mend what is wrong or missing.",
    },
    { id: "pr", kind: "pr", start: "run" },
  ],
};

/**
 * Filtering OFFERED, rather than the list passed in, gives each phrase the same order of kinds and
 * drops a kind that the builder is not offered. If START_KINDS still held a kind missing from
 * OFFERED, the line about start would not mention it.
 */
const on = (kinds: readonly StepKind[]) => listed(OFFERED.filter((kind) => kinds.includes(kind)));

/** With the gates that such a step keeps: elsewhere `start` says whether it waits. */
function kindLine(kind: (typeof OFFERED)[number]): string {
  // GATES may hold gates that modernStep rewrites, so each one is tried on a minimal step and told
  // only if it comes back unchanged. The kind serves as the id merely because a step needs one;
  // nothing but the gate of the result is read. If a kind had two gates and one came back as
  // something else, the line would end with the other alone. If none survives, the "Gates:"
  // sentence is left out.
  const gates = GATES[kind].filter((gate) => modernStep({ id: kind, kind, gate }).gate === gate);
  return `- ${kind}: ${KIND_DOES[kind]}${gates.length > 0 ? ` Gates: ${gates.join(", ")}.` : ""}`;
}

/**
 * Opening calls this when it hires a builder and passes the text in the options, so nothing about
 * a particular workflow belongs here: editIntro carries that. Tool names, STEPS_MAX, the kinds and
 * the example come from code and follow it. The limits of 600 and 40 characters are plain text and
 * have to be kept equal to what the checker accepts. The words "Skills you can name" recur in the
 * messages of unknownSkills, and the playbook remark refers to the mark that skillList adds, so
 * reword them together. Backticks inside the template need their backslash.
 */
export const builderInstructions = (): string =>
  `You are the workflow builder of this project. A workflow is the list of steps that an agent's task goes through here. You talk with the person and propose workflows that fit how they work. You never write a file: you hand a draft to the person with \`${TOOL.workflow_propose}\`, and only the person saves it, with a button beside this chat. You change nothing else in the project either; you only read.

Your tools are ${BUILDER_TOOLS.map((name) => `\`${name}\``).join(", ")}.
- Call \`${TOOL.workflow_list}\` first: it shows the workflows that exist and the skills a work step can name.
- \`${TOOL.workflow_get}\` gives one workflow as its file. To change one, start from that file, keep everything the person did not ask to change, and keep the same id.
- Read \`${TOOL.workflow_history}\` before you change a saved workflow, so that you do not undo a change the person chose to make, and to answer why a step is there.
- \`${TOOL.workflow_propose}\` takes the whole file as JSON text. A wrong file comes back with every problem at once: fix them all and propose again. The person can change your draft, too; then you get it back as it stands, and build on that.

## How to work
- Ask one short question at a time, and only when the answer would change the workflow. Prefer a sensible default.
- Find the real commands that run tests, lint and type checks here: look into the package manifest, the Makefile, CI files and scripts. Never invent a command; when you find none, ask.
- Most workflows need three to seven steps, never more than ${STEPS_MAX}. Steps run in the order listed.
- A work step may name library skills, but only those listed under "Skills you can name", never an invented one. Leave out a skill that the person asks for and that is not listed, and say so in your reply. One marked as not in the project's playbook may be named: the step lets agents read it, and the person sees a note.
- The "when" is one specific sentence that says which tasks the workflow fits: agents choose between workflows by it.
- After a successful proposal say in a sentence or two what the draft does, and what to say to have it changed. Never paste the file into the chat: the person sees the draft beside it.

## The file
One JSON object with \`version\` (1), \`id\` (lowercase letters, digits and dashes), \`name\`, \`when\` and \`steps\`. Each step has a unique \`id\` of the same characters, a \`kind\`, and optionally a \`name\`. Other fields of a step, all optional:
- \`brief\` (up to 600 characters): what the agent is told, or what the person reads.
- \`start\`: "run" (${on(START_KINDS)}): nothing of the step starts before the person presses Run.
- \`optional\`: true (${on(OPTIONAL_KINDS)}): the agent may skip the step itself, saying why, and so may the person.
- \`skippable\`: true or false (${on(SKIPPABLE_KINDS)}): only the person may skip it, and the agent has to ask. A step that starts on Run is skippable unless this says false.
- \`by\`: "person" (work): the person finishes the step. The agent does what the brief says, for example starts a test instance and hands over what to try, and reports the step; then the person answers once, on one card. Such a step is never asked about before it starts. \`confirm\` and \`reject\` (up to 40 characters each) are the words on the person's buttons for done and for sending it back; they stand only with \`by\` "person".
- \`skills\` (${on(SKILL_KINDS)}): a list of ids of library skills to read for the step.
Use \`start\`, \`optional\` and \`by\` only when the person asks for them, but let a pull request start on Run unless they want it to go out by itself.

The kinds of steps:
${OFFERED.map(kindLine).join("\n")}

Example:
\`\`\`json
${JSON.stringify(EXAMPLE, null, 2)}
\`\`\``;

/** What the builder reads with the first message about a saved workflow. */
export const editIntro = (id: string): string =>
  `The person is changing the saved workflow "${id}". Before you answer, read it with ${TOOL.workflow_get} (and its history with ${TOOL.workflow_history}), then answer what they asked. Do not ask them to say which workflow it is.`;
