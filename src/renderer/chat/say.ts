import { createContext } from "react";

/** Sends a message of the person's from within the conversation; fails when the agent didn't get it. Only where they can. */
export const SayContext = createContext<((text: string) => Promise<void>) | undefined>(undefined);
