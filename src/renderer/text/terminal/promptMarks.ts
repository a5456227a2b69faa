// Where commands began in a shell, and how they ended: its prompts say so with OSC 133.
import type { IMarker, Terminal } from "@xterm/xterm";
import { markTarget } from "./findMatches";

export function createMarks(term: Terminal, colour: (ok: boolean) => string) {
  const marks: IMarker[] = [];

  term.parser.registerOscHandler(133, (data) => {
    const [kind, code] = data.split(";");
    const last = marks.at(-1);
    if (kind === "A") marks.push(term.registerMarker(0));
    if (kind === "D" && last)
      term.registerDecoration({
        marker: last,
        overviewRulerOptions: { color: colour(!Number(code ?? 0)), position: "full" },
      });
    return true;
  });

  /** Scrolls to the prompt above or below; false when there is none at all. */
  return function jump(dir: 1 | -1): boolean {
    const lines = marks.filter((mark) => !mark.isDisposed).map((mark) => mark.line);
    if (!lines.length) return false;
    const target = markTarget(lines, term.buffer.active.viewportY, dir);
    if (target === "end") term.scrollToBottom();
    else if (target !== null) term.scrollToLine(target);
    return true;
  };
}
