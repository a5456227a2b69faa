// Letters: what an agent is told other than from the person's message box, such as mail of agents and notes of the
// office. Each waits until the agent is free and is typed alone, so that it gets a turn of its own.

import { randomUUID } from "node:crypto";
import type { KeptLetter, MailMessage, TaskEnd } from "../../../shared/agents";
import { hasFinished, isColleague } from "../../../shared/crew";
import { type BroadcastRow, formatBroadcast, formatDelivery, OFFICE_MARK, unreadMail } from "../../../shared/mail";
import { TOOL } from "../../../shared/mcp/office";
import { withoutSigns, written } from "../../../shared/pasted";
import { Refusal } from "../../../shared/refusal";
import { typeable } from "../../../shared/typed";
import { unspaced } from "../../../shared/words";
import type { Delivery } from "./typing";

const PAIR_LIMIT = 6;
const PAIR_WINDOW_MS = 600_000;

export interface Addressee {
  id: string;
  name: string;
  online: boolean;
  repoPath: string;
  /** The agent builds workflows for the person alone: no list of agents has it. */
  builder?: true;
  taskEnd?: TaskEnd;
}

interface MailboxDeps {
  agents(): readonly Addressee[];
  /** Types a text into the agent's program, after a moment and never while a menu shows, unless it is over by then. */
  deliver(agentId: string, text: string, isOver: () => boolean): Promise<Delivery>;
  notify(message: MailMessage): void;
  calledOff(run: string): boolean;
  /** The letters that waited for the agent when the app ended: the agent may wait for one of them. */
  keptLetters(agentId: string): readonly KeptLetter[];
  /** Keeps the letters that wait for the agent now, until they are typed. */
  keepLetters(agentId: string, letters: readonly KeptLetter[]): void;
  /** Puts signs around the words that the person typed. */
  markTyped(text: string): string;
  now?(): number;
}

export type Mailbox = ReturnType<typeof createMailbox>;

interface Letter extends Omit<KeptLetter, "from" | "text"> {
  kind: KeptLetter["from"];
  /** Made when the letter is typed: its sender may have another name by then. */
  text(): string;
  isStillTrue?(): boolean;
  /** The program has reported the letter as a prompt, maybe before the keyboard knows that it was typed. */
  isReported?: boolean;
}

interface Box {
  state: "starting" | "idle" | "busy";
  /** The person's letters go first, then the office's, then mail. */
  waiting: Record<Letter["kind"], Letter[]>;
  /** The letter that waits for the keyboard: no other may overtake it. */
  typing?: Letter;
}

/** An agent's words never pass for the person's. */
const mailed = (text: string): string => typeable(withoutSigns(text));

