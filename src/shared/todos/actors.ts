import type { Actor } from "./board";

/** The person. */
export const YOU: Actor = { kind: "human", name: "you" };
/** What neither the person nor an agent did. */
export const APP: Actor = { kind: "human", name: "app" };
