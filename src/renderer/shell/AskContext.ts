import { createContext } from "react";
import type { Ask } from "./actions";

/** Asks a yes/no question over the window. */
export const AskContext = createContext<Ask>(async () => false);
