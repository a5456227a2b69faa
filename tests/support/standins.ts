// Runs stand-in agent programs (standin.mjs) under a test's hand.
import { createServer, type Socket } from "node:net";
import { fileURLToPath } from "node:url";

export const STANDIN_PROGRAM = fileURLToPath(new URL("./standin.mjs", import.meta.url));

export interface Key {
  /** When the program got it. */
  at: number;
  data: string;
}

/** One run of the stand-in. Everything it got is kept; what it does is said here. */
export interface Standin {
  pid: number;
  args: string[];
  env: Record<string, string>;
  cwd: string;
  /** Every byte typed into it, in chunks as they came. */
  keys: Key[];
  /** What was submitted to it, in order. */
  prompts: string[];
  calls: { name: string; input: unknown; allowed: boolean }[];
  ended: boolean;
  /** The value after an argument. */
  option(name: string): string | undefined;
  typed(): string;
  /** Settles when `look` gives something, after any event of the program. */
  until<T>(look: (program: Standin) => T | undefined | null | false, what?: string): Promise<T>;
  /** Draws this text in place of its own screen, until `box`. */
  screen(text: string): void;
  box(): void;
  write(data: string): void;
  /** It takes no notice of that many Enters, as a busy program may. */
  deaf(enters: number): void;
  /** Shows a numbered menu; gives the chosen position, -1 after Esc, -2 when another took its place. */
  choose(head: string[], options: string[]): Promise<number>;
  /** In a steered turn: a line of the answer, a tool call, and the turn's end. */
  say(text: string): void;
  call(name: string, input: Record<string, unknown>): void;
  done(): void;
  hook(name: string, payload?: Record<string, unknown>): Promise<{ status: number; body: string }>;
  status(figures: Record<string, unknown>): void;
  record(fields: Record<string, unknown>): void;
  exit(code?: number, last?: string): void;
}

export interface StandinOptions {
  /** It begins with the prompt to trust its folder. */
  trust?: boolean;
  /** Its turns wait for the test's `say` and `done`; else it answers by itself. */
  steer?: boolean;
  /** It draws nothing until the test calls `begin`. */
  hold?: boolean;
}

export interface Standins {
  /** Makes the app run stand-ins as its agents. */
  env: Record<string, string>;
  /** Every run so far, oldest first. */
  all: Standin[];
  options: StandinOptions;
  /** The n-th run, from 1; the next one when absent. */
  run(n?: number): Promise<Standin>;
  begin(program: Standin): void;
  close(): Promise<void>;
}

export async function startStandins(options: StandinOptions = {}, timeoutMs = 60_000): Promise<Standins> {
  const all: Standin[] = [];
  const sockets = new Map<Standin, Socket>();
  const arrivals = new Set<() => void>();

  const order = (program: Standin, message: Record<string, unknown>) =>
    sockets.get(program)?.write(`${JSON.stringify(message)}\n`);
  const begin = (program: Standin) => order(program, { do: "begin", ...standins.options });

  const server = createServer((socket) => {
    socket.setEncoding("utf8");
    socket.on("error", () => {});
    const wakes = new Set<() => void>();
    let program: Standin | undefined;
    let rest = "";
    socket.on("data", (chunk: string) => {
      const lines = (rest + chunk).split("\n");
      rest = lines.pop() ?? "";
      for (const line of lines) {
        const event = JSON.parse(line);
        if (event.event === "start") {
          program = createStandin(event, wakes, (message) => order(program as Standin, message), timeoutMs);
          sockets.set(program, socket);
          all.push(program);
          if (!standins.options.hold) begin(program);
          for (const arrive of [...arrivals]) arrive();
        } else if (program) note(program, event);
        for (const wake of [...wakes]) wake();
      }
    });
    socket.on("close", () => {
      if (program) program.ended = true;
      for (const wake of [...wakes]) wake();
    });
  });
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  const { port } = server.address() as { port: number };

  const standins: Standins = {
    env: { QM_CLAUDE_BIN: STANDIN_PROGRAM, STANDIN: String(port) },
    all,
    options,
    begin,
    run(n = all.length + 1) {
      return waitFor(arrivals, () => all[n - 1], `run ${n} of the stand-in`, timeoutMs);
    },
    close() {
      for (const socket of sockets.values()) socket.destroy();
      return new Promise((resolve) => server.close(() => resolve()));
    },
  };
  return standins;
}

const answers = new WeakMap<Standin, Map<number, (answer: { status: number; body: string }) => void>>();
const choices = new WeakMap<Standin, ((choice: number) => void)[]>();

function createStandin(
  start: Pick<Standin, "pid" | "args" | "cwd" | "env">,
  wakes: Set<() => void>,
  order: (message: Record<string, unknown>) => void,
  timeoutMs: number,
): Standin {
  let asked = 0;
  const { pid, args, cwd, env } = start;
  const program: Standin = {
    pid,
    args,
    cwd,
    env,
    keys: [],
    prompts: [],
    calls: [],
    ended: false,
    option: (name) => (args.includes(name) ? args[args.indexOf(name) + 1] : undefined),
    typed: () => program.keys.map((key) => key.data).join(""),
    until: (look, what = String(look)) => waitFor(wakes, () => look(program), what, timeoutMs),
    screen: (text) => order({ do: "screen", text }),
    box: () => order({ do: "box" }),
    write: (data) => order({ do: "write", data }),
    deaf: (enters) => order({ do: "deaf", enters }),
    choose(head, options) {
      order({ do: "choose", head, options });
      return new Promise((resolve) => choices.get(program)?.push(resolve));
    },
    say: (text) => order({ do: "say", text }),
    call: (name, input) => order({ do: "call", name, input }),
    done: () => order({ do: "done" }),
    hook(name, payload = {}) {
      const id = ++asked;
      order({ do: "hook", id, name, payload });
      return new Promise((resolve) => answers.get(program)?.set(id, resolve));
    },
    status: (figures) => order({ do: "status", figures }),
    record: (fields) => order({ do: "record", fields }),
    exit: (code = 0, last) => order({ do: "exit", code, last }),
  };
  answers.set(program, new Map());
  choices.set(program, []);
  return program;
}

// biome-ignore lint/suspicious/noExplicitAny: what the stand-in reports, each kind with its own fields
function note(program: Standin, event: any): void {
  if (event.event === "keys") program.keys.push({ at: event.at, data: event.data });
  if (event.event === "prompt") program.prompts.push(event.text);
  if (event.event === "call") program.calls.push({ name: event.name, input: event.input, allowed: event.allowed });
  if (event.event === "chosen") choices.get(program)?.shift()?.(event.choice);
  if (event.event === "answer") answers.get(program)?.get(event.id)?.({ status: event.status, body: event.body });
}

/** Looks again after every wake; fails with what it waited for. */
function waitFor<T>(
  wakes: Set<() => void>,
  look: () => T | undefined | null | false,
  what: string,
  timeoutMs: number,
): Promise<T> {
  return new Promise((resolve, reject) => {
    const check = () => {
      const found = look();
      if (!found) return;
      clearTimeout(timer);
      wakes.delete(check);
      resolve(found);
    };
    const timer = setTimeout(() => {
      wakes.delete(check);
      reject(new Error(`Waited ${timeoutMs} ms for ${what}.`));
    }, timeoutMs);
    wakes.add(check);
    check();
  });
}
