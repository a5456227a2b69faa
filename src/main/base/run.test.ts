/*
 * Starts real programs, Node itself and common Unix tools, and checks both ways a run can settle:
 * a result, or a `RunFailure` with its reason and what was printed until then. Several tests rest
 * on timing, so their numbers are tied to the grace and silence periods in `run`.
 */
import { mkdtemp, readdir, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { describe, expect, it } from "vitest";
import { RunFailure, run } from "./run";

const node = (code: string, options: Parameters<typeof run>[2] = {}) => run(process.execPath, ["-e", code], options);
const failure = (promise: Promise<unknown>) =>
  promise.then(
    () => expect.unreachable("it succeeded"),
    (error: unknown) => {
      expect(error).toBeInstanceOf(RunFailure);
      return error as RunFailure;
    },
  );

describe("run", () => {
  it("hands arguments, input and bytes through untouched", async () => {
    // A shell would change most of these. The `--` keeps Node from taking `-x` as its own option.
    const odd = ["$(id)", "a b", '"', "'", "ü\n", "-x"];
    const { stdout } = await run(process.execPath, [
      "-e",
      "console.log(JSON.stringify(process.argv.slice(1)))",
      "--",
      ...odd,
    ]);
    expect(JSON.parse(stdout)).toEqual(odd);
    // 255 and 200 are not valid UTF-8 here and would be lost in decoding.
    const bytes = await run("cat", [], { input: new Uint8Array([0, 255, 10, 200]), encoding: "buffer" });
    expect([...bytes.stdout]).toEqual([0, 255, 10, 200]);
  });

  it("tells a bad exit code with what was printed, unless the code is an answer", async () => {
    const error = await failure(node('console.log("out"); console.error("why"); process.exitCode = 3'));
    expect(error).toMatchObject({ reason: "code", code: 3, message: "why", stdout: "out\n" });
    expect((await node("process.exitCode = 3", { okCodes: [0, 3] })).code).toBe(3);
  });

  it("fails once when there is no such program or folder, or an argument cannot be passed", async () => {
    // The first two fail through the child's "error" event, the NUL byte by a throw from `spawn`;
    // all give the same reason.
    for (const attempt of [
      run("no-such-program-here", []),
      run("ls", [], { cwd: "/no/such/folder" }),
      run("ls", ["a\0b"]),
    ]) {
      expect((await failure(attempt)).reason).toBe("start");
    }
  });

  it("ends a program that takes too long, with what it started", async () => {
    const folder = await mkdtemp(join(tmpdir(), "run-"));
    const began = Date.now();
    const late = run("sh", ["-c", "echo early; (sleep 0.8; touch late) & sleep 30"], { cwd: folder, timeoutMs: 300 });
    expect(await failure(late)).toMatchObject({ reason: "timeout", stdout: "early\n" });
    // Below the 2,000 ms of grace: the first signal was enough, and nobody waited for the kill.
    expect(Date.now() - began).toBeLessThan(1_900);
    // Past the moment at which the background part would have made its file, had it lived.
    await new Promise((resolve) => setTimeout(resolve, 800));
    expect(await readdir(folder)).toEqual([]);
    await rm(folder, { recursive: true });
  });

  it("lets what outlives it print where nobody has to listen", async () => {
    const code = 'console.log(fs.fstatSync(1).isFile()); console.error("why"); process.exitCode = 3';
    expect(await failure(node(code, { outlives: true }))).toMatchObject({ code: 3, stdout: "true\n", message: "why" });
    expect((await failure(run("no-such-program-here", [], { outlives: true }))).reason).toBe("start");
    // A shell opens that anew, and what comes after it belongs behind it.
    const anew = "echo long before >&2; echo said > /dev/stderr; echo then >&2";
    expect((await run("sh", ["-c", anew], { outlives: true })).stderr).toMatch(/said\nthen\n$/);
    // With files the limit cuts only what is taken at the end: the program isn't stopped, and the
    // run succeeds.
    const most = { outlives: true, maxBytes: 4 };
    expect((await run("sh", ["-c", "echo first >&2; echo second; sleep 0.1; echo third"], most)).stdout).toBe("seco");
  });

  it("doesn't wait for what a program leaves running, and has all that it printed itself", async () => {
    // The `sleep` holds the output open for 8 seconds, beyond the time limit, so waiting for it to
    // close would fail. The three million bytes are far more than a pipe holds at once.
    const { stdout } = await run("sh", ["-c", "sleep 8 & head -c 3000000 /dev/zero"], { timeoutMs: 7_000 });
    expect(stdout).toHaveLength(3_000_000);
  });

  it("stops at the output limit and keeps what fits", async () => {
    // `yes` never ends by itself; the chunk that crosses the limit is cut to fit exactly.
    const error = await failure(run("yes", [], { maxBytes: 1_000 }));
    expect(error.reason).toBe("overflow");
    expect(error.stdout).toHaveLength(1_000);
  });
});
