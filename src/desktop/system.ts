import { spawn } from "node:child_process";
import { existsSync, readFileSync, statSync } from "node:fs";
import { dirname } from "node:path";
import { pathToFileURL } from "node:url";
import { reasonOf } from "../shared/failure";
import type { AwakeBlocker } from "./types";

const SCHEMES = ["http:", "https:", "mailto:"];
/** A program that opens things hands them on and ends; one that runs on is the opened program itself. */
const HANDED_MS = 5_000;

/** Starts a helper of the system; fails when it can't be started or says soon that it couldn't. */
function hand(program: string, args: string[]): Promise<void> {
  return new Promise((resolve, reject) => {
    const child = spawn(program, args, { stdio: "ignore", detached: true });
    const timer = setTimeout(resolve, HANDED_MS);
    const end = (error?: Error) => {
      clearTimeout(timer);
      if (error) reject(error);
      else resolve();
    };
    child.once("error", () => end(new Error(`This needs the program ${program}, which isn't here.`)));
    child.once("exit", (code) => end(code ? new Error("No program on this computer opens that.") : undefined));
    child.unref();
  });
}

const open = (what: string) => hand(process.platform === "darwin" ? "open" : "xdg-open", [what]);

export async function openExternal(url: string, schemes: readonly string[] = SCHEMES): Promise<void> {
  const address = new URL(url);
  const allowed = schemes.some((scheme) => scheme.replace(/:?$/, ":") === address.protocol);
  if (!allowed) throw new Error(`Addresses of the kind ${address.protocol} aren't opened from here.`);
  await open(address.href);
}

/**
 * Opens a page in the person's own browser while `ours` runs: on a Mac its address alone would be handed to that. A second
 * start finds theirs.
 */
export function openInOwnBrowser(ours: string, url: string): Promise<void> {
  if (process.platform !== "darwin") return open(url);
  const [bundle] = /^.*?\.app(?=\/)/.exec(ours) ?? [];
  return bundle ? hand("open", ["-na", bundle, "--args", url]) : hand(ours, [url]);
}

export async function openPath(path: string): Promise<string> {
  if (!existsSync(path)) return "That file is not there any more.";
  try {
    // A name that begins with a dash would be read as an option.
    await open(pathToFileURL(path).href);
    return "";
  } catch (error) {
    return reasonOf(error);
  }
}

export async function showInFolder(path: string): Promise<void> {
  const url = pathToFileURL(path).href;
  if (process.platform === "darwin") return hand("open", ["-R", path]);
  // File managers that can select a file answer here; with others the folder itself is shown.
  const call = ["--session", "--dest=org.freedesktop.FileManager1", "--type=method_call", "--print-reply"];
  const message = ["/org/freedesktop/FileManager1", "org.freedesktop.FileManager1.ShowItems"];
  await hand("dbus-send", [...call, ...message, `array:string:${url.replaceAll(",", "%2C")}`, "string:"]).catch(() =>
    open(pathToFileURL(statSync(path).isDirectory() ? path : dirname(path)).href),
  );
}

/** Holds the computer awake through a program that ends with this process, also when this process is killed. */
export function keepAwake(reason: string): AwakeBlocker {
  const [program, ...args] =
    process.platform === "darwin"
      ? ["caffeinate", "-i", "-w", String(process.pid)]
      : ["systemd-inhibit", "--what=sleep:idle", "--who=Quillmoor", `--why=${reason}`, "--mode=block", "cat"];
  // `cat` ends when its input does, which is when this process ends.
  const child = spawn(program as string, args, { stdio: ["pipe", "ignore", "ignore"] });
  let held = child.pid !== undefined;
  const lost = () => {
    held = false;
  };
  child.once("error", lost);
  child.once("exit", lost);
  child.stdin.on("error", () => {});
  return {
    get held() {
      return held;
    },
    stop() {
      child.stdin.end();
      child.kill();
    },
  };
}

/** Where a browser driver attaches; only there with a debugging port. */
export function debuggerAddress(profile: string): string | undefined {
  try {
    const [port, path] = readFileSync(`${profile}/DevToolsActivePort`, "utf8").split("\n");
    return `ws://127.0.0.1:${port}${path}`;
  } catch {
    return undefined;
  }
}
