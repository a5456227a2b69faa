import headless from "@xterm/headless";

export interface Size {
  cols: number;
  rows: number;
}

/** What an agent's program shows now: a headless terminal without scrollback, read as plain text. */
export interface ScreenCopy {
  /** Takes a piece of output; `done` is called once it stands on the screen. */
  write(data: string, done: () => void): void;
  /** The visible rows without trailing blanks. */
  text(): string;
  resize(size: Size): void;
  dispose(): void;
}

/** `answer` gets what the terminal says back when the program asks what it can do. */
export function createScreenCopy(size: Size, answer: (keys: string) => void): ScreenCopy {
  const terminal = new headless.Terminal({ ...size, scrollback: 0, allowProposedApi: true });
  terminal.onData(answer);
  let read: string | undefined;
  return {
    write(data, done) {
      terminal.write(data, () => {
        read = undefined;
        done();
      });
    },
    text() {
      if (read !== undefined) return read;
      const { active } = terminal.buffer;
      const rows: string[] = [];
      for (let row = 0; row < terminal.rows; row++) {
        rows.push(active.getLine(active.viewportY + row)?.translateToString(true) ?? "");
      }
      read = rows.join("\n");
      return read;
    },
    resize({ cols, rows }) {
      terminal.resize(cols, rows);
      read = undefined;
    },
    dispose: () => terminal.dispose(),
  };
}
