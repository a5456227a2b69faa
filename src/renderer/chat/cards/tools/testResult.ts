// How a test run went. Agents often pipe it into `tail`, which hides the exit status: only the runner's own counts tell.

const RUNNER =
  /\b(?:vitest|jest|pytest|mocha|rspec|phpunit|run-tests\.mjs)\b|\b(?:go|cargo|dotnet|mvn|gradle|playwright)\s+test\b|\bnode\s+--test\b|\b(?:npm|pnpm|yarn|bun)\s+(?:run\s+)?test\b/;

export interface TestResult {
  /** "tests 41 passed" */
  text: string;
  bad: boolean;
}

function lastCount(text: string, words: RegExp, line: RegExp): number | undefined {
  const found = [...text.matchAll(words)].at(-1) ?? [...text.matchAll(line)].at(-1);
  return found && Number(found[1]);
}

/** What a command's output says about its tests; undefined for anything but a test run with counts. */
export function testResult(command: string, text: string): TestResult | undefined {
  if (!RUNNER.test(command)) return undefined;
  const failed = lastCount(text, /(\d+) failed/g, /^# fail (\d+)$/gm);
  if (failed) return { text: `tests ${failed} failed`, bad: true };
  const passed = lastCount(text, /(\d+) passed/g, /^# pass (\d+)$/gm);
  return passed === undefined ? undefined : { text: `tests ${passed} passed`, bad: false };
}
