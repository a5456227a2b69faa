import { chmodSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import headless from "@xterm/headless";
import { encode } from "../src/shared/wire";
import { openOffice } from "../tests/support/office";
import { type Figure, watchStalls } from "./measure";

const AGENTS = 20;
const BYTES = 2_000_000;
const ROUNDS = 3;
const SIZE = { cols: 100, rows: 30 };

/** Twenty agents that print at once, against a headless terminal that does nothing but parse the same bytes. */
export default async function measure(): Promise<Figure[]> {
  const folder = mkdtempSync(join(tmpdir(), "qm-bench-"));
  const output = join(folder, "output");
  const program = join(folder, "program");
  const text = busyScreens(BYTES);
  writeFileSync(output, text);
  // Says it's there, and prints once it's told to.
  writeFileSync(program, `#!/bin/sh\nstty -echo\necho ready\nwhile read n; do cat '${output}'; echo "said $n"; done\n`);
  chmodSync(program, 0o755);

  let sent = 0;
  const office = await openOffice({}, (deps) => {
    deps.binFor = () => program;
    // What a window costs the main process.
    deps.push = (channel, ...args) => {
      sent += encode({ kind: "tell", channel, args }).length;
    };
  });
  try {
    const ids: string[] = [];
    for (let n = 0; n < AGENTS; n++) ids.push((await office.ask("add-agent", office.project, {})).id);
    // A window shows one of them.
    await office.ask("pty-watch", ids[0]!, true);
    const all = async (words: string) => {
      for (const id of ids) await office.until(async () => (await office.screen(id)).includes(words), 60_000);
    };
    await all("ready");

    const rounds: { ratio: number; stall: number; detail: string }[] = [];
    for (let round = 1; round <= ROUNDS; round++) {
      const alone = parseAlone(text);
      const stalls = watchStalls();
      const began = performance.now();
      for (const id of ids) void office.ask("pty-write", id, `${round}\r`);
      await all(`said ${round}`);
      const together = performance.now() - began;
      const detail = `${together.toFixed(0)} ms, alone ${alone.toFixed(0)} ms`;
      rounds.push({ ratio: together / alone, stall: stalls(), detail });
    }
    const { ratio, detail } = middle(rounds, "ratio");
    const { stall } = middle(rounds, "stall");
    const sizes = `${AGENTS} × ${BYTES / 1e6} MB, ${(sent / ROUNDS / 1e6).toFixed(0)} MB to a window`;
    return [
      {
        name: "twenty agents print at once / the headless terminal alone",
        ratio,
        limit: 1.5,
        detail: `${detail}; ${sizes}`,
      },
      { name: "longest stall meanwhile / 50 ms", ratio: stall / 50, limit: 1, detail: `${stall.toFixed(1)} ms` },
    ];
  } finally {
    await office.close();
    rmSync(folder, { recursive: true, force: true });
  }
}

const middle = <Key extends string, Round extends Record<Key, number>>(rounds: Round[], key: Key): Round =>
  [...rounds].sort((a, b) => a[key] - b[key])[rounds.length >> 1]!;

/** How long the parsing alone takes, one terminal after the other. */
function parseAlone(text: string): number {
  const lines = text.replaceAll("\n", "\r\n");
  const began = performance.now();
  for (let n = 0; n < AGENTS; n++) {
    const terminal = new headless.Terminal({ ...SIZE, scrollback: 0, allowProposedApi: true });
    for (let at = 0; at < lines.length; at += 65_536) {
      // Someone who types doesn't wait for a timer: this parses at once.
      terminal.input("", true);
      terminal.write(lines.slice(at, at + 65_536));
    }
    terminal.dispose();
  }
  return performance.now() - began;
}

/**
 * Redraws of a whole screen the way Claude Code prints them: each word set to its column, rules across the whole width,
 * colours for code, a spinner that turns.
 */
function busyScreens(chars: number): string {
  const words = ["const", "answer", "=", "await", "(ask)", "“why”", "→", "return", "42;", "│"];
  const rule = `\x1b[38;5;244m${"─".repeat(SIZE.cols)}\x1b[39m\r\r\n`;
  let text = "";
  for (let frame = 0; text.length < chars; frame++) {
    text += "\x1b[?2026h\x1b[H";
    for (let row = 0; row < SIZE.rows - 6; row++) {
      text += "\x1b[2G";
      for (let column = 2, n = frame * 3 + row; column < 70 + (n % 20); n++) {
        const word = words[n % words.length]!;
        column += word.length + 1;
        text += `${n % 4 ? word : `\x1b[38;5;${n % 256}m${word}\x1b[39m`}\x1b[${column}G`;
      }
      text += "\x1b[K\r\r\n";
    }
    text += `\x1b[38;5;174m${"·✢✳✶✻✽"[frame % 6]}\x1b[39m\x1b[3G\x1b[38;5;174mEffecting…\x1b[39m\r\r\n${rule}❯ \r\r\n${rule}`;
    text += "\x1b[2G\x1b[38;5;246m⏸\x1b[5Gmanual\x1b[12Gmode\x1b[17Gon\x1b[39m\x1b[?2026l";
  }
  return text;
}
