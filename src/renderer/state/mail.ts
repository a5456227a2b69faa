// The messages between agents that the window has heard of, and the envelopes that fly for them in the office.
import { create } from "zustand";
import type { MailMessage } from "../../shared/agents";

const KEPT = 30;

/** `messages`: newest first, one a message. `flown`: the messages whose envelope flew already. */
export const useMail = create<{ messages: MailMessage[]; flown: ReadonlySet<string> }>(() => ({
  messages: [],
  flown: new Set(),
}));

/** From one figure to another, or with null to the door. A subagent's figure is its agent's id, "/" and its own. */
type Fly = (from: string, to: string | null) => void;

const offices = new Set<Fly>();

export function onFlight(fly: Fly): () => void {
  offices.add(fly);
  return () => void offices.delete(fly);
}

export const fly: Fly = (from, to) => {
  for (const office of offices) office(from, to);
};

export function holdMail(message: MailMessage): void {
  const { id, fromId, toId, status } = message;
  const { messages, flown } = useMail.getState();
  const flies = status !== "dropped" && !flown.has(id);
  useMail.setState({
    messages: [message, ...messages.filter((one) => one.id !== id)].slice(0, KEPT),
    flown: flies ? new Set(flown).add(id) : flown,
  });
  if (flies) fly(fromId, toId);
}

export function stopMail(): void {
  useMail.setState({ messages: [], flown: new Set() });
}
