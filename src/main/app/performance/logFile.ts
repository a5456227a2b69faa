// A log that is written a little later than it is told, so that nobody waits for it, and that never grows large. What
// can't be written is lost: a log must never break the app.
import { appendFileSync, renameSync, statSync } from "node:fs";
import { appendFile, rename, stat } from "node:fs/promises";
import { inTurn } from "../../../shared/inTurn";

interface LogFileOptions {
  /** A longer file is put aside, in place of the one before it. */
  capBytes: number;
  flushMs: number;
}

export class LogFile {
  private pending: string[] = [];
  private bytes: number | undefined;
  private timer: NodeJS.Timeout | undefined;
  private readonly next = inTurn();

  constructor(
    private readonly file: string,
    private readonly options: LogFileOptions,
  ) {}

  add(line: string): void {
    this.pending.push(line);
    this.timer ??= setTimeout(() => void this.flush(), this.options.flushMs).unref();
  }

  /** Settles when all that was added is written. */
  flush(): Promise<unknown> {
    const text = this.take();
    if (text) this.next(() => this.write(text)).catch(() => {});
    return this.next.rest();
  }

  /** For the moment when the app ends. */
  flushSync(): void {
    const text = this.take();
    if (!text) return;
    try {
      this.bytes ??= statSync(this.file, { throwIfNoEntry: false })?.size ?? 0;
      if (this.isFull(text)) renameSync(this.file, `${this.file}.1`);
      appendFileSync(this.file, text);
    } catch {
      // As said above.
    }
  }

  private take(): string {
    clearTimeout(this.timer);
    this.timer = undefined;
    return this.pending
      .splice(0)
      .map((line) => `${line}\n`)
      .join("");
  }

  /** Counts the text in; what is put aside begins at 0 again. */
  private isFull(text: string): boolean {
    const length = Buffer.byteLength(text);
    const held = this.bytes ?? 0;
    const full = held > 0 && held + length > this.options.capBytes;
    this.bytes = (full ? 0 : held) + length;
    return full;
  }

  private async write(text: string): Promise<void> {
    this.bytes ??= await stat(this.file).then(
      ({ size }) => size,
      () => 0,
    );
    if (this.isFull(text)) await rename(this.file, `${this.file}.1`);
    await appendFile(this.file, text);
  }
}
