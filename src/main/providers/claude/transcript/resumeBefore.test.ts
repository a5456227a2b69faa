/*
 * Checks, on a real file in a temporary folder, that resumeBefore appends two lines, the second
 * naming the first as the conversation's end.
 */
import { appendFileSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, expect, test } from "vitest";
import { resumeBefore } from "./resumeBefore";

const folder = mkdtempSync(join(tmpdir(), "qm-back-"));
afterAll(() => rmSync(folder, { recursive: true, force: true }));

test.each(["b", "b:0"])(
  "a conversation goes on from before %s, also behind a line that a killed program began",
  async (id) => {
    const file = join(folder, "talk.jsonl");
    const line = (uuid: string, parentUuid: string | null) =>
      `${JSON.stringify({ type: "user", uuid, parentUuid, sessionId: "s", message: { role: "user", content: uuid } })}\n`;
    writeFileSync(file, line("a", null) + line("b", "a"));
    // No newline ends this half line, so the next line appended must bring its own.
    appendFileSync(file, '{"type":"assistant","uu');
    expect(await resumeBefore(file, id)).toBe(true);
    // Lines "a", "b" and the cut one come first, so slice(3) leaves just the appended pair.
    const [end, leaf] = readFileSync(file, "utf8")
      .split("\n")
      .slice(3)
      .filter(Boolean)
      .map((text) => JSON.parse(text));
    expect([end.parentUuid, leaf.leafUuid]).toEqual(["a", end.uuid]);
  },
);
