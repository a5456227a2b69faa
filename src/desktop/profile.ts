import { execFile } from "node:child_process";
import { createHash } from "node:crypto";
import { existsSync, mkdirSync, readFileSync, readlinkSync, rmSync } from "node:fs";
import { homedir } from "node:os";
import { join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import { promisify } from "node:util";
import { isRecord } from "../shared/clean";
import { isSnap } from "./find";
import { replaceFile } from "./replaceFile";

const SINGLETONS = ["SingletonLock", "SingletonSocket", "SingletonCookie"];

/** Where a browser keeps its data for this home folder: the one of the windows, or the one of the web pages. */
export function profileFolder(home: string, browser: string, of: "window" | "pages" = "window"): string {
  if (!isSnap(browser)) return join(home, "desktop", of === "window" ? "browser" : of);
  const key = createHash("sha256").update(home).digest("hex").slice(0, 12);
  return join(homedir(), "snap", "chromium", "common", `app-${of}-${key}`);
}

/** Makes the browser's data folder ready for a start. Only called by the holder of the app's own lock. */
export async function prepareProfile(folder: string, settings: Settings): Promise<void> {
  await endFormer(folder);
  // The browser's own lock names its computer: after the computer was renamed it would never start again.
  for (const name of SINGLETONS) rmSync(join(folder, name), { force: true });
  const place = join(folder, "Default");
  mkdirSync(place, { recursive: true, mode: 0o700 });
  const file = join(place, "Preferences");
  try {
    replaceFile(file, JSON.stringify(merge(read(file), settings)));
  } catch (error) {
    // On a full disk the browser goes by what it was told at the last start.
    if (!existsSync(file)) throw error;
  }
}

type Settings = { [name: string]: unknown };

function read(file: string): Settings {
  try {
    return JSON.parse(readFileSync(file, "utf8"));
  } catch {
    return {};
  }
}

/** What both browsers need, whatever they noted there themselves. */
const PROFILE = {
  profile: {
    // Else it asks after a crash whether to restore pages.
    exit_type: "Normal",
    exited_cleanly: true,
    password_manager_enabled: false,
  },
  // A page could have others loaded ahead, before anybody was asked about them, and a frame that may load nothing could
  // still have names looked up and connections opened.
  net: { network_prediction_options: 2 },
  credentials_enable_service: false,
  translate: { enabled: false },
};

export const windowProfile = (zoom: number): Settings => ({
  ...PROFILE,
  // A zoom level is a power of 1.2.
  partition: { default_zoom_level: { x: Math.log(zoom) / Math.log(1.2) } },
});

/** Inside another site's page a site doesn't know the person: what that page may do there, it does as nobody. */
export const PAGES_PROFILE: Settings = {
  ...PROFILE,
  profile: { ...PROFILE.profile, cookie_controls_mode: 1, block_third_party_cookies: true },
};

function merge(base: Settings, over: Settings): Settings {
  const merged = { ...base };
  for (const [name, value] of Object.entries(over)) {
    const before = merged[name];
    merged[name] = isRecord(before) && isRecord(value) ? merge(before, value) : value;
  }
  return merged;
}

/**
 * Ends the browser of a former run that still uses the folder: two at once would lose the window's memory. It ends by
 * itself with the app, so mostly this only waits for that.
 */
async function endFormer(folder: string): Promise<void> {
  let pid: number;
  try {
    pid = Number(readlinkSync(join(folder, "SingletonLock")).split("-").at(-1));
  } catch {
    return;
  }
  // To ask who it is takes its own time where another program tells.
  const begun = performance.now();
  for (let waited = 0; waited < 5_000 && (await isOurs(pid, folder)); waited = performance.now() - begun) {
    if (waited > 1_500) kill(pid);
    await pause(50);
  }
}

/** Whether the process is a browser on that folder: its number may be another program's by now. */
async function isOurs(pid: number, folder: string): Promise<boolean> {
  if (!Number.isInteger(pid) || pid <= 1) return false;
  try {
    const line =
      process.platform === "linux"
        ? readFileSync(`/proc/${pid}/cmdline`, "utf8").replaceAll("\0", " ")
        : (await promisify(execFile)("ps", ["-ww", "-o", "command=", "-p", String(pid)], { timeout: 2_000 })).stdout;
    return line.includes(`--user-data-dir=${folder} `);
  } catch {
    return false;
  }
}

function kill(pid: number): void {
  try {
    process.kill(pid, "SIGKILL");
  } catch {
    // It ended just now.
  }
}
