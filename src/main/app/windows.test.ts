/*
 * Checks when the closing of windows ends the app. A fake desktop leaves each opening pending
 * until the test settles it, so a window can be closed while another is still on its way.
 */
import { expect, test } from "vitest";
import type { DesktopWindow, WindowOptions } from "../../desktop";
import { createWindows } from "./windows";

/** Windows whose opening and closing the test decides. */
function make() {
  // One entry for each call of `openWindow`, in order; the test settles it with `open` or `fail`.
  const asked: { options?: WindowOptions; open(destroyed?: boolean): () => void; fail(): void }[] = [];
  const openWindow = (options?: WindowOptions) =>
    new Promise<DesktopWindow>((resolve, reject) => {
      asked.push({
        options,
        // Resolves the opening and returns what closes the window as a person would. With
        // `destroyed` true the window is gone before anyone could listen for its closing.
        open(destroyed = false) {
          let closed = (_how: { byPerson: boolean }) => {};
          const window = {
            id: String(asked.length),
            destroyed,
            isFocused: () => false,
            bounds: async () => ({ x: 10, y: 20, width: 1, height: 1 }),
            on: (event: string, listener: typeof closed) => {
              if (event === "closed") closed = listener;
            },
          };
          resolve(window as unknown as DesktopWindow);
          return () => {
            window.destroyed = true;
            closed({ byPerson: true });
          };
        },
        fail: () => reject(new Error("no")),
      });
    });
  let ended = 0;
  const windows = createWindows({
    desktop: { openWindow },
    hidden: false,
    projectOf: () => null,
    onOpened: () => {},
    onClosed: () => {},
    onAllClosed: () => ended++,
  });
  return { asked, windows, ended: () => ended };
}

test("a window closed before its page is there ends the app all the same", async () => {
  const { asked, windows, ended } = make();
  const first = windows.open();
  // `open` first awaits the bounds of the front window, so the desktop is asked a little later,
  // even when there is none.
  await expect.poll(() => asked.length).toBe(1);
  asked[0]?.open(true);
  await first;
  expect(ended()).toBe(1);
});

test("the app lives on while another window opens, and ends when that fails", async () => {
  const { asked, windows, ended } = make();
  const first = windows.open();
  await expect.poll(() => asked.length).toBe(1);
  const close = asked[0]!.open();
  await first;
  const second = windows.open();
  await expect.poll(() => asked.length).toBe(2);
  // The front window stands at 10, 20, and each new one is moved by 32 both ways: 42, 52.
  expect(asked[1]?.options?.position).toEqual({ x: 42, y: 52 });
  // No window is left now, but the second opening still counts, so the app goes on until that
  // fails.
  close();
  expect(ended()).toBe(0);
  asked[1]?.fail();
  await expect(second).rejects.toThrow("no");
  expect(ended()).toBe(1);
});
