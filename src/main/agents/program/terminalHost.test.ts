/*
 * Runs `cat` in a terminal of a real helper process and follows it from the first key to its end.
 */
import { tmpdir } from "node:os";
import { expect, test } from "vitest";
import { createTerminalHost } from "./terminalHost";

test("a program runs in a terminal of the helper, which shows what was typed", async () => {
  const host = createTerminalHost();
  const nothing = () => {};
  const command = { file: "cat", args: [], cwd: tmpdir(), env: { PATH: process.env.PATH ?? "" }, cols: 40, rows: 5 };
  const over = new Promise((resolve) => {
    const terminal = host.open(command, { onOutput: nothing, onScreen: nothing, onExit: resolve });
    terminal.started.then(() => terminal.write("hello\r"), resolve);
    const look = async () => {
      await terminal.caughtUp();
      // `hello` shows twice: the terminal echoes the typed line, then `cat` prints it.
      if (terminal.screen().text.startsWith("hello\nhello")) terminal.end(false);
      else setTimeout(look, 20);
    };
    void look();
  });
  // This is `broken`: the program ended while its helper lived on.
  expect(await over).toBe(false);
  host.close();
});
