// How long a command has run, and what it is, in a few words.
import { SHELLS } from "../../shared/shellWord";

const two = (count: number) => String(count).padStart(2, "0");

export function ranFor(seconds: number): string {
  const sec = Math.max(0, Math.floor(seconds));
  if (sec < 60) return `${sec}s`;
  const minutes = Math.floor(sec / 60);
  if (minutes < 60) return `${minutes}m ${two(sec % 60)}s`;
  const hours = Math.floor(minutes / 60);
  if (hours < 24) return `${hours}h ${two(minutes % 60)}m`;
  return `${Math.floor(hours / 24)}d ${hours % 24}h`;
}

const LONG = 48;

/** A long path with its middle left out. */
function shorten(path: string): string {
  const parts = path.split("/");
  if (path.length <= LONG || parts.length <= 4) return path;
  return `/${parts[1]}/${parts[2]}/…/${parts.at(-1)}`;
}

/** The program, and what it was given. A command that runs through a shell reads as itself. */
export function describeCommand(command: string): { name: string; rest: string } {
  const [program = "", ...args] = command.trim().split(/\s+/);
  const name = program.split("/").at(-1) || program;
  const [first] = args;
  if (SHELLS.has(name) && first) {
    if (first === "-c" && args.length > 1) return describeCommand(args.slice(1).join(" "));
    if (/^(?:\/|\.\/|~)/.test(first)) {
      return { name: `${name} script`, rest: [shorten(first), ...args.slice(1)].join(" ") };
    }
  }
  return { name, rest: args.join(" ") };
}
