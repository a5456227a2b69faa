// The page's one `qm`. Every view asks the main process through it; what carries it is connected before the first draw.
import { type Line, makeQm } from "../../bridge/qm";

let line: Line | undefined;

function connected(): Line {
  if (!line) throw new Error("The page is not connected to the app.");
  return line;
}

export const qm = makeQm({
  ask: async (channel, args) => connected().ask(channel, args),
  tell: (channel, args) => connected().tell(channel, args),
  hear: (channel, listener) => connected().hear(channel, listener),
  pathOf: async (file) => connected().pathOf(file),
});

export function connect(to: Line): void {
  line = to;
}