export function createMailbox({
  agents,
  deliver,
  notify,
  calledOff,
  keptLetters,
  keepLetters,
  markTyped,
  now = Date.now,
}: MailboxDeps) {
  const boxes = new Map<string, Box>();
  /** The app ends: its next start brings the agents' programs back, and each finds its letters. */
  let closed = false;
  const history: { pair: string; at: number }[] = [];

  function boxOf(id: string): Box {
    let box = boxes.get(id);
    if (!box) {
      const keptOf = (kind: KeptLetter["from"]) =>
        keptLetters(id).flatMap(({ from, text, ...rest }): Letter[] =>
          from === kind ? [{ kind, text: () => text, ...rest }] : [],
        );
      const waiting = { person: keptOf("person"), office: keptOf("office"), mail: keptOf("mail") };
      box = { state: "starting", waiting };
      boxes.set(id, box);
    }
    return box;
  }

  /** The agent's next program gets it. */
  const isForNext = ({ kind, outlivesProgram }: Letter) => closed || kind !== "mail" || outlivesProgram === true;

  function keepWaiting(id: string): void {
    const { typing, waiting } = boxOf(id);
    const letters = [
      ...(typing && !typing.isReported ? [typing] : []),
      ...waiting.person,
      ...waiting.office,
      ...waiting.mail,
    ];
    keepLetters(
      id,
      // After a start of the app nobody would know whether such a letter is still true.
      letters
        .filter(({ isStillTrue }) => !isStillTrue)
        .map(({ kind, text, ...rest }) => ({ from: kind, text: text(), ...rest })),
    );
  }

  const pairOf = (a: string, b: string) => [a, b].sort().join("|");
  function atLimit(a: string, b: string): boolean {
    while (history[0] && Math.abs(now() - history[0].at) > PAIR_WINDOW_MS) history.shift();
    const pair = pairOf(a, b);
    return history.filter((entry) => entry.pair === pair).length >= PAIR_LIMIT;
  }

  const count = (a: string, b: string) => void history.push({ pair: pairOf(a, b), at: now() });

  const nameOf = (id: string) => agents().find((agent) => agent.id === id)?.name ?? "another agent";

  function setStatus(message: MailMessage, status: MailMessage["status"]): void {
    message.status = status;
    notify({ ...message });
  }

  /** The letter can't be answered any more, and its sender must not wait for an answer. */
  function drop({ message, expectsReply }: Letter): void {
    if (!message) return;
    setStatus(message, "dropped");
    const { fromId, toId } = message;
    // A sender that sleeps by now hears it first of all when it wakes.
    if (!expectsReply || !agents().some(({ id }) => id === fromId)) return;
    // The addressee may be removed in a moment, with its name.
    const note = OFFICE_MARK + unreadMail(nameOf(toId));
    queue(fromId, { kind: "office", text: () => note });
  }

  const isOver = ({ run, isStillTrue }: Letter) => (run !== undefined && calledOff(run)) || isStillTrue?.() === false;

  /** Types one letter; the next follows when the turn that it begins is over. */
  function flush(id: string): void {
    const box = boxOf(id);
    if (box.state !== "idle" || box.typing) return;
    const { person, office, mail } = box.waiting;
    const next = () => person.shift() ?? office.shift() ?? mail.shift();
    let letter = next();
    while (letter && isOver(letter)) letter = next();
    if (!letter) return;
    box.typing = letter;
    box.state = "busy";
    if (letter.message) setStatus(letter.message, "delivered");
    deliver(id, letter.text(), () => isOver(letter))
      .catch((error: unknown): Delivery => {
        console.error("mailbox:", error);
        return "busy";
      })
      .then((how) => settle(id, box, letter, how));
  }

  function settle(id: string, box: Box, letter: Letter, how: Delivery): void {
    box.typing = undefined;
    if (letter.isReported) {
      // A short turn may be over by now.
      flush(id);
      return;
    }
    if (how === "typed" || how === "over") {
      // A turn may have ended while the letter still waited: the next letter must not follow at once.
      if (box.state === "idle") box.state = "busy";
      keepWaiting(id);
      return;
    }
    if (how === "gone" && isForNext(letter)) {
      box.waiting[letter.kind].unshift(letter);
      if (letter.message) setStatus(letter.message, "queued");
      return;
    }
    if (how === "gone") {
      drop(letter);
      keepWaiting(id);
    } else {
      box.waiting[letter.kind].unshift(letter);
      if (letter.message) setStatus(letter.message, "queued");
      // The agent's menu still shows: the next end of a turn, or an idle screen, tries again.
      if (how === "busy" && box.state === "idle") box.state = "busy";
    }
    flush(id);
  }

  /** Adds a letter to the agent's box; true when it is being typed already. */
  function queue(id: string, letter: Letter): boolean {
    const box = boxOf(id);
    // The office repeats some notes after each start: an agent that sleeps through several gets one.
    const words = unspaced(letter.text());
    const before = [...(box.typing ? [box.typing] : []), ...box.waiting[letter.kind]];
    if (letter.kind !== "mail" && before.some(({ text }) => unspaced(text()) === words)) return false;
    box.waiting[letter.kind].push(letter);
    if (letter.message) setStatus(letter.message, "queued");
    keepWaiting(id);
    flush(id);
    return box.typing === letter;
  }

  function post(
    fromId: string,
    to: Addressee,
    text: string,
    typed: () => string,
    { broadcast, ...rest }: Pick<Letter, "expectsReply" | "outlivesProgram"> & { broadcast?: string },
  ): "delivered" | "queued" {
    const message: MailMessage = { id: randomUUID(), fromId, toId: to.id, text, status: "queued", at: now() };
    if (broadcast) message.broadcast = broadcast;
    return queue(to.id, { kind: "mail", text: typed, message, ...rest }) ? "delivered" : "queued";
  }

  function recipient(fromId: string, toName: string): Addressee {
    const wanted = toName.trim().toLowerCase();
    const named = agents().filter((agent) => !hasFinished(agent) && agent.name.toLowerCase() === wanted);
    const project = agents().find(({ id }) => id === fromId)?.repoPath;
    const near = named.filter(({ repoPath }) => repoPath === project);
    const to = near.length === 1 ? near[0]! : named[0];
    if (!to) throw new Refusal(`No agent named ${toName}. Use ${TOOL.list_agents} to see who is in the office.`);
    if (near.length !== 1 && named.length > 1) {
      const where = `There is more than one agent named ${toName} in the office.`;
      throw new Refusal(`${where} Use ${TOOL.list_agents} and ask the user which one is meant.`);
    }
    return to;
  }

  /** The office quotes the person: their typed words are marked there as well. */
  function fromWords(words: string): Letter["text"] {
    const text = markTyped(words);
    return () => text;
  }

  const turnEnded = (id: string) => {
    boxOf(id).state = "idle";
    flush(id);
  };

  return {
    /** `byPerson`: they asked for it themselves, so no limit on what agents say to each other holds it up. */
    send(
      fromId: string,
      toName: string,
      text: string,
      { expectsReply = true, byPerson = false } = {},
    ): "delivered" | "queued" {
      const to = recipient(fromId, toName);
      if (to.id === fromId) throw new Refusal("You cannot send a message to yourself.");
      if (!to.online) {
        throw new Refusal(`${to.name} is not running right now; ask the user to wake it, or try later.`);
      }
      if (!byPerson && atLimit(fromId, to.id)) {
        const limit = `Message limit reached between you and ${to.name} (${PAIR_LIMIT} in 10 minutes).`;
        throw new Refusal(`${limit} Stop and ask the user how to proceed.`);
      }
      if (!byPerson) count(fromId, to.id);
      const typed = () => formatDelivery(nameOf(fromId), mailed(text), expectsReply);
      return post(fromId, to, text, typed, { expectsReply, outlivesProgram: byPerson });
    },

    broadcast(fromId: string, text: string, { expectsReply = true } = {}): { id: string; rows: BroadcastRow[] } {
      const sender = agents().find(({ id }) => id === fromId);
      if (!sender) throw new Refusal("Unknown agent.");
      const others = agents().filter(
        (agent) => agent.id !== fromId && agent.repoPath === sender.repoPath && isColleague(agent),
      );
      if (others.length === 0) throw new Refusal("There is no other agent in this project to tell.");
      const broadcast = randomUUID();
      const unsent = new Map<string, Pick<BroadcastRow, "status" | "reason">>();
      for (const { id, online } of others) {
        if (!online) unsent.set(id, { status: "asleep", reason: "only the person can wake it" });
        else if (atLimit(fromId, id)) {
          unsent.set(id, { status: "limit", reason: `${PAIR_LIMIT} messages in 10 minutes with you` });
        }
      }
      const reached = others.filter(({ id }) => !unsent.has(id));
      const rows = others.map((to): BroadcastRow => {
        const { id, name } = to;
        const why = unsent.get(id);
        if (why) {
          notify({ id: randomUUID(), fromId, toId: id, text, at: now(), broadcast, ...why });
          return { id, name, ...why };
        }
        const also = reached.filter((other) => other !== to).map((other) => other.name);
        const typed = formatBroadcast(sender.name, also, mailed(text), expectsReply);
        count(fromId, id);
        // Its sender is told not to wait for the answers.
        return { id, name, status: post(fromId, to, text, () => typed, { broadcast }) };
      });
      return { id: broadcast, rows };
    },

    fromOffice: (id: string, note: string, run?: string) =>
      void queue(id, { kind: "office", text: fromWords(OFFICE_MARK + written(typeable(note))), run }),
    /** With `isStillTrue` the letter isn't kept: its sender repeats it after a start of the app. */
    fromPerson: (id: string, text: string, isStillTrue?: () => boolean) =>
      void queue(id, { kind: "person", text: fromWords(written(typeable(text))), isStillTrue }),

    /** How much mail from agents isn't typed yet. */
    pending(id: string): number {
      const { waiting, typing } = boxOf(id);
      return waiting.mail.length + (typing?.kind === "mail" ? 1 : 0);
    },
    /** Whatever is typed now would be lost. */
    isStarting: (id: string) => boxOf(id).state === "starting",

    ready: turnEnded,
    turnEnded,
    /** The input box shows. Only the first time after a launch does that mean that the agent is free. */
    started(id: string): void {
      if (boxOf(id).state === "starting") turnEnded(id);
    },
    /** The screen is at rest although no end of the turn was reported. */
    looksIdle(id: string): void {
      if (boxOf(id).state === "busy") turnEnded(id);
    },
    busy(id: string): void {
      boxOf(id).state = "busy";
    },
    /** The agent's program has reported that prompt. */
    promptReported(id: string, prompt: string): void {
      const { typing } = boxOf(id);
      if (!typing || !unspaced(prompt).includes(unspaced(typing.text()))) return;
      typing.isReported = true;
      keepWaiting(id);
    },
    /** The program starts again, and the new one gets the waiting letters. */
    programRestarts(id: string): void {
      boxOf(id).state = "starting";
    },
    /** A new conversation begins: the waiting letters were meant for the old one. */
    conversationRenewed(id: string): void {
      boxes.delete(id);
      keepLetters(id, []);
    },
    /** The program ended for good. Waiting mail is dropped; all other letters wait for the agent's next start. */
    programEnded(id: string): void {
      const box = boxOf(id);
      const { mail } = box.waiting;
      const dropped = mail.filter((letter) => !isForNext(letter));
      box.waiting.mail = mail.filter(isForNext);
      box.state = "starting";
      if (dropped.length === 0) return;
      dropped.forEach(drop);
      keepWaiting(id);
    },
    /** Ahead of the programs' ends. */
    close(): void {
      closed = true;
    },
    /** The agent is about to be removed: it has no next start. */
    agentRemoved(id: string): void {
      const { mail } = boxOf(id).waiting;
      boxes.delete(id);
      mail.forEach(drop);
    },
  };
}
