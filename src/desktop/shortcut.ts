import type { Off } from "./types";

/** As X11 has them in a key's state. */
const MODIFIERS: Readonly<Record<string, number>> = { Shift: 1, Ctrl: 4, Alt: 8 };
/** Caps Lock and Num Lock count as held, too: the keys are taken with and without them. */
const LOCKS = [0, 2, 16, 18];

/** So far only on X11. */
export async function onShortcut(keys: string, listener: () => void): Promise<Off | undefined> {
  const { DISPLAY, WAYLAND_DISPLAY } = process.env;
  if (process.platform === "darwin" || WAYLAND_DISPLAY || !DISPLAY) return undefined;
  const parts = keys.split("+");
  // For a Latin letter its number on the keyboard is that of its character.
  const letter = parts.pop()!.toLowerCase().charCodeAt(0);
  const held = parts.reduce((all, name) => all | MODIFIERS[name]!, 0);
  const { createClient } = await import("x11");

  return new Promise((resolve) => {
    const client = createClient((failed, display) => {
      if (failed) return resolve(undefined);
      const { min_keycode: first, max_keycode: last, screen } = display;
      client.GetKeyboardMapping(first, last - first + 1, (_, rows = []) => {
        const at = rows.findIndex((row) => row.includes(letter));
        const end = () => client.terminate();
        const grab = (locks: number) =>
          new Promise<boolean>((taken) => {
            const heard = (refused?: Error) => {
              taken(!refused);
              return true;
            };
            client.GrabKey(screen[0]!.root, 0, held | locks, first + at, 1, 1, heard);
          });
        void Promise.all(at < 0 ? [false] : LOCKS.map(grab)).then((all) => {
          if (all.every(Boolean)) return resolve(end);
          end();
          resolve(undefined);
        });
      });
    });
    client.on("event", ({ name }) => {
      if (name === "KeyPress") listener();
    });
    // The server ended, and all windows with it.
    client.on("error", () => {});
  });
}
