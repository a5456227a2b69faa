// Reads back what the office types into an agent when the person decides something of its task, so that the chat can
// show it as what it is. `texts.ts` makes these sentences: both change together.
import { OFFICE_MARK } from "../mail";
import { withoutSigns } from "../pasted";
import { listed } from "../words";
import { FOLLOWED } from "./texts";
import { REMOTE_HINT } from "./typedReply";

export interface OfficeNoteCard {
  /** ok: approved or passed; back: sent back or kept; skip: skipped or put off; go: begun; no: refused or ended. */
  tone: "ok" | "back" | "skip" | "go" | "no";
  icon: "tick" | "run" | "skip" | "cross" | "push" | "back";
  title: string;
  sub?: string;
  /** All that was typed. */
  told: string;
  /** The step that follows one which the person marked done, and whether it waits for their Run. */
  next?: string;
  nextWaits?: true;
  /** What the person wrote with their answer. */
  note?: string;
}

type Said = Omit<OfficeNoteCard, "told" | "sub"> & { sub?: string | undefined };
/** `rest` is what follows the words that were matched; the groups come in their order. */
type Form = [words: RegExp, card: (rest: string, ...groups: string[]) => Said];

const NAME = '"([^"\\n]+)"';
const TITLE = '"(.+?)"';
const form = (words: string, card: Form[1]): Form => [new RegExp(`^${words}`), card];
const GO = String.raw`(?: Go ahead[^.\n]*\.| ${NAME} starts when [^.\n]+\.)(?:\s+Their note:)?`;
const COMMIT = String.raw`(\S+) \(([0-9a-f]{7})\)`;

const ICONS = { ok: "tick", back: "back", skip: "skip", go: "run", no: "cross" } as const;
const card = (tone: Said["tone"], title: string, sub?: string): Said => ({ tone, icon: ICONS[tone], title, sub });
/** Of a push or a merge that was held. */
const held = (...about: Parameters<typeof card>): Said => ({ ...card(...about), icon: "push" });
const skipped = (what = "") => card("skip", `Skipped ${what}`);

/** Typed as if the person had written them. */
const GO_AHEAD: Form[] = [
  form(String.raw`The person approved the push of ${COMMIT}\.`, (_, branch, head) =>
    held("ok", "Push approved", `${branch} at ${head}`),
  ),
  form(String.raw`The person approved the push of (?:\S+|your work), but no commit of yours is there`, () =>
    held("back", "Push approved", "nothing is committed yet"),
  ),
  form(String.raw`The audit of ${COMMIT} has passed\.`, (_, branch, head) =>
    held("ok", "Audit passed", `${branch} at ${head}`),
  ),
];

