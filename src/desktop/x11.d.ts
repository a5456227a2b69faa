// The parts of the package `x11` that the desktop uses; it has no types of its own.
declare module "x11" {
  type Heard = (error?: Error) => boolean;

  interface Client {
    GetKeyboardMapping(first: number, count: number, done: (error: Error | undefined, keys: number[][]) => void): void;
    /** `heard` is told of a refusal, and that there was none. */
    GrabKey(
      window: number,
      ownerEvents: 0 | 1,
      modifiers: number,
      keycode: number,
      pointerMode: 1,
      keyboardMode: 1,
      heard: Heard,
    ): void;
    on(event: "event", listener: (event: { name: string }) => void): void;
    on(event: "error", listener: (error: Error) => void): void;
    terminate(): void;
  }

  interface Display {
    client: Client;
    screen: { root: number }[];
    min_keycode: number;
    max_keycode: number;
  }

  export function createClient(done: (error: Error | undefined, display: Display) => void): Client;
}
