import { late } from "../../ui/late";

/** The terminal's code is large: it loads after the window's first screen. */
export const TerminalView = late(() => import("./TerminalView").then((terminal) => terminal.TerminalView));
