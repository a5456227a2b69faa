// What a command is, in a few words.
import { baseName } from "../../shared/paths";
import { SHELLS } from "../../shared/shellWord";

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
  const name = baseName(program);
  const [first] = args;
  if (SHELLS.has(name) && first) {
    if (first === "-c" && args.length > 1) return describeCommand(args.slice(1).join(" "));
    if (/^(?:\/|\.\/|~)/.test(first)) {
      return { name: `${name} script`, rest: [shorten(first), ...args.slice(1)].join(" ") };
    }
  }
  return { name, rest: args.join(" ") };
}