const FORMS: Form[] = [
  form(String.raw`Your plan was approved\.${GO}`, (rest) => card("ok", "Plan approved", rest)),
  form(String.raw`The person asked for changes to your plan\.`, (rest) =>
    // The last time: their note may hold the same words.
    card("back", "Plan sent back", rest.slice(0, rest.lastIndexOf("\nRevise .quillmoor/plan.md"))),
  ),
  form(String.raw`The person lifted the hold on your edits without approving the plan\.${GO}`, (rest) =>
    card("skip", "Hold lifted", rest),
  ),
  form(String.raw`The person pressed Run: start your step ${NAME} now\.`, (_, name) => card("go", "Run", name)),
  form(`The person marked your step ${NAME} done themselves: do not report it\\.`, (rest, name = "") => {
    const [words, next] = new RegExp(`^ Next step: ${NAME}`).exec(rest) ?? [""];
    const waits = rest.slice(words.length).includes("it starts when the person presses Run");
    return { ...card("ok", name, "marked done by you"), ...(next && { next, ...(waits && { nextWaits: true }) }) };
  }),
  form(`Your step ${NAME} was skipped by the person`, (_, name) => skipped(name)),
  form('Your steps ((?:"[^"\\n]+"(?:, | and )?)+) were skipped by the person', (_, names = "") =>
    skipped(listed([...names.matchAll(/"([^"]+)"/g)].map(([, name = ""]) => name))),
  ),
  form(`The person skipped your step ${NAME} and wants the task to go on`, (_, name) => skipped(name)),
  form(`The person will ask for ${NAME} again later`, (_, name) => card("skip", "Ask again later", name)),
  form(`The person dropped your task ${TITLE}: no workflow was needed`, (_, title) =>
    card("no", "Dropped this run", title),
  ),
  form(FOLLOWED, () => card("go", "On your phone", "what waits can be answered there")),
  form("The person allowed the (push|merge) although it was held", (_, what) =>
    held("ok", "Hold lifted", `${what} again`),
  ),
  form("The person said not yet: do not (push|merge)", (_, what) => card("skip", "Not yet", `the ${what} stays held`)),
  form(`The person refused your step ${NAME}`, (_, name) => card("no", `Refused ${name}`)),
  form(
    String.raw`Your step ${NAME} was approved\.(?: "[^"\n]+" starts when [^.\n]+\.)?(?:\s+They said:)?`,
    (rest, name) => card("ok", `${name} approved`, rest),
  ),
  form(`Your step ${NAME} was sent back`, (rest, name) => {
    const said = rest
      .replace(/^:?\.?\s*/, "")
      .replace(/(?:^|\.?\s)(?:Make the change|Do not push|If that means)[\s\S]*$/, "");
    return card("back", `${name} sent back`, said);
  }),
  form(String.raw`The person approved skipping ([\s\S]+?)(?:: ([\s\S]+?))?\. They are done with\.`, (_, names, why) =>
    card("skip", `Skipped ${names}`, why),
  ),
  form(`The person ended your task ${TITLE}:`, (_, title) => card("no", "Ended this run", title)),
  form("The person wants (.+?) kept, so they stay", (_, names) => card("back", `Kept ${names}`)),
  form(`The person asks for your step ${NAME} again`, (_, name) => card("go", "Asked again", name)),
  // Of no workflow, but no word of the person's either.
  form(String.raw`Your message to ([^:\n]+) was not read:`, (_, name) => card("no", "Message not read", `to ${name}`)),
  form("Your program was started again,", () => card("no", "Not woken", "its program was started again")),
  form(`The person skipped the check ${NAME}`, (_, name) => skipped(name)),
  // No longer typed; older conversations hold it.
  form(`The person did not approve your step ${NAME} yet`, (_, name) => card("skip", `Not now: ${name}`)),
];

function read(forms: readonly Form[], text: string): Said | undefined {
  for (const [words, card] of forms) {
    const found = words.exec(text);
    if (found) return card(text.slice(found[0].length), ...found.slice(1));
  }
  return undefined;
}

function parse(text: string): OfficeNoteCard | undefined {
  // What a phone's user is told besides is no word of the person's.
  const [words = ""] = text.split(REMOTE_HINT, 1);
  const said =
    read(GO_AHEAD, words) ?? (words.startsWith(OFFICE_MARK) ? read(FORMS, words.slice(OFFICE_MARK.length)) : undefined);
  if (!said) return undefined;
  const { sub, ...card } = said;
  const about = sub?.trim();
  return { ...card, told: text, ...(about && { sub: about }) };
}

/** What a message in an agent's conversation tells of the person's decision; undefined for any other message. */
export function parseWorkflowMessage(text: string): OfficeNoteCard | undefined {
  const card = parse(text);
  const [, said] = /\sThey said: ([\s\S]*)$/.exec(text.split(REMOTE_HINT, 1)[0]!) ?? [];
  const note = card && said?.trim();
  return note ? { ...card, sub: card.sub ?? note, note } : card;
}

/** The office typed it, in its own name or the person's: it is no message of theirs. */
export const isOffices = (text: string): boolean =>
  text.startsWith(OFFICE_MARK) || read(GO_AHEAD, withoutSigns(text)) !== undefined;
