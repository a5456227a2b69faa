// The messages between agents that the window has heard of.
import { create } from "zustand";
import type { MailMessage } from "../../../shared/agents";

const KEPT = 30;

/** Newest first, one a message. */
export const useMail = create<{ messages: MailMessage[] }>(() => ({ messages: [] }));

export function holdMail(message: MailMessage): void {
  useMail.setState(({ messages }) => ({
    messages: [message, ...messages.filter((one) => one.id !== message.id)].slice(0, KEPT),
  }));
}

export function stopMail(): void {
  useMail.setState({ messages: [] });
}
