import { createContext } from "react";
import type { Question } from "./Modal";

/** Asks a yes/no question over the window. */
export type Ask = (question: Question) => Promise<boolean>;

export const AskContext = createContext<Ask>(async () => false);
